/// <reference types="vite/client" />
/** Every function of the server, and how to make arguments and rows for them: for tests that try what holds for all. */
import type { TableNames } from "./_generated/dataModel";
import schema from "./schema";

/** What validators tell about themselves. */
type Form =
  | { type: "null" | "number" | "bigint" | "boolean" | "string" | "bytes" | "any" | "record" }
  | { type: "literal"; value: unknown }
  | { type: "id"; tableName: string }
  | { type: "array"; value: Form }
  | { type: "union"; value: Form[] }
  | { type: "object"; value: Record<string, { fieldType: Form; optional: boolean }> };
type Registered = { isPublic?: true; isQuery?: true; isMutation?: true; exportArgs(): string };
/** A row of each table, by the table. */
export type Ids = Record<string, string>;
type Kind = "query" | "mutation" | "action";
const modules = import.meta.glob<Record<string, Registered>>(["./**/*.ts", "!./**/*.*.ts", "!./_generated/**"], {
  eager: true,
});
export const functions = Object.entries(modules).flatMap(([path, module]) =>
  Object.entries(module)
    .filter(([, value]) => typeof value === "function" && "exportArgs" in value)
    .map(([name, value]) => ({
      name: `${path.slice(2, -3)}:${name}`,
      isPublic: value.isPublic === true,
      kind: (value.isQuery ? "query" : value.isMutation ? "mutation" : "action") as Kind,
      args: JSON.parse(value.exportArgs()) as Form,
    })),
);
export const tables = (JSON.parse((schema as unknown as { export(): string }).export()) as { tables: Table[] }).tables;
type Table = { tableName: TableNames; documentType: Form };

const TABLE_OF: Record<string, string> = { matterId: "projects", partyId: "parties", messageId: "chatMessages" };
export const tableOf = (field: string) => TABLE_OF[field] ?? field.replace(/Ids?$/, "s");

/** A value of that form: ids lead to the given rows, texts are the given text. Without one it is an argument. */
export function fill(form: Form, ids: Ids, text?: string, name = ""): unknown {
  switch (form.type) {
    case "id":
      return ids[form.tableName];
    case "string":
      return ids[tableOf(name)] ?? text ?? "x";
    case "number":
      return 1;
    case "boolean":
      return true;
    case "null":
      return null;
    case "literal":
      return form.value;
    case "array":
      return [fill(form.value, ids, text, name)];
    case "union":
      // Another one than in the rows, so that a call would change something.
      return fill(form.value.at(text === undefined ? -1 : 0) ?? { type: "null" }, ids, text, name);
    case "object":
      return Object.fromEntries(
        Object.entries(form.value)
          // A document belongs to a matter or to a client's library, which is open to the whole firm.
          .filter(([field, { optional }]) => !optional || (tableOf(field) in ids && field !== "clientPartyId"))
          .map(([field, { fieldType }]) => [field, fill(fieldType, ids, text, field)]),
      );
    default:
      return {};
  }
}

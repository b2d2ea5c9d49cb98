/// <reference types="vite/client" />
import { makeFunctionReference } from "convex/server";
import { afterEach, expect, test, vi } from "vitest";
import type { Id, TableNames } from "./_generated/dataModel";
import { openFirm } from "./firm.fixture";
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
type Ids = Record<string, string>;
type Kind = "query" | "mutation" | "action";
const modules = import.meta.glob<Record<string, Registered>>(["./**/*.ts", "!./**/*.*.ts", "!./_generated/**"], {
  eager: true,
});
const functions = Object.entries(modules).flatMap(([path, module]) =>
  Object.entries(module)
    .filter(([, value]) => value?.isPublic)
    .map(([name, value]) => ({
      name: `${path.slice(2, -3)}:${name}`,
      kind: (value.isQuery ? "query" : value.isMutation ? "mutation" : "action") as Kind,
      args: JSON.parse(value.exportArgs()) as Form,
    })),
);
const tables = (JSON.parse((schema as unknown as { export(): string }).export()) as { tables: Table[] }).tables;
type Table = { tableName: string; documentType: Form };

afterEach(() => void vi.unstubAllGlobals());

test("a closed matter stays closed, whichever function is called with its ids", async () => {
  vi.stubGlobal("fetch", () => Promise.reject(new Error("Nobody is to be asked.")));
  vi.spyOn(console, "error").mockImplementation(() => undefined);
  const { backend, as, people, organizationId, partyId, matterId } = await openFirm();
  const ids: Ids = { organizations: organizationId, users: people.lead, parties: partyId, projects: matterId };

  // A row in every table, in rounds, because rows need each other's ids. Whatever hangs on the matter is sealed.
  const ofMatter = new Set<unknown>([matterId]);
  const ofFirm = new Set<unknown>(Object.values(ids));
  for (let round = 0; round < 3; round++) {
    for (const { tableName, documentType } of tables.filter((table) => !(table.tableName in ids))) {
      const links = Object.values(fill(documentType, ids) as object);
      const owner = [ofMatter, ofFirm].find((known) => links.some((link) => known.has(link)));
      const text = owner === ofMatter ? "sealed" : owner ? "internal" : "public";
      const row = fill(documentType, ids, text) as never;
      const id = await backend.run((ctx) => ctx.db.insert(tableName as TableNames, row)).catch(() => undefined);
      if (!id) continue;
      ids[tableName] = id;
      owner?.add(id);
    }
  }
  expect(Object.keys(ids)).toHaveLength(tables.length);

  const rowsOf = (owned: Set<unknown>) =>
    backend.run((ctx) => Promise.all([...owned].map((id) => ctx.db.get(id as Id<TableNames>))));
  /** Calls everything and names what gave away such a text. */
  const leaks = async (
    caller: ReturnType<typeof as>,
    text: RegExp,
    kinds: Kind[] = ["query", "mutation", "action"],
  ) => {
    const found: string[] = [];
    for (const { name, kind, args } of functions.filter((each) => kinds.includes(each.kind))) {
      const call = caller[kind] as (reference: unknown, args: unknown) => Promise<unknown>;
      const answer = await call(makeFunctionReference<Kind>(name), fill(args, ids)).catch(() => undefined);
      if (text.test(JSON.stringify(answer ?? ""))) found.push(name);
    }
    return found;
  };

  const seenByLead = await leaks(as("lead"), /sealed/, ["query"]);
  expect(seenByLead).toEqual(expect.arrayContaining(["chats:tail", "documents:get", "matterCalendarEvents:list"]));
  for (const [caller, owned, text] of [
    [as("stranger"), new Set(Object.values(ids)), /sealed|internal/],
    [as("outsider"), ofMatter, /sealed/],
  ] as const) {
    const before = await rowsOf(owned);
    expect(await leaks(caller, text)).toEqual([]);
    expect(await rowsOf(owned)).toEqual(before);
  }
});

const TABLE_OF: Record<string, string> = { matterId: "projects", partyId: "parties", messageId: "chatMessages" };

/** A value of that form: ids lead to the given rows, texts are the given text. Without one it is an argument. */
function fill(form: Form, ids: Ids, text?: string, name = ""): unknown {
  switch (form.type) {
    case "id":
      return ids[form.tableName];
    case "string":
      return ids[TABLE_OF[name] ?? name.replace(/Id$/, "s")] ?? text ?? "x";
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
          .filter(
            ([field, { optional, fieldType }]) => !optional || (fieldType.type === "id" && field !== "clientPartyId"),
          )
          .map(([field, { fieldType }]) => [field, fill(fieldType, ids, text, field)]),
      );
    default:
      return {};
  }
}

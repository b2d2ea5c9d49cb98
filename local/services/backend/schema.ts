/** The tables of the firm's schema and those the backend keeps for itself. */
import type { IndexFields } from "./indexes";
import type { Validator } from "./validation";

/** What `defineSchema` gives; `export` is its own way to hand the declarations to a backend. */
export type SchemaSource = { tables: object };

export type Schema = {
  indexes: Record<string, IndexFields>;
  /** The form of a table's rows; the backend's own tables and schemas without checks have none. */
  rows: Map<string, Validator>;
};

type Exported = {
  schemaValidation: boolean;
  tables: {
    tableName: string;
    indexes: { indexDescriptor: string; fields: string[] }[];
    searchIndexes: { indexDescriptor: string; filterFields: string[] }[];
    documentType: Validator;
  }[];
};

export const SCHEDULED = "_scheduled_functions";
export const REQUESTS = "_requests";
export const CRONS = "_crons";

const OWN_TABLES: Record<string, IndexFields> = {
  [SCHEDULED]: { by_state: ["state.kind", "scheduledTime"], by_owner: ["state.kind", "owner", "scheduledTime"] },
  [REQUESTS]: { by_request: ["session", "request"] },
  [CRONS]: { by_name: ["name"] },
};

export function readSchema(source: SchemaSource): Schema {
  const exported = JSON.parse((source as unknown as { export(): string }).export()) as Exported;
  const indexes = { ...OWN_TABLES };
  const rows = new Map<string, Validator>();
  for (const table of exported.tables) {
    indexes[table.tableName] = Object.fromEntries([
      ...table.indexes.map(({ indexDescriptor, fields }) => [indexDescriptor, fields]),
      ...table.searchIndexes.map(({ indexDescriptor, filterFields }) => [indexDescriptor, filterFields]),
    ]);
    if (exported.schemaValidation) rows.set(table.tableName, table.documentType);
  }
  return { indexes, rows };
}

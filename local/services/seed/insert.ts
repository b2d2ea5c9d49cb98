import type { WithoutSystemFields } from "convex/server";
import type { Doc, Id, TableNames } from "../../../backend/_generated/dataModel";
import type { Backend } from "../backend";

/** Puts rows into one table and gives their ids in the same order; the backend's schema checks them. */
export type Insert = <Table extends TableNames>(table: Table, rows: Row<Table>[]) => Promise<Id<Table>[]>;
export type Row<Table extends TableNames> = WithoutSystemFields<Doc<Table>>;

/** The wire takes a few thousand rows at once, but one long write would keep everybody waiting. */
const ROWS_AT_ONCE = 500;

export function createInsert(backend: Pick<Backend, "runInternal">): Insert {
  return async <Table extends TableNames>(table: Table, rows: Row<Table>[]) => {
    const ids: Id<Table>[] = [];
    for (let at = 0; at < rows.length; at += ROWS_AT_ONCE) {
      const part = rows.slice(at, at + ROWS_AT_ONCE).map((row) => ({ table, row }));
      ids.push(...((await backend.runInternal("seed:insertRows", { rows: part as never })) as Id<Table>[]));
    }
    return ids;
  };
}

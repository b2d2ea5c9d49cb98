/** How the list of work product is sorted, and what counts as a change of a paper. */
import type { ColumnSort, SortDirection } from "../../kit";

/** Only a new version counts: reading, moving and archiving a document leave its words alone. */
export const lastChanged = (row: { createdAt: number; contentUpdatedAt?: number }): number =>
  Math.max(row.contentUpdatedAt ?? 0, row.createdAt);

export type DraftColumn = "name" | "size" | "created" | "date";
export const FIRST_DIR: Record<DraftColumn, SortDirection> = { name: "asc", size: "asc", created: "asc", date: "desc" };

const BY_NAME = new Intl.Collator(undefined, { numeric: true, sensitivity: "base" });

type Sortable = { name: string; sizeBytes?: number; createdAt: number; contentUpdatedAt?: number };

export function sortDrafts<Row>(
  rows: readonly Row[],
  { key, dir }: ColumnSort<DraftColumn>,
  facts: (row: Row) => Sortable,
) {
  const figure = (row: Sortable) =>
    key === "size" ? (row.sizeBytes ?? 0) : key === "created" ? row.createdAt : lastChanged(row);
  const compare = (a: Sortable, b: Sortable) =>
    key === "name" ? BY_NAME.compare(a.name, b.name) : figure(a) - figure(b);
  return rows
    .map((row) => ({ row, facts: facts(row) }))
    .sort((a, b) => (dir === "asc" ? 1 : -1) * compare(a.facts, b.facts))
    .map(({ row }) => row);
}

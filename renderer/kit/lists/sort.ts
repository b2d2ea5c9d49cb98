export type SortDirection = "asc" | "desc";
export type ColumnSort<K extends string = string> = { key: K; dir: SortDirection };

/** A new list sorted by one column. Rows without a value come last in both directions. */
export function sortByColumn<Row, K extends string>(
  rows: readonly Row[],
  sort: ColumnSort<K>,
  valueIn: (row: Row, key: K) => string | number | null | undefined,
  tieBreak: (a: Row, b: Row) => number,
): Row[] {
  const sign = sort.dir === "asc" ? 1 : -1;
  return rows.toSorted((a, b) => compareValues(valueIn(a, sort.key), valueIn(b, sort.key), sign) || tieBreak(a, b));
}

/** Missing or the empty text; 0 and a text of spaces are values. */
export const isBlank = (value: unknown): boolean => value === null || value === undefined || value === "";

function compareValues(a: string | number | null | undefined, b: string | number | null | undefined, sign: number) {
  if (isBlank(a) || isBlank(b)) return Number(isBlank(a)) - Number(isBlank(b));
  if (typeof a === "number" && typeof b === "number") return sign * (a - b);
  return sign * String(a).localeCompare(String(b));
}

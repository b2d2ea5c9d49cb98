/** The list of all known courts, with the states they belong to; a live list takes the place of the built-in rows. */
import type { CourtIndexEntry } from "./court";
import { COURT_ROWS } from "./court-rows";
import { STATE_NAMES } from "./state-names";

export const COURT_INDEX: readonly CourtIndexEntry[] = COURT_ROWS.map(([id, level, court]) => ({
  id,
  court,
  jurisdiction: id.slice(0, 2),
  level,
}));

/** Rows from a live source stand before the built-in ones and take the place of those with the same id. */
export function mergeCourtIndex(live: readonly CourtIndexEntry[]): readonly CourtIndexEntry[] {
  if (live.length === 0) return COURT_INDEX;
  const known = new Set(live.map(({ id }) => id));
  return [...live, ...COURT_INDEX.filter(({ id }) => !known.has(id))];
}

// Merged indexes are made anew for each document and must not be kept alive by their lookup tables.
const BY_ID = new WeakMap<readonly CourtIndexEntry[], ReadonlyMap<string, CourtIndexEntry>>();

export function byId(index: readonly CourtIndexEntry[]): ReadonlyMap<string, CourtIndexEntry> {
  let table = BY_ID.get(index);
  if (!table) {
    table = new Map(index.map((entry) => [entry.id, entry]));
    BY_ID.set(index, table);
  }
  return table;
}

export function courtIndexEntry(id: string, index = COURT_INDEX): CourtIndexEntry | undefined {
  return byId(index).get(id);
}

export function isStateCode(code: string): code is keyof typeof STATE_NAMES {
  return Object.hasOwn(STATE_NAMES, code);
}

/** "New York" for "ny". Every word has a capital, also in "District Of Columbia": that form is agreed on. */
export function stateNameOf(code: string): string | undefined {
  const key = code.trim().toLowerCase();
  return isStateCode(key) ? STATE_NAMES[key].replace(/\b[a-z]/g, (letter) => letter.toUpperCase()) : undefined;
}

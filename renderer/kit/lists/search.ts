/** How lists are searched: from how many characters on, and that every word has to occur. */
import { plainLetters } from "../../../shared/text/plain-letters";

/** So many characters, and a list begins to filter by them. */
export const MIN_SEARCH_CHARS = 3;

/** Whether every word of a search occurs somewhere in what is known of a thing. */
export function matchesAllTerms(query: string, haystacks: readonly (string | undefined)[]): boolean {
  const known = haystacks.map((text) => plainLetters(text ?? ""));
  return plainLetters(query)
    .split(/\s+/)
    .filter(Boolean)
    .every((term) => known.some((text) => text.includes(term)));
}

const lastSearches = new WeakMap<readonly object[], { query: string; found: object[] }>();

/**
 * The rows of a long list that match a search. Another letter at its end only narrows what was found before it, so a
 * list is always searched in one way.
 */
export function searchRows<Row extends object>(
  rows: readonly Row[],
  query: string,
  matches: (row: Row) => boolean,
): Row[] {
  const last = lastSearches.get(rows);
  const candidates = last && query.startsWith(last.query) ? (last.found as Row[]) : rows;
  const found = candidates.filter(matches);
  lastSearches.set(rows, { query, found });
  return found;
}

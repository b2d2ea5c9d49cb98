/** So many characters, and a list begins to filter by them. */
export const MIN_SEARCH_CHARS = 3;

/** Whether every word of a search occurs somewhere in what is known of a thing. */
export function matchesAllTerms(query: string, haystacks: readonly (string | undefined)[]): boolean {
  const known = haystacks.map((text) => text?.toLowerCase() ?? "");
  return query
    .toLowerCase()
    .split(/\s+/)
    .filter(Boolean)
    .every((term) => known.some((text) => text.includes(term)));
}

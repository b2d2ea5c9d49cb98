/** Which of the found pages are still to review, and which the other filters of an open search hold. */
import type { InvestigationQuery, InvestigationResult } from "../web-search-words";

export const FILTERS = [
  { id: "review", label: "To review" },
  { id: "accepted", label: "In Files" },
  { id: "rejected", label: "Rejected" },
  { id: "failed", label: "Couldn't capture" },
  { id: "all", label: "All pages" },
] as const;
export type Filter = (typeof FILTERS)[number]["id"];
export const FIRST_SHOWN: Filter = "review";

/** A page that couldn't be captured still waits for a decision. */
export function passes({ state }: Pick<InvestigationResult, "state">, filter: Filter): boolean {
  if (filter === "all") return true;
  return filter === "review" ? state !== "accepted" && state !== "rejected" : state === filter;
}

export function tallyOf(results: readonly Pick<InvestigationResult, "state">[]): Record<Filter, number> {
  const tally = { review: 0, accepted: 0, rejected: 0, failed: 0, all: 0 };
  for (const result of results) for (const { id } of FILTERS) if (passes(result, id)) tally[id]++;
  return tally;
}

export const isLost = ({ status }: InvestigationQuery) => status === "failed" || status === "refused";

export function emptyText(
  shown: readonly unknown[] | undefined,
  is: { filter: Filter; isSearching: boolean; isEmpty: boolean; hasFailed: boolean },
): string {
  if (!shown) return "Loading…";
  if (is.isSearching) return "Results appear here as each search comes back.";
  // Nothing was decided where nothing was found.
  if (is.isEmpty && is.hasFailed) return "No search came back. Under “What Tolvo searched” each says why.";
  if (is.isEmpty) return "The searches found no pages.";
  return is.filter === "review" ? "Nothing waiting — every result has been decided." : "Nothing here.";
}

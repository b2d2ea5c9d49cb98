/** Whether a generated paper cites documents of its matter that are there, and what its report says of the cases it cites. */
import { AUTHORITY_NEEDED } from "../../../shared/chats/draft-phrases";
import { findCited, type NamedCite } from "../../../shared/legal/record-quotes/record-cites";
import { isInCaseReport } from "../../../shared/legal/verifier/published-checks";
import type { DraftCitation } from "../../../shared/legal/verifier/read-draft";
import type { CitationVerdict } from "../../../shared/legal/verifier/verdict";
import type { Doc, Id } from "../../_generated/dataModel";

type Report = Doc<"citationReports">;
export type RecordCite = Report["recordCites"][number];
export type LegalCite = Report["legalCites"][number];

const PLACEHOLDER = new RegExp(`\\[${AUTHORITY_NEEDED}[^\\]]*\\]`, "gi");

export const countPlaceholders = (text: string): number => text.match(PLACEHOLDER)?.length ?? 0;

/** Holds a cite against the document's own pages. */
export function checkRecordCite(
  cite: NamedCite,
  document: { id: Id<"documents">; pages: readonly string[] } | undefined,
): RecordCite {
  if (!document) return { ...cite, status: "unresolvable", detail: "No document of this matter has that name." };
  return { ...cite, citedDocumentId: document.id, ...findCited(cite, document.pages) };
}

/** What the check of a paper's cases found, in the form of its report, and which authorities nobody could check. */
export function toLegalCites(verdicts: readonly CitationVerdict[], { text, citations }: ReadText): LegalCite[] {
  const names = new Map(citations.map(({ citation, caseInDraft }) => [citation.raw, caseInDraft?.names[0]]));
  const unchecked: { cite: LegalCite; end: number }[] = [];
  return verdicts.filter(isInCaseReport).flatMap((verdict) => {
    const cite = toLegalCite(verdict);
    const [place] = verdict.occurrences;
    if (verdict.kind !== "case" || verdict.verdict !== "unverifiable" || !place) return cite;
    const first = unchecked.find(({ end }) => PARALLEL.test(text.slice(end, place.start)));
    if (first) {
      // Somebody has to look up one case, whichever reporter is at hand.
      first.cite.raw += `, ${cite.raw}`;
      first.end = place.end;
      return [];
    }
    const name = names.get(cite.raw);
    if (name?.kind === "certain") cite.raw = `${name.name}, ${cite.raw}`;
    unchecked.push({ cite, end: place.end });
    return cite;
  });
}

type ReadText = { text: string; citations: readonly DraftCitation[] };

/** Between the places of one opinion in two reporters stand at most the pages cited. */
const PARALLEL = /^,(?: ?\d{1,5}(?:[-–]\d{1,5})?,){0,3} ?$/;

export function toLegalCite(checked: CitationVerdict): LegalCite {
  const { raw, verdict, caseName, url, detail, quoteUnchecked, pageUnchecked } = checked;
  return {
    raw,
    // Words quoted from an opinion are no question of whether it exists.
    status: verdict === "misquoted" ? "unverifiable" : verdict,
    ...(caseName && { caseName }),
    ...(url && { url }),
    ...(detail && { detail }),
    ...(quoteUnchecked && { quoteUnchecked }),
    ...(pageUnchecked && { pageUnchecked }),
  };
}

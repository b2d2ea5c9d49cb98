/** Whether a generated paper cites documents of its matter that are there, and what its report says of the cases it cites. */
import { citationBrackets } from "../../shared/document-citations";
import { AUTHORITY_NEEDED } from "../../shared/draft-phrases";
import { baseName } from "../../shared/file-names";
import { isInCaseReport } from "../../shared/legal/verifier/published-checks";
import type { DraftCitation } from "../../shared/legal/verifier/read-draft";
import type { CitationVerdict } from "../../shared/legal/verifier/verdict";
import type { Doc, Id } from "../_generated/dataModel";
import { placeOfQuote } from "./quotationsInDocuments";

type Report = Doc<"citationReports">;
export type RecordCite = Report["recordCites"][number];
export type LegalCite = Report["legalCites"][number];
export type NamedCite = { raw: string; filename: string; page?: number; quote?: string };

const PLACEHOLDER = new RegExp(`\\[${AUTHORITY_NEEDED}[^\\]]*\\]`, "gi");

export const countPlaceholders = (text: string): number => text.match(PLACEHOLDER)?.length ?? 0;

/** Words in quotation marks right before a cite are quoted from there. */
const QUOTED_BEFORE = /["“]([^"“”\n]{8,1000})["”][.,;]? ?$/;

/** The places of the matter's own documents that a draft cites, each once. */
export function findRecordCites(text: string): NamedCite[] {
  const cites = [...citationBrackets(text)].flatMap(({ start, end, citations }) => {
    const raw = text.slice(start, end);
    let filename = "";
    return citations.map(({ name, page, quote: ownQuote }, at) => {
      if (name) filename = baseName(name);
      const quote = ownQuote ?? (at === 0 ? QUOTED_BEFORE.exec(text.slice(Math.max(0, start - 1100), start))?.[1] : "");
      return { raw, filename, ...(page && { page: Number(page) }), ...(quote && { quote }) };
    });
  });
  return [...new Map(cites.map((cite) => [`${cite.raw} ${cite.filename} ${cite.page} ${cite.quote}`, cite])).values()];
}

/** Holds a cite against the document's own pages. */
export function checkRecordCite(
  cite: NamedCite,
  document: { id: Id<"documents">; pages: readonly string[] } | undefined,
): RecordCite {
  if (!document) return { ...cite, status: "unresolvable", detail: "No document of this matter has that name." };
  const found = { ...cite, citedDocumentId: document.id };
  if (document.pages.length === 0)
    return { ...found, status: "unresolvable", detail: "The document's text can't be read." };
  const { page, quote } = cite;
  if (page && page > document.pages.length)
    return { ...found, status: "fabricated", detail: `The document has no page ${page}.` };
  if (!quote) return { ...found, status: "verified" };
  const place = placeOfQuote(document.pages, quote, page);
  if (place === "cited") return { ...found, status: "verified" };
  if (!place && page && !document.pages[page - 1]?.trim())
    return { ...found, status: "unresolvable", detail: `The words of page ${page} could not be compared.` };
  const detail = place ? `These words stand on page ${place}.` : "These words aren't in the document.";
  return { ...found, status: "misquoted", detail };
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

export function toLegalCite({ raw, verdict, caseName, url, detail, quoteUnchecked }: CitationVerdict): LegalCite {
  return {
    raw,
    // Words quoted from an opinion are no question of whether it exists.
    status: verdict === "misquoted" ? "unverifiable" : verdict,
    ...(caseName && { caseName }),
    ...(url && { url }),
    ...(detail && { detail }),
    ...(quoteUnchecked && { quoteUnchecked }),
  };
}

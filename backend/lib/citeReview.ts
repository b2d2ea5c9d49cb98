import { citationBrackets } from "../../shared/document-citations";
import { AUTHORITY_NEEDED } from "../../shared/draft-phrases";
import { baseName } from "../../shared/file-names";
import { needleMatches, normalizeForQuoteMatch } from "../../shared/legal/holds-quotation";
import { claimedRecordQuotes } from "../../shared/legal/record-quotes/claimed-quotes";
import type { CitationVerdict } from "../../shared/legal/verifier/verdict";
import { blankLineNumbers, blankNoteNumbers } from "../../shared/line-numbers";
import { blankRunningHeads } from "../../shared/running-heads";
import type { Doc, Id } from "../_generated/dataModel";

type Report = Doc<"citationReports">;
export type RecordCite = Report["recordCites"][number];
export type LegalCite = Report["legalCites"][number];
export type NamedCite = { raw: string; filename: string; page?: number; quote?: string };

const PLACEHOLDER = new RegExp(`\\[${AUTHORITY_NEEDED}[^\\]]*\\]`, "gi");
const CASE_SITE = "https://www.courtlistener.com";
const MAX_QUOTES = 100;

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
  const detail = place ? `These words stand on page ${place}.` : "These words aren't in the document.";
  return { ...found, status: "misquoted", detail };
}

/** Whether words stand where they are cited from, else their page, if there is one. */
function placeOfQuote(pages: readonly string[], quote: string, cited?: number): "cited" | number | undefined {
  const wanted = normalizeForQuoteMatch(quote);
  const holds = (text = "") => readingsOf(text).some((reading) => needleMatches(reading, wanted));
  if (cited && holds(pages[cited - 1])) return "cited";
  const { bare, whole } = readWhole(pages);
  if (!whole.some((reading) => needleMatches(reading, wanted))) return undefined;
  if (!cited) return "cited";
  const alone = pages.findIndex(holds);
  if (alone >= 0) return alone + 1;
  // What stands on no page alone begins on one and ends on the next.
  const goesOver = (first: number) => holds(`${bare[first - 1] ?? ""}\n${bare[first] ?? ""}`);
  if (goesOver(cited) || goesOver(cited - 1)) return "cited";
  return bare.findIndex((_, index) => goesOver(index + 1)) + 1 || undefined;
}

function readingsOf(text: string): string[] {
  const unnoted = blankNoteNumbers(text);
  return (unnoted === text ? [text] : [text, unnoted]).map(normalizeForQuoteMatch);
}

type Whole = { bare: string[]; whole: string[] };
/** A long record is read once for all that is cited from it. */
const wholes = new WeakMap<readonly string[], Whole>();

/** With the pages as they are, and without the heads and feet that part a sentence. */
function readWhole(pages: readonly string[]): Whole {
  const known = wholes.get(pages);
  if (known) return known;
  const bare = blankRunningHeads(pages.map(blankLineNumbers));
  const read = { bare, whole: [...readingsOf(pages.join("\n")), ...readingsOf(bare.join("\n"))] };
  wholes.set(pages, read);
  return read;
}

/** What the check of a paper's cases found, in the form of its report. */
export const toLegalCites = (verdicts: readonly CitationVerdict[]): LegalCite[] =>
  verdicts.filter(({ kind }) => kind === "case").map(toLegalCite);

export function toLegalCite({ raw, verdict, caseName, clusterId, detail }: CitationVerdict): LegalCite {
  const slug = (caseName ?? "")
    .toLowerCase()
    .replace(/[^a-z\d]+/g, "-")
    .replace(/^-|-$/g, "");
  return {
    raw,
    // Words quoted from an opinion are no question of whether it exists.
    status: verdict === "misquoted" ? "unverifiable" : verdict,
    ...(caseName && { caseName }),
    ...(clusterId !== undefined && { url: `${CASE_SITE}/opinion/${clusterId}/${slug || "case"}/` }),
    ...(detail && { detail }),
  };
}

export type ProseQuote = NonNullable<Report["proseQuotes"]>[number];

/** Quotations that a paper attributes to the record, until a document is found that holds them. */
export function seekQuotes(text: string) {
  const claims = claimedRecordQuotes([text]).slice(0, MAX_QUOTES);
  const pending = new Map(claims.map(({ quote }) => [normalizeForQuoteMatch(quote), quote]));
  const found = new Map<string, string>();
  return {
    isDone: () => pending.size === 0,
    lookIn(filename: string, pages: readonly string[]): void {
      const { whole } = readWhole(pages);
      for (const [needle, quote] of pending) {
        if (!whole.some((reading) => needleMatches(reading, needle))) continue;
        pending.delete(needle);
        found.set(quote, filename);
      }
    },
    /** `isWhole`: every document was looked through. */
    result: (isWhole: boolean): ProseQuote[] =>
      claims.map(({ quote }) => {
        const foundIn = found.get(quote);
        if (foundIn) return { quote, status: "verified", foundIn };
        return isWhole
          ? { quote, status: "not_found", detail: "These words stand in no document of this matter." }
          : { quote, status: "unverifiable", detail: "The matter holds too many pages to look through all of them." };
      }),
  };
}

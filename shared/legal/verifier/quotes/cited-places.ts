/** Where a text cites, and which of its citations "Id." or a bare "§ 1331" means. */
import { caseNameBefore } from "../../citations/case-name-before";
import type { ParsedCitation, Span } from "../../citations/citation";
import { lastUpTo } from "../../citations/plain-text";
import type { Quotation } from "../../quotation-marks";
import { isDateSensitive } from "../cache-rules";
import { startOfSentence } from "./sentence-bounds";

/** A citation further away has nothing to do with a quotation. */
export const NEAR_CHARS = 400;

export type Place = Span & { owner: number; isLaw: boolean };
export type CitedPlaces = ReturnType<typeof createCitedPlaces>;

/** `paired`: the text's quotations. What stands within one is cited by somebody else. */
export function createCitedPlaces(text: string, citations: readonly ParsedCitation[], paired: readonly Quotation[]) {
  const places = findPlaces(text, citations, paired);
  const starts = places.map(({ start }) => start);
  const laws = places.filter(({ isLaw }) => isLaw);
  const lawStarts = laws.map(({ start }) => start);
  const quotationStarts = paired.map(({ start }) => start);
  const byNumber = new Map<string, Place[]>();
  const lastAt = (at: number): Place | undefined => places[lastUpTo(starts, at)];

  /** A line that begins within a citation, as "U.S.C. § 1331" behind "28", begins no sentence. */
  const sentenceFrom = (at: number): number => {
    const from = startOfSentence(text, at);
    const cited = lastAt(from);
    return cited && cited.start < from && from < cited.end ? startOfSentence(text, cited.start + 1) : from;
  };

  /** The citation that "Section 1331" or "Rule 56(a)" means: the last one before it, or else the next. */
  const ofNumber = (number: string, at: number, isRule: boolean): number | undefined => {
    const id = `${isRule} ${number}`;
    let named = byNumber.get(id);
    if (!named) {
      named = laws.filter(({ owner }) => {
        const { raw = "", kind } = citations[owner] ?? {};
        return isRule === (kind === "court_rule") && citeNamesSection(raw, number);
      });
      byNumber.set(id, named);
    }
    const before = named.findLast(({ start }) => start <= at);
    return (before ?? named[0])?.owner;
  };

  /** What "Id." means, unless a page of the record, or a case by its name alone, was cited in between. */
  const lastCited = (at: number): Place | undefined => {
    const last = lastAt(at);
    return last && !OTHER_SOURCE.test(text.slice(last.end, at).replace(ID, "")) ? last : undefined;
  };

  return {
    text,
    /** The last place that begins there or before. */
    lastAt,
    nextAfter: (at: number): Place | undefined => places[lastUpTo(starts, at) + 1],
    lastLawAt: (at: number): Place | undefined => laws[lastUpTo(lawStarts, at)],
    nextLawAfter: (at: number): Place | undefined => laws[lastUpTo(lawStarts, at) + 1],
    within: (from: number, to: number): Place[] =>
      places.slice(lastUpTo(starts, from - 1) + 1, lastUpTo(starts, to) + 1),
    quotationBefore: (start: number): Quotation | undefined => paired[lastUpTo(quotationStarts, start - 1)],
    sentenceFrom,
    ofNumber,
    lastCited,
  };
}

const ID = /\b(?:Id|Ibid)\b[.*_]*,?(?: ?at \*?[\d–-]+)?/gi;
const OTHER_SOURCE =
  /\b(?:supra|ante|post|vs?)\b|\bat \*?\d|¶|\b(?:Exh?|Exhibit|Dkt|Doc|ECF|Tr|Dep|Decl|Aff|Compl|App|CR|RR)\b\.? ?(?:[A-Z\d]|at\b|No\.)/;

const SUBDIVISION_AND_YEAR = /^(?:\([\w.]{1,6}\))*(?:,? ?\([^()]{0,40}\d{4}[^()]{0,20}\))?/;

/** Where the text cites, quotations left out, each with its subdivision and year; a case begins with its name. */
function findPlaces(text: string, citations: readonly ParsedCitation[], paired: readonly Quotation[]): Place[] {
  const opens = paired.map(({ start }) => start);
  const isQuoted = ({ start, end }: Span) => {
    const around = paired[lastUpTo(opens, start - 1)];
    return around !== undefined && end < around.start + around.length;
  };
  return citations
    .flatMap((citation, owner) => {
      const isLaw = isDateSensitive(citation);
      return citation.occurrences
        .filter((span) => !isQuoted(span))
        .map(({ start, end }) => ({
          owner,
          isLaw,
          start: isLaw ? start : (caseNameBefore(text, start)?.start ?? start),
          end: end + (SUBDIVISION_AND_YEAR.exec(text.slice(end, end + 80))?.[0].length ?? 0),
        }));
    })
    .sort((a, b) => a.start - b.start);
}

/** "Fla. Stat. § 768.28(5)" names 768.28, but neither 768.2 nor 68.28. */
export function citeNamesSection(cite: string, section: string): boolean {
  const raw = plainDashes(cite);
  const wanted = plainDashes(section);
  for (let at = raw.indexOf(wanted); at >= 0; at = raw.indexOf(wanted, at + 1)) {
    const isWhole = !/[\w.-]$/.test(raw.slice(0, at)) && !/^(?:[\w-]|\.\w)/.test(raw.slice(at + wanted.length));
    if (isWhole) return true;
  }
  return false;
}

/** One draft writes "§ 2000e-5" in several ways. */
function plainDashes(text: string): string {
  return text.replace(/[‐‑–]/g, "-");
}

/** The pages that "Id. at 512" points to, where it surely means the case cited before. */
import type { ParsedCitation, Span } from "../../citations/citation";
import { lastUpTo } from "../../citations/plain-text";

export type IdPage = Span & { page: number };

/** No line of a transcript ("Id. at 12:5"), and no screen of a database ("Id. at *3"). */
const ID_AT = /(?<![A-Za-z])[Ii]d\.?[*_]*,? at (?:pp?\. ?)?(\d{1,4})(?![\d:])/g;
const LONGEST_GAP = 600;
/**
 * Something else may have been cited in between: a paper of the case by its name alone, or whatever has a number behind
 * a capital, as "Opening Brief at 12", "J.A. 45" and "Slip op. at 4".
 */
const OTHER_SOURCES = [
  /[§¶;[]|\bvs?\. |\bsupra\b|\d [A-Z][A-Za-z.'’ ]{1,30}\d|\bed\. \d{4}|\bpages? \d|\b(?![Ii]d\b)\w[\w.'’]*,? at (?:pp?\. ?)?\d/,
  /\b(?!Id\b|In\b)[A-Z][\w.'’]* \d/,
  /\b(?:Ex|Exh|Dkt|Doc|ECF|Tr|Dep|Decl|Aff|Compl|Br|Mot|Mem|App|R|Art)\b/,
  /\b(?:exhibit|transcript|deposition|declaration|affidavit|complaint|answer|brief|motion|memorandum|lease|agreement|contract|letter|report|record|restatement|treatise)s?\b/i,
];
/** ", 182 (1995)" */
const OWN_END = /^[\s,\d–n.-]*\([^()]*\d{4}\)/;
const QUOTED_CASE = /\((?:quoting|citing|quoted in|cited in)\b[^()]*(?:\([^()]*\)[^()]*)*\)/g;
const ONLY_PAGES = /^[\s,\d–-]*$/;
/** "id., at 560, 112 S. Ct. 2130" */
const PAGE_BEFORE = /\d(?:, nn?\. ?\d+)?,\s*$/;

export function findIdPages(text: string, citations: readonly ParsedCitation[]): Map<ParsedCitation, IdPage[]> {
  const found = new Map<ParsedCitation, IdPage[]>();
  // What a case quotes in parentheses is not what "Id." means.
  const read = text.replace(QUOTED_CASE, (aside) => " ".repeat(aside.length));
  const places = citations
    .flatMap((citation) => citation.occurrences.map((place) => ({ ...place, citation })))
    .filter(({ start }) => read[start] !== " ")
    .sort((a, b) => a.start - b.start);
  const starts = places.map(({ start }) => start);
  for (const { index: start, 0: written, 1: page } of read.matchAll(ID_AT)) {
    const at = lastUpTo(starts, start);
    const [before, last] = [places[at - 1], places[at]];
    if (last?.citation.kind !== "case" || last.citation.incomplete || last.citation.databaseCite) continue;
    const between = read.slice(last.end, start);
    const said = between.replace(OWN_END, "");
    if (between.length > LONGEST_GAP || OTHER_SOURCES.some((other) => other.test(said))) continue;
    // Of a list or of parallel reporters any may be meant.
    const lead = before ? read.slice(before.end, last.start) : "";
    if (before && (lead.includes(";") || ONLY_PAGES.test(lead) || PAGE_BEFORE.test(lead))) continue;
    const span = { start, end: start + written.length, page: Number(page) };
    found.set(last.citation, [...(found.get(last.citation) ?? []), span]);
  }
  return found;
}

/** The head of a court paper: who stands on which side. */
import { CASE_LABEL, CASE_NUMBER_IN_WORDS } from "../../../shared/legal/courts/case-number";
import type { Side } from "./mentions";
import { severalNames } from "./writtenNames";

export const OURS = /\b(?:plaintiff|petitioner|claimant)s?\b/i;
const SIDE = "(?:Plaintiff|Petitioner|Claimant|Defendant|Respondent)s?";
export const SIDE_AT_END = new RegExp(String.raw`^(.*?)[,\s]*\b${SIDE}\s*[.,;:)]*$`, "i");
const VERSUS = /^\W*(?:v|vs|versus|and|-against-|against)\W*$/i;
const BENCH = /^\W*(?:judge|justice|magistrate|hon\.|dept\.?|department|room)\s/i;
const AND_ALONE = /^\W*and\W*$/i;
const COURT = /\b(?:court|county|division|district|circuit)\b/i;
export const CAPTION_LINES = 60;

/** A caption's left column: what stands right of it are numbers and judges. A PDF's text may part them by one blank. */
export const leftColumn = (line: string) =>
  line
    .split(/\s{4,}(?=\S)|\s+[)§|:](?:\s|$)|(?<=,)\s+(?=(?:Hon\.|Honorable|Judge) )/)
    .find((part) => part.trim())
    ?.trim() ?? "";

/** The parties of a court paper: each name stands above, or before, the word for its side. */
export function captionOf(lines: readonly string[]): { name: string; side: Side; quote: string }[] {
  const text = lines
    .slice(0, CAPTION_LINES)
    .map(leftColumn)
    .join("\n")
    // Text taken from a PDF may hold the whole caption in one line.
    .replace(new RegExp(String.raw`(\b${SIDE}\s*[,.;]?)\s+(vs?\.)\s+`, "g"), "$1\n$2\n")
    .replace(new RegExp(String.raw`(, ${SIDE}\.)\s+(?=\p{Lu})`, "gu"), "$1\n")
    .split("\n");
  return text.flatMap((line, at) => {
    const before = SIDE_AT_END.exec(line)?.[1]?.replace(/^.*\bvs?\.\s+/, "");
    if (before === undefined) return [];
    const side: Side = OURS.test(line.slice(before.length)) ? "plaintiff" : "defendant";
    const named = before.trim() ? [before] : namesAbove(text, at);
    const whole = named.join(" and ");
    return named.flatMap(severalNames).map((name) => ({
      name,
      side,
      quote: `${whole.replace(/[,\s]+$/, "")}, ${line.slice(before.length).replace(/^[,\s]+/, "")}`,
    }));
  });
}

/** An "and", or a blank line beside it, joins two of one side; or it parts the sides of a divorce. */
function isWithinSide(lines: readonly string[], at: number): boolean {
  const and = [at, at + 1, at - 1].find((place) => AND_ALONE.test(lines[place] ?? ""));
  if (and === undefined || (and !== at && lines[at]?.trim())) return false;
  const above = lines.slice(0, and).findLast((line) => line.trim());
  return above !== undefined && !SIDE_AT_END.test(above);
}

/** The names above the word for their side, without the addresses under them. */
function namesAbove(lines: readonly string[], at: number): string[] {
  let end = at;
  while (end > 0 && at - end < 2 && !lines[end - 1]?.trim()) end--;
  let start = end;
  while (start > 0 && end - start < 12) {
    const line = lines[start - 1] ?? "";
    if (!isWithinSide(lines, start - 1) && (!line.trim() || VERSUS.test(line))) break;
    if (COURT.test(line) && !line.trim().endsWith(",")) break;
    start--;
  }
  const names: string[][] = [[]];
  for (const line of lines.slice(start, end)) {
    if (AND_ALONE.test(line)) names.push([]);
    // What stood right of the names comes between them in text that was taken from a PDF.
    else if (line.trim() && !CASE_NUMBER.test(line) && !BENCH.test(line)) names.at(-1)?.push(line);
  }
  return names.map((name) => {
    const last = name.findIndex((line) => line.trim().endsWith(","));
    return name.slice(0, last < 0 ? 1 : last + 1).join(" ");
  });
}

export const CASE_NUMBER = new RegExp(
  String.raw`${CASE_LABEL}\.?\s*:?\s*(${CASE_NUMBER_IN_WORDS}|[\w:.-]*\d[\w:.-]*\w)`,
  "i",
);

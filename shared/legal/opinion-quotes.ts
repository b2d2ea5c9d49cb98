/** Whether words that a paper quotes stand in an opinion, also where it says that it left out the court's citations. */
import { findQuote } from "../documents/quote-place";
import { lostNegation, needleMatches, normalizeForQuoteMatch } from "./holds-quotation";

/** "*560" says where a printed page begins, maybe in the middle of a quoted sentence. */
export const withoutPageMarks = (opinion: string): string => opinion.replace(/\*\d{1,5}\b ?/g, "");

/** No dots stand where a citation or a note was left out. "(Emphasis omitted)" leaves out no words. */
const CITATIONS_OMITTED = /[([][^()[\]]{0,80}\b(?:(?:citation|cite|footnote)s?\b[^()[\]]{0,60}\bomitted|cleaned up)\b/i;
const BEHIND_QUOTE = 300;

/** Whether the paper says, behind the quotation and before the next one, that it left out what the court cites. */
export function leavesOutCitations(paper: string, quote: string): boolean {
  const place = findQuote(paper, quote);
  const behind = place ? paper.slice(place.end, place.end + BEHIND_QUOTE).replace(/^[.,;:?!]*["”’']*/, "") : "";
  return CITATIONS_OMITTED.test(behind.split(/["“]/)[0] ?? "");
}

/** `isWithoutCitations` where the paper says so of these words. */
export function standsInOpinion(opinion: string, quote: string, isWithoutCitations: boolean): boolean {
  if (holds(opinion, quote)) return !losesNegation(opinion, quote);
  if (!isWithoutCitations) return false;
  const withGaps = quote.replace(/([.,;:?!]["”’']?) /g, "$1 … ");
  // What a court says of a case in parentheses goes with its citation.
  return holds(opinion, withGaps) && !losesNegation(opinion.replace(/\([^()]*\)/g, " "), withGaps);
}

/** The second reader also knows "even-handed" and "evenhanded" for one word. */
const holds = (opinion: string, quote: string): boolean =>
  findQuote(opinion, quote) !== undefined || needleMatches(plain(opinion), plain(quote));

const LEAVES_OUT = /…|\.\s?\.|\*\s?\*|\[/;

const losesNegation = (opinion: string, quote: string): boolean =>
  LEAVES_OUT.test(quote) && lostNegation(plain(opinion), plain(quote)) !== undefined;

/** Without quotation marks, which each print nests in its own way. */
const plain = (text: string): string =>
  normalizeForQuoteMatch(text.replace(/(?<!\p{L})[‘’'"“”]|[‘’'"“”](?!\p{L})/gu, ""));

/** Whether words that a paper quotes stand in an opinion, also where it says that it left out the court's citations. */
import { findQuote } from "../quote-place";

/** "*560" says where a printed page begins, maybe in the middle of a quoted sentence. */
export const withoutPageMarks = (opinion: string): string => opinion.replace(/\*\d{1,5}\b ?/g, "");

/** "(citations omitted)", "(cleaned up)": no dots stand where something was left out. */
const SAYS_OMITTED = /\([^()]{0,80}\b(?:omitted|cleaned up)\b[^()]{0,40}\)/i;
const BEHIND_QUOTE = 300;

/** `paper` is what quotes the words. */
export function standsInOpinion(opinion: string, quote: string, paper: string): boolean {
  if (findQuote(opinion, quote)) return true;
  const start = paper.indexOf(quote);
  const behind = start < 0 ? paper : paper.slice(start + quote.length, start + quote.length + BEHIND_QUOTE);
  return SAYS_OMITTED.test(behind) && findQuote(opinion, quote.replace(/([.,;:?!]["”’']?) /g, "$1 … ")) !== undefined;
}

/** Where a quotation stands in a text: word for word, or nearly so, as in a scan that was read with mistakes. */
import { blankLineNumbers } from "../../../shared/documents/line-numbers";
import { findQuote } from "../../../shared/documents/quote-place";
import { findNearly, type QuotePlace } from "./misread-quote";

export function locateQuote(text: string, quote: string): QuotePlace | undefined {
  const exact = findQuote(text, quote);
  return exact ? { ...exact, isExact: true } : findNearly(blankLineNumbers(text), quote);
}

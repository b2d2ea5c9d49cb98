/** Finds paragraphs that are quoted without quotation marks: "Lee testified as follows:", and then her words. */
import type { Quotation } from "../quotation-marks";

export type BlockQuote = Quotation & {
  /** Where the line begins that says whose words follow. */
  lead: number;
};

/** Only what a person or a document of the record said: courts quote each other so, too. */
const LEAD =
  /\b(?:testi(?:fied|mony)|dep(?:osition|\.)|affidavit|declaration|lease|contract|agreement|policy|letter|e-?mail|message|notice|memo(?:randum)?|report|minutes|exhibit|ex\.)\b.{0,120}\b(?:testified|reads?|provides?|stat(?:es?|ed)|wrote|writes|sa(?:ys?|id)|was)(?: in (?:relevant|pertinent) part)?(?: as follows)?:[*_\s]*$|\btestified(?: as follows)?:[*_\s]*$/i;
/** Behind a mere "The lease provides:" a list may follow in the writer's own words, unless ">" sets it off. */
const LEADS_TO_WORDS = /\b(?:as follows|in (?:relevant|pertinent) part|reads?|testified):[*_\s]*$/i;
const LEAD_CHARS = 300;
const MIN_CHARS = 30;
const MAX_CHARS = 2000;
/** "(Lease § 9.)" at its end is no part of it. */
const CITED_AT_END = /(?:\([^()]{0,120}\)|\[[^[\]]{0,120}\])\.?$/;

export function findBlockQuotes(text: string): BlockQuote[] {
  const blocks: BlockQuote[] = [];
  let lead: { start: number; isSure: boolean } | undefined;
  let start = 0;
  for (const line of text.split("\n")) {
    const written = line.trim();
    if (written !== "") {
      const inner = written.replace(/^>\s*/, "").replace(CITED_AT_END, "").trim();
      const isQuoted = /^[\p{L}[…](?!\))/u.test(inner) && !/["“”]/.test(inner);
      if (
        lead &&
        (lead.isSure || written.startsWith(">")) &&
        isQuoted &&
        inner.length >= MIN_CHARS &&
        inner.length <= MAX_CHARS
      ) {
        blocks.push({ lead: lead.start, start, length: line.length, inner });
      }
      const end = line.slice(-LEAD_CHARS);
      lead = LEAD.test(end) ? { start, isSure: LEADS_TO_WORDS.test(end) } : undefined;
    }
    start += line.length + 1;
  }
  return blocks;
}

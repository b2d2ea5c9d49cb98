/** Finds the quotations that a paper attributes to a person or to a document of the record. */
import { GENERATED_DIR, RELATED_WORK_PRODUCT_DIR } from "../../workspace-paths";
import { unitLocator } from "../citations/plain-text";
import { scanQuotations, withDoubleMarks } from "../quotation-marks";
import { type BlockQuote, findBlockQuotes } from "./block-quotes";
import { isFigure } from "./quoted-figures";
import { markCitedSources } from "./source-marks";
import { testimonyBehind } from "./transcript-pages";
import { isFromRecord } from "./words-of-the-record";

export type RecordQuoteClaim = {
  quote: string;
  /** Counted from 1. */
  unit: number;
  /** The pages and lines of transcripts that it is cited from. */
  testimony?: string;
};

const MIN_CHARS = 8;

export function claimedRecordQuotes(units: readonly string[]): RecordQuoteClaim[] {
  // Word keeps "§" and its number on one line by a space of its own.
  const text = blankBrackets(withDoubleMarks(units.join("\n").replaceAll("\u00a0", " ")));
  const context = markCitedSources(text);
  const unitAt = unitLocator(units);
  const taken = new Set<string>();
  const claims: RecordQuoteClaim[] = [];
  const blocks = findBlockQuotes(text).map((block) => ({ ...block, ...behindItsLead(context, block) }));
  const marked = scanQuotations(text).paired.map((quotation) => ({ ...quotation, context, place: quotation }));
  for (const { context, place, ...quotation } of [...marked, ...blocks]) {
    const quote = bareQuote(quotation.inner);
    const isShort = quote.length < MIN_CHARS || !quote.includes(" ");
    if ((isShort && !isFigure(quote)) || isNoQuotation(quote)) continue;
    if (taken.has(quote.toLowerCase()) || !isFromRecord(context, place)) continue;
    taken.add(quote.toLowerCase());
    const testimony = testimonyBehind(text, quotation.start + quotation.length);
    claims.push({ quote, unit: unitAt(quotation.start) + 1, ...(testimony && { testimony }) });
  }
  return claims;
}

/** What introduces a block stands on a line of its own; here both are on one. */
function behindItsLead(context: string, { lead, start, length, inner }: BlockQuote) {
  const [before = ""] = context.slice(lead, start).split("\n", 1);
  return {
    context: `${before} ${context.slice(start, start + length)}`,
    place: { start: before.length + 1, length, inner },
  };
}

/** Our own way to cite the record: [sources/Lease.pdf p.4: "Rent is due in advance."]. Drafts are cited so, too. */
const QUOTING_CITE = /(?:\bpp?\. ?\d[\d, –-]*|@ ?\d{1,2}(?::\d\d){1,2}): ?["“]/;
const DRAFTS = [`${GENERATED_DIR}/`, `/${RELATED_WORK_PRODUCT_DIR}/`];
const quotesRecord = (note: string) => QUOTING_CITE.test(note) && !DRAFTS.some((folder) => note.includes(folder));

/** Other notes in brackets say nothing about a quotation; positions stay as they are. */
function blankBrackets(text: string): string {
  return text.replace(/\[([^[\]\n]{0,300})\]/g, (whole, inner: string) =>
    isAlterationBracket(inner.trim()) || quotesRecord(inner) ? whole : " ".repeat(whole.length),
  );
}

/** Whether a bracket stands for words that a quotation changes or leaves out, as in "[t]he". */
function isAlterationBracket(inner: string): boolean {
  if (inner === "" || inner.length > 30) return false;
  if (/^(?:\. ?\. ?\.|…)$/.test(inner)) return true;
  return /^[A-Za-z][A-Za-z '’,-]*$/.test(inner) && !/^(?:AUTHORITY NEEDED|cite|citation|verified)\b/i.test(inner);
}

const EDGE_MARKS = " ,.;:!?…—–-";

function bareQuote(inner: string): string {
  const text = inner.replace(/\s+/g, " ");
  let start = 0;
  let end = text.length;
  while (start < end && EDGE_MARKS.includes(text.charAt(start))) start++;
  while (end > start && EDGE_MARKS.includes(text.charAt(end - 1))) end--;
  return text.slice(start, end);
}

const CASE_CITATION = [/\bv\.\s/, /\(\D{0,40}\d{4}\)|\d (?:U\. ?S\.|So\.|F\.|S\. ?Ct\.)/] as const;
const PAGE_MARK = /\bPage \d+ of \d|CONFIDENTIAL ?[-—] ?ATTORNEY WORK PRODUCT/i;
const PRODUCTION_NUMBER = /\b[A-Z]{2,5}(?:-[A-Z]{2,5})?-\d{5}/;
/** How our own memos rate a clause. */
const OWN_LABEL =
  /\b(?:GREEN|YELLOW|RED)\b|^ *(?:live with|sign as-?is|accept as-?is|do not sign|don['’]?t sign|negotiate first|watch item|deal-?breaker|non-?starter)|\bas-?is$/;

function isNoQuotation(quote: string): boolean {
  const isCitation = quote.startsWith("§") || CASE_CITATION.every((part) => part.test(quote));
  return isCitation || [PAGE_MARK, PRODUCTION_NUMBER, OWN_LABEL].some((pattern) => pattern.test(quote));
}

/** Finds the quotations that a paper attributes to a person or to a document of the record. */
import { type Quotation, scanQuotations } from "../../citations/quotations";
import { unitLocator } from "../../citations/review-items";
import { markCitedSources } from "./source-marks";

/**
 * The quote is the trimmed form from bareQuote, with runs of white space made one space, so a
 * literal search for it in the paper can miss.
 */
export type RecordQuoteClaim = { quote: string /** Counted from 1. */; unit: number };

const MIN_CHARS = 8;

export function claimedRecordQuotes(units: readonly string[]): RecordQuoteClaim[] {
  const text = blankBrackets(units.join("\n"));
  // Offsets found in text are used to slice context, so the marking has to leave positions
  // unchanged, just as the blanking of brackets does.
  const context = markCitedSources(text);
  const unitAt = unitLocator(units);
  const taken = new Set<string>();
  const claims: RecordQuoteClaim[] = [];
  for (const quotation of scanQuotations(text).paired) {
    const quote = bareQuote(quotation.inner);
    // Single words and scraps under eight characters are too common to look up as a quotation.
    if (quote.length < MIN_CHARS || !quote.includes(" ") || isNoQuotation(quote)) continue;
    if (taken.has(quote.toLowerCase()) || !isFromRecord(context, quotation)) continue;
    // Noted only once a quote has passed, so one refused in an argument can still be claimed where
    // it is later tied to the record. Repeats that differ in case alone count as one, at the first
    // place.
    taken.add(quote.toLowerCase());
    claims.push({ quote, unit: unitAt(quotation.start) + 1 });
  }
  return claims;
}

/** Notes in brackets say nothing about a quotation; positions stay as they are. */
function blankBrackets(text: string): string {
  // Spaces of equal length keep the offsets true for unitAt. "[cite]" becomes six spaces, while
  // the "[t]" of "[t]he" stays. A bracket that spans lines, nests or holds over 300 characters is
  // left alone.
  return text.replace(/\[([^[\]\n]{0,300})\]/g, (whole, inner: string) =>
    isAlterationBracket(inner.trim()) ? whole : " ".repeat(whole.length),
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

/**
 * Both parts must match: "Roe v. Wade, 410 U.S. 113 (1973)" is a citation, but the bare "Roe v.
 * Wade" is not.
 */
const CASE_CITATION = [/\bv\.\s/, /\(\D{0,40}\d{4}\)|\d (?:U\. ?S\.|So\.|F\.|S\. ?Ct\.)/] as const;
const PAGE_MARK = /\bPage \d+ of \d|CONFIDENTIAL ?[-—] ?ATTORNEY WORK PRODUCT/i;
/**
 * No boundary follows the five digits, so longer numbers such as "ABC-000123" match too.
 */
const PRODUCTION_NUMBER = /\b[A-Z]{2,5}(?:-[A-Z]{2,5})?-\d{5}/;
/** How our own memos rate a clause. */
const OWN_LABEL =
  /\b(?:GREEN|YELLOW|RED)\b|^ *(?:live with|sign as-?is|accept as-?is|do not sign|don['’]?t sign|negotiate first|watch item|deal-?breaker|non-?starter)|\bas-?is$/;

function isNoQuotation(quote: string): boolean {
  const isCitation = quote.startsWith("§") || CASE_CITATION.every((part) => part.test(quote));
  return isCitation || [PAGE_MARK, PRODUCTION_NUMBER, OWN_LABEL].some((pattern) => pattern.test(quote));
}

/** What somebody has yet to say can't stand in the record. */
const ANTICIPATED =
  /\b(?:will|would|may|might|could|likely|presumably|probably|no\s+doubt|going\s+to|(?:expect|anticipat|predict)\w*|(?:intends?|plans?|threatens?|prepared|position(?:ed)?)\s+to)\b/i;
/**
 * The verb must stand within 60 characters before the quotation with no other quotation mark
 * between, so it does not reach past an earlier quotation.
 */
const ARGUMENT_LEAD =
  /\b(?:bar|barring|exclud(?:e|ing)|preclud(?:e|ing)|strik(?:e|ing)|strictly\s+limit(?:ing)?|so-?called|dubbed|labell?ed|characteriz\w*)\b[^"“”]{0,60}$/i;
const ARGUMENT_TAIL =
  /^\s*(?:themes?|narratives?|innuendo|rhetoric|claims?\s+language|arguments?|defenses?|framing|angle)\b/i;

const POSSESSIVE =
  /(?<![\w.&-])[a-z][\w.&-]*(?:['’]s|s['’])\s+(?:(?:own|so-called|stated|written)\s+)?$|\b(?:per|in\s+the\s+(?:words|language)\s+of)\s+[^"“”]{1,60}$/i;
const RECORD_CITE =
  /¤|\b(?:ex|exh|exhibit)\.? ?\d|\bexhibit\b|\b(?:dep|decl|aff)\.|\btr\.\s|\bat\s+\d|\bpp?\. ?\d|\.(?:pdf|docx?|txt|msg|eml)\b/i;
const SPEECH_LEAD =
  /\b(?:provide[sd]?|stat(?:es?|ed|ing)|say|says|said|reads?|wrote|writes?|note[sd]?|held|holds?|holding|language|text|term|phrase|word|wording|words|according\s+to|found\s+that|(?:testif|observ|recit|quot|describ|explain|defin|declar|requir|prohibit|warn|conclud)\w*)\b[^"“”]{0,60}$/i;
/**
 * Allows up to four words before the verb, as in ", as the nurse later wrote".
 */
const SPEECH_TAIL =
  /^[\s,;:—–-]*(?:(?:as|which|or|so)\s+)?(?:\w+\s+){1,4}(?:(?:has|had|have|also|later|then)\s+)?(?:stated|says?|said|writes?|wrote|puts?\s+it|noted|call(?:ed|s)\s+it|term(?:ed|s)\s+it|(?:explain|describ|characteriz|testif|declar|phras|conclud|warn)\w*)\b|^[\s,;:—–-]*(?:(?:per|according\s+to|in\s+the\s+(?:words|language)\s+of)\b|in\s+(?:his|her|their|its)\s+(?:own\s+)?\w)/i;
/**
 * Case matters here, unlike in the patterns around it: "Id." is a citation, "id." is not.
 */
const AUTHORITY =
  /§|Stat\.|C\.F\.R\.|U\.S\.C\.|\bId\.(?:\s|$)|\bsupra\b|\b[A-Z][\w.'’&-]*,?\s+v\.\s+[A-Z]|\bILCS\b|\bAdmin\.? ?Code\b|\bR\. ?(?:[A-Z][A-Za-z]*\. ?){0,3}P\.|\bR\. ?Jud\. ?Admin\.|\bFed\. ?R(?:eg)?\.|\bRules?\s+\d|\b(?:Const|Amdt|Amend|Cong|L\. ?Rev|L\. ?J)\.|\bArt\. [IVX\d]|\b(?:Restatement|Amendment|Constitution)\b/;
/** The law speaks for itself, and so does whoever makes it. */
const AUTHORITY_OWNER =
  /\b(?:statute|act|rule|section|code|clause|amendment|constitution|congress|legislature|(?:this|supreme|high)\s+court|circuit|framers)(?:['’]s|s?['’])\s+(?:(?:own|stated|written)\s+)?$/i;

function isFromRecord(context: string, { start, length }: Quotation): boolean {
  const end = start + length;
  const lead = leadClause(context, start);
  const tail = tailClause(context, end);
  // Comes first, so that even a record citation can't turn a predicted or disputed phrase into a
  // claim.
  if (ANTICIPATED.test(lead) || ARGUMENT_LEAD.test(lead) || ARGUMENT_TAIL.test(tail)) return false;
  // Citations are full of periods, so that a sentence's end says little about which one is the quotation's.
  const [after = ""] = context.slice(end, end + TAIL_CHARS).split("\n", 1);
  // The nearer citation wins. After a quotation, " (Ex. 4). Smith v. Jones" has the exhibit at 2
  // and the case at 10, so the quotation belongs to the record.
  const recordAt = after.search(RECORD_CITE);
  const authorityAt = after.search(AUTHORITY);
  const isCitedNext = recordAt >= 0 && (authorityAt < 0 || recordAt < authorityAt);
  if (isCitedNext || RECORD_CITE.test(lead) || RECORD_CITE.test(tail)) return true;
  // Has to precede the next test, since "the statute's" is a possessive as well.
  if (AUTHORITY_OWNER.test(lead)) return false;
  if (POSSESSIVE.test(lead)) return true;
  // What authorities say is checked against them, not against the record.
  if (authorityAt >= 0 || AUTHORITY.test(lead) || isCitationAfter(context, end)) return false;
  // With no citation to go by, a verb or phrase of speech must tie the quotation to a source;
  // otherwise it is not claimed.
  return SPEECH_LEAD.test(lead) || SPEECH_TAIL.test(tail);
}

const LEAD_CHARS = 160;
const TAIL_CHARS = 90;
const CITATION_AHEAD_CHARS = 600;

function leadClause(text: string, start: number): string {
  const before = text.slice(Math.max(0, start - LEAD_CHARS), start);
  const line = before.slice(before.lastIndexOf("\n") + 1);
  // Splits only before a capital or an opening quotation mark, so "Ex. 4" stays whole, but "Dr.
  // Lee wrote" is cut to "Lee wrote".
  return line.split(/[.!?]\s+(?=[A-Z“"])/).at(-1) ?? line;
}

function tailClause(text: string, end: number): string {
  const after = text.slice(end, end + TAIL_CHARS);
  // Abbreviations end the clause too: " (Ex. 4)" yields " (Ex.", which is why isFromRecord also
  // searches the longer stretch after the quotation.
  const stop = /[.!?](?=\s|$)|\n/.exec(after);
  return stop ? after.slice(0, stop.index + 1) : after;
}

const CITATION_START = /^(?:§|See\b|Cf\.|Art\.|(?:[A-Z][\w.'’&-]*\s+){1,7}v\.\s+[A-Z])/;

/** Whether a citation follows, at once or as the next sentence. */
function isCitationAfter(text: string, end: number): boolean {
  // Closing marks and spaces go first, because CITATION_START is anchored to the start. If no
  // citation stands there, the text after the first sentence end is tried, and nothing beyond it.
  const after = text.slice(end, end + CITATION_AHEAD_CHARS).replace(/^[\s"“”'’.,;)]+/, "");
  const stop = /[.!?]["”']?\s+/.exec(after);
  return CITATION_START.test(after) || (stop !== null && CITATION_START.test(after.slice(stop.index + stop[0].length)));
}

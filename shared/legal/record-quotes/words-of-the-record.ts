/** Tells from the words around a quotation whether it is put into the mouth of a person or a document of the record. */
import type { Quotation } from "../quotation-marks";
import { endsSentence } from "../sentence-ends";
import { isFigure, isFigureOfPaper, isOtherFigure } from "./quoted-figures";

/** What somebody has yet to say can't stand in the record. "May" is a month, and "Will" a name. */
const ANTICIPATED = [
  /\b(?:will|would|may|might|could)\b/,
  /\bmust\s+(?:allege|assert|claim|state|say|show)\b/i,
  /\b(?:likely|presumably|probably|no\s+doubt|going\s+to|(?:expect|anticipat|predict)\w*|(?:intends?|plans?|threatens?|prepared|position(?:ed)?)\s+to)\b/i,
];
/** Words that the writer offers to somebody: a clause to be added, an answer to give. */
const PROPOSED = [
  /\b(?:we|I)\s+(?:suggest|recommend|propose)\b/i,
  /\bshould\s+(?:read|say|state)\b/i,
  /\b(?:is|are|be)\s+(?:\w+\s+){1,6}(?:to\s+read|replaced\s+(?:with|by)|by\s+(?:adding|replacing|substituting|inserting|deleting|striking|changing))\b/i,
  /\bif\s+(?:asked|(?:he|she|they|the\s+witness)\s+(?:says?|answers?))\b/i,
  /\b(?:proposed|suggested|recommended|revised|alternative|possible|expected)\s+(?:language|text|wording|clause|reply|response|answer)\b(?!\s+in\b)/i,
  /^\W*(?:[Ii]n .{1,60}, )?(?:[Rr]eplace|[Rr]evise|[Ii]nsert|[Aa]dd|[Cc]hange|[Dd]elete|[Ss]trike|[Aa]sk|[Ss]ay)\b(?=:?\s*(?:$|[_¤§]|(?:the|an?|this|that|in|at|after|him|her|them)\b))/,
];
/** "The lease does not say “…”" is true when the words stand nowhere. */
const DENIED =
  /(?:\b(?:do|does|did)(?:\s+not|n['’]t)|\bnowhere|\bnever|^\W*(?:Nothing|No\s+\w+)\s+in\s+[\w\s.’'-]{1,60})\s+(?:\w+\s+)?(?:says?|states?|stated|reads?|use[sd]?|contains?|contained|mentions?|mentioned|includes?|provides?|provided)\s+(?:the\s+(?:words?|phrase|term)\s+|an?\s+|that\s+)?$/;
/** "The contract has a “most favored nation” clause" names a kind of clause, and "calls it a “total loss”" quotes. */
const KIND_OF_THING =
  /\b(?:has|had|(?:g[ia]ves?|sets?|use[sd]?|offers?|offered|contains?|contained|include[sd]?|allow(?:s|ed)|grant(?:s|ed))(?:\s+\w+)?)\s+(?:an?|no|any)\s+$/i;
const ARGUMENT_LEAD =
  /\b(?:bar|barring|exclud(?:e|ing)|preclud(?:e|ing)|strik(?:e|ing)|strictly\s+limit(?:ing)?|so-?called|dubbed|labell?ed|characteriz\w*)\b[^"“”]{0,60}$/i;
const ARGUMENT_TAIL =
  /^\s*(?:themes?|narratives?|innuendo|rhetoric|claims?\s+language|arguments?|defenses?|framing|angle|approach|theor(?:y|ies)|tactics?)\b/i;

/** A name that the paper gives to something, as in "(the “Leased Premises”)"; behind a number, "(“…”)" quotes a page. */
const NAMING_LEAD =
  /(?<!\d )\([^()]{0,80}$|\((?:(?:collectively|together|hereinafter|hereafter),? )?(?:the|this|these|each,? an?) $/i;
const DEFINING_TAIL = /^,?\s*(?:shall\s+)?(?:means?|refers?\s+to|ha(?:s|ve)\s+the\s+meanings?)\b/i;
const WORDS_AS_SUCH =
  /^(?:.{0,60},)?\s*(?:the|an?)\s+(?:terms?|words?|phrases?|expressions?)(?:[\s,_]+(?:(?:and|or)\s+)?)?$/i;

const POSSESSIVE =
  /(?<![\w.&-])[a-z][\w.&-]*(?:['’]s|s['’])\s+(?:(?:own|so-called|stated|written)\s+)?$|\b(?:per|in\s+the\s+(?:words|language)\s+of)\s+[^"“”]{1,60}$/i;
const DOCUMENT =
  "(?:e-?mails?|letters?|notices?|memos?|memorand(?:um|a)|messages?|texts?|invoices?|estimates?|proposals?|reports?|minutes|notes?|logs?|receipts?|brochures?|handbook|lease|contract|agreement|policy|form|certificate|transcript|statement|checklist|addendum|listing|charts?|diar(?:y|ies)|affidavit|complaint|petition|deed)";
/** "(Opinion and Order)" behind a quotation cites a court, "The order sets" one of the matter's papers. */
const SPEAKING_PAPER = `(?:${DOCUMENT}|summons|(?<!in )orders?|specifications?|warrant(?:y|ies))`;
const RECORD_CITE = [
  // "2 CR 118", "JA 45", "App. 112a", and "R. 212" right behind the quotation
  /(?<![\w.] ?)(?:\d{1,2} )?(?:CR|RR|CT|RT|CP|RP|VRP|JA|J\.A\.|A\.A\.|App\.) ?(?:at )?\d{1,5}[a-z]?(?!\w|\.\d)|^[\s”"’).,(]*R\. (?:at )?\d{1,5}\b/,
  // "(Whitlock e-mail of Oct. 11, 2025.)"
  new RegExp(`\\((?:[Ss]ee )?(?:the |[A-Z\\d])[^()]{0,60}?\\b${DOCUMENT}\\b[^()]{0,60}\\)`, "i"),
  // "Whitlock E-mail, Oct. 11, 2025" right behind the quotation
  /^[\s”"’).,]*(?:See )?[A-Z][\w’'-]* (?:E-?mail|Letter|Memo|Invoice)(?:,| of| dated) [A-Z][a-z]{2,8}\.? \d/,
  /¤|\b(?:ex|exh|exhibit)\.? ?\d|\bexhibit\b|\b(?:dep|decl|aff|compl)\.|\btr\.\s|\bpp?\. ?\d|\.(?:pdf|docx?|txt|msg|eml)\b/i,
  // A page, and neither "at 18 U.S.C. § 1", "at 14 Quay Street" nor "at 10:00 a.m."
  /\bat\s+\d+\b(?!\s+[A-Z]|(?::\d\d)?\s*[ap]\.?\s?m\b)|\bExh?\. ?[A-Z]{1,3}\b|\b(?:ECF|Dkt\.|Doc\.|D\.E\.) ?(?:No\. ?)?\d|\b(?!WL|LEXIS)[A-Z]{2,8}[-_]?\d{5,}\b/,
];
const SPEECH_LEAD = [
  // "The notice gives “…”", "Your letter of September 2 calls the roof “…”"
  new RegExp(
    `\\b(?:the|your|his|her|our|their|its|that|an?|\\w+['’]s?)\\s(?:[\\w-]+\\s){0,3}${SPEAKING_PAPER}\\b[^"“”;]{0,60}\\b(?:g[ia]ves?|call(?:s|ed)|lists?|listed|show(?:s|ed)|names?|named|promise[sd]?|puts?|use[sd]?|refer(?:s|red)|sp(?:eaks?|oke)|offer(?:s|ed)|demand(?:s|ed)|ask(?:s|ed)|set(?:s)?|bears?|bore|has|had|contain(?:s|ed)|include[sd]?|begins?|began|ends?|ended|opens?|opened|closes?|closed|assure[sd]?|tells?|told|blame[sd]?|accuse[sd]?|records?|oblige[sd]?|entitle[sd]?|guarantee[sd]?|allow(?:s|ed)|permit(?:s|ted)|grant(?:s|ed)|limit(?:s|ed)|raise[sd]?|reduce[sd]?)\\b[^"“”.;]{0,50}$`,
    "i",
  ),
  /\b(?:provide[sd]?|stat(?:es?|ed|ing)|say|says|said|reads?|wrote|writes?|ha[ds]\s+written|note[sd]?|held|holds?|holding|language|text|term|phrase|word|wording|words|marked|recorded|texted|e-?mailed|swor[en]|swears?|according\s+to|found\s+that|puts?\s+it|(?:testif|observ|recit|quot|describ|explain|defin|declar|requir|prohibit|warn|conclud)\w*)\b[^"“”]{0,60}$/i,
  // "When asked, she answered “…”"
  /\b(?:told\s+\w+|respond(?:s|ed)|repl(?:ies|ied)|answer(?:s|ed)|shout(?:s|ed)|yell(?:s|ed)|remark(?:s|ed)|promis(?:es|ed))\s+$/i,
  // "That confirms the “joint venture”" quotes nobody.
  /\b(?:told|respond|repl(?:y|ies|ied)|answer|claim|assert|alleg|agree|report|record|admitt|acknowledg|confirm|insist|complain|promis|conced|assur)\w*\b[^"“”]{0,50}(?:\bthat\b|[,:])[^"“”]{0,25}$/i,
  /\b(?:testimony|opinion|letter|e-?mail|message|statement|reason)\b[^"“”]{0,50}(?:\bthat\b[^"“”]{0,25}|:\s*)$/i,
];
const SPEECH_TAIL =
  /^[\s,;:—–-]*(?!(?:in order )?to\s)(?:(?:as|which|or|so)\s+)?(?:\w+\s+){1,4}(?:(?:has|had|have|also|later|then)\s+)?(?:stated|says?|said|writes?|wrote|puts?\s+it|noted|call(?:ed|s)\s+it|term(?:ed|s)\s+it|(?:explain|describ|characteriz|testif|declar|phras|conclud|warn|admit|acknowledg|confirm|insist|complain|promis|conced|repl(?:y|ie)|respond|answer|claim|assert|alleg|recall|agree|add(?:s|ed)|told)\w*)\b|^[\s,;:—–-]*(?:(?:per|according\s+to|in\s+the\s+(?:words|language)\s+of)\b|in\s+(?:his|her|their|its)\s+(?:own\s+)?\w)/i;
const AUTHORITY =
  /§|Stat\.|C\.F\.R\.|U\.S\.C\.|\bId\.(?:\s|$)|\bsupra\b|\b[A-Z][\w.'’&-]*,?\s+v\.\s+[A-Z]|\bILCS\b|\bAdmin\.? ?Code\b|\bR\. ?(?:[A-Z][A-Za-z]*\. ?){0,3}P\.|\bR\. ?Jud\. ?Admin\.|\bFed\. ?R(?:eg)?\.|\bRules?\s+\d|\b(?:Const|Amdt|Amend|Cong|L\. ?Rev|L\. ?J)\.|\bArt\. [IVX\d]|\b(?:Restatement|Amendment(?! No\.)|Constitution|Dictionary|Webster)\b|\bWL \d/;
/** The law speaks for itself, and so does whoever makes it. */
const AUTHORITY_OWNER =
  /\b(?:statute|act|rule|section|code|clause|amendment|constitution|congress|legislature|(?:this|supreme|high)\s+court|circuit|framers)(?:['’]s|s?['’])\s+(?:(?:own|stated|written)\s+)?$/i;
const AUTHORITY_SPEAKER =
  /\b(?:[Cc]ourts?|Circuit|Congress|[Ll]egislature|Justice\s+[A-Z]\w+)\s+(?:(?!(?:that|he|she|they)\b)\w+\s+){0,4}(?:held|holds?|said|says?|stated|states|wrote|found|put\s+it|noted|(?:explain|describ|observ|recogni[sz]|reason|declar|warn|conclud|defin|requir|quot|acknowledg|confirm)\w*)\b/;

const REPORTED = /\b(?:said|wrote|stated|testified|told|testimony|statement)\b/;

/** "We suggest to cite the deposition, where Lee said “…”" suggests no words. */
function isLastWord(pattern: RegExp, lead: string): boolean {
  const found = pattern.exec(lead);
  return found !== null && !REPORTED.test(lead.slice(found.index + found[0].length));
}

const isAny = (patterns: readonly RegExp[], text: string) => patterns.some((pattern) => pattern.test(text));

/** `context` is the text as `markCitedSources` leaves it. */
export function isFromRecord(context: string, { start, length, inner }: Quotation): boolean {
  const end = start + length;
  // One verb may lead into several quotations.
  const lead = leadClause(context, start).replace(/["“][^"“”]*["”]/g, "_");
  const tail = tailClause(context, end);
  if (PROPOSED.some((pattern) => isLastWord(pattern, lead)) || ARGUMENT_LEAD.test(lead) || ARGUMENT_TAIL.test(tail))
    return false;
  if (DENIED.test(lead)) return false;
  if (isTitled(inner) && (NAMING_LEAD.test(lead) || DEFINING_TAIL.test(tail))) return false;
  // Citations are full of periods, so that a sentence's end says little about which one is the quotation's.
  const [after = ""] = context.slice(end, end + TAIL_CHARS).split("\n", 1);
  const recordAt = Math.min(...RECORD_CITE.map((pattern) => after.search(pattern)).filter((place) => place >= 0));
  const authorityAt = after.search(AUTHORITY);
  const isCitedNext = Number.isFinite(recordAt) && (authorityAt < 0 || recordAt < authorityAt);
  // "Tenant may end it “on sixty days' notice.” Lease § 12" anticipates nothing.
  if (isAny(ANTICIPATED, lead) && !(isCitedNext && recordAt <= AT_ONCE_CHARS)) return false;
  if (isCitedNext || isAny(RECORD_CITE, lead) || isAny(RECORD_CITE, tail)) return true;
  if (AUTHORITY_OWNER.test(lead) || (isShort(inner) && KIND_OF_THING.test(lead))) return false;
  const isBareFigure = isFigure(inner);
  if (isBareFigure && isOtherFigure(lead, tail)) return false;
  if (!isBareFigure && POSSESSIVE.test(lead)) return true;
  // What authorities say is checked against them, not against the record.
  if (
    authorityAt >= 0 ||
    AUTHORITY.test(lead) ||
    isLastWord(AUTHORITY_SPEAKER, lead) ||
    isCitationAfter(context, end)
  ) {
    return false;
  }
  if (WORDS_AS_SUCH.test(lead)) return false;
  return isAny(SPEECH_LEAD, lead) || SPEECH_TAIL.test(tail) || (isBareFigure && isFigureOfPaper(lead, tail));
}

const isShort = (quotation: string): boolean => quotation.trim().split(/\s+/).length <= 5 && !isFigure(quotation);

/** Written like a name: "Tenant Improvement Allowance". */
function isTitled(quotation: string): boolean {
  const words = quotation.match(/\p{L}{4,}/gu) ?? [];
  return words.length > 0 && words.every((word) => /^\p{Lu}\p{Ll}/u.test(word));
}

const LEAD_CHARS = 160;
const TAIL_CHARS = 90;
const AT_ONCE_CHARS = 25;
const CITATION_AHEAD_CHARS = 600;

function leadClause(text: string, start: number): string {
  const before = text.slice(Math.max(0, start - LEAD_CHARS), start);
  const line = before.slice(before.lastIndexOf("\n") + 1);
  // "According to Dr. Nwosu," is one clause.
  const words = Array.from(line.matchAll(/\S+/g));
  const last = words.findLastIndex(
    ({ 0: word }, at) => endsSentence(word) && /^[A-Z“"]/.test(words[at + 1]?.[0] ?? ""),
  );
  return last < 0 ? line : line.slice(words[last + 1]?.index);
}

function tailClause(text: string, end: number): string {
  const after = text.slice(end, end + TAIL_CHARS);
  const stop = /[.!?](?=\s|$)|\n/.exec(after);
  return stop ? after.slice(0, stop.index + 1) : after;
}

const CITATION_START = /^(?:§|See\b|Cf\.|Art\.|(?:[A-Z][\w.'’&-]*\s+){1,7}v\.\s+[A-Z])/;

/** Whether a citation follows, at once or as the next sentence. */
function isCitationAfter(text: string, end: number): boolean {
  const after = text.slice(end, end + CITATION_AHEAD_CHARS).replace(/^[\s"“”'’.,;)]+/, "");
  const stop = /[.!?]["”']?\s+/.exec(after);
  return CITATION_START.test(after) || (stop !== null && CITATION_START.test(after.slice(stop.index + stop[0].length)));
}

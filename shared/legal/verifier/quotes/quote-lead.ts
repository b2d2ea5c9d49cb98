/** Whose words a quotation gives by what its sentence says before it: "Section 1331 provides that “…”". */
import type { Span } from "../../citations/citation";
import { type CitedPlaces, NEAR_CHARS } from "./cited-places";
import type { Owner } from "./quote-behind";
import { onOneLine } from "./sentence-bounds";
import {
  BARE_REFERENCE,
  IS_DIRECT,
  IS_EMPTY,
  IS_SUBJECT,
  isSpeech,
  LAWGIVER,
  PAPER,
  PLURAL,
  PREDICATE,
  SAYS_DIRECTLY,
  TELLS_EFFECT,
  WORDS_OF,
} from "./source-words";

type Lead = (Owner & { tellsEffect?: boolean }) | "elsewhere";

const LONGEST_TITLE = 4;
/** "To survive Rule 12(b)(6), a complaint must" tells what a court has made of the rule. */
const PURPOSE = /(?:^|[;,] )to \w+$/i;

/** Contracts have initials as well: "Section 5 of the MSA". */
const ACT_INITIALS =
  /^(?:ADA|ADEA|CERCLA|COPPA|DTSA|ERISA|FAA|FCRA|FDCPA|FLSA|FMLA|FOIA|FTCA|IDEA|INA|LMRA|NLRA|PSLRA|RFRA|RICO|RLUIPA|TCPA|TILA)\b/;

/** What the sentence says before the quotation. */
export function readLead(cited: CitedPlaces, start: number): Lead | undefined {
  const { text } = cited;
  const before = cited.quotationBefore(start);
  // "28 U.S.C. § 1331, entitled “Federal question,” provides that “…”"
  const isBefore = before !== undefined && before.inner.split(/\s+/).length > LONGEST_TITLE;
  const from = Math.max(cited.sentenceFrom(start), isBefore ? before.start + before.length : 0);
  const lead = onOneLine(text.slice(from, start));
  if (/\b(?:Id|Ibid)\.[^"“.]{0,40}$/i.test(lead)) {
    const last = cited.lastCited(start);
    return last?.isLaw ? { owner: last.owner, isClear: false } : "elsewhere";
  }
  const reference = lastReference(cited, lead, from);
  if (!reference) {
    // "The statute provides:" also means the law of the paragraph before.
    const last = LAWGIVER.test(lead) ? cited.lastLawAt(start) : undefined;
    if (last && start - last.end <= NEAR_CHARS) return { owner: last.owner, isClear: false };
    return isSpeech(lead) || PAPER.test(lead) ? "elsewhere" : undefined;
  }
  // A section that is nowhere cited in full may be of any law beside it.
  if (reference.owner === undefined) return reference.isOfPaper || isSpeech(lead) ? "elsewhere" : undefined;
  const { owner } = reference;
  const ahead = lead.slice(0, reference.start - from).trimEnd();
  const between = lead.slice(reference.end - from);
  const said = SAYS_DIRECTLY.exec(between)?.[0];
  if (said || (WORDS_OF.test(ahead) && IS_EMPTY.test(between))) {
    const isOneOfTwo = /\b(?:and|or|&)$/.test(ahead) && PLURAL.test(between);
    const tellsEffect = said !== undefined && TELLS_EFFECT.test(said);
    const isDirect = !tellsEffect || IS_DIRECT.test(between.slice(said.length));
    return { owner, isClear: !isOneOfTwo && isDirect, tellsEffect };
  }
  if (/^[\s*_]*$/.test(between) && PREDICATE.test(text.slice(start + 1, start + 40))) return { owner, isClear: false };
  const isSubject = (IS_SUBJECT.test(ahead) || WORDS_OF.test(ahead)) && !isSpeech(ahead);
  if (IS_EMPTY.test(between) && isSubject) return { owner, isClear: true };
  // "Rule 11(b)(2) asks that claims “…”": here it is the rule that speaks.
  const isBySelf = isSubject && isSpeech(/^\s*\w+/.exec(between)?.[0] ?? "");
  if (isSpeech(between) && !isBySelf) return "elsewhere";
  if (/:[\s*_]*$/.test(between) && isSubject) return { owner, isClear: true };
  return PURPOSE.test(ahead) ? "elsewhere" : { owner, isClear: false };
}

/** The last section or rule that the words name, by its whole citation or by its number. */
function lastReference(
  cited: CitedPlaces,
  lead: string,
  from: number,
): (Span & { owner: number | undefined; isOfPaper?: boolean }) | undefined {
  const place = cited.lastLawAt(from + lead.length);
  const inFull = place && place.start >= from ? place : undefined;
  const bare = Array.from(lead.matchAll(new RegExp(BARE_REFERENCE, "g"))).at(-1);
  if (!bare || (inFull && from + bare.index < inFull.end)) return inFull;
  const [written, word = "", number = ""] = bare;
  const start = from + bare.index;
  // "Section 5 of the lease", and "Section 703 of the Act", which the Code numbers otherwise
  const [, whole = ""] =
    /^ of (?:the|this|that|its|his|her|their) ((?:[\w-]+ ?){1,6})/i.exec(lead.slice(bare.index + written.length)) ?? [];
  const isOfAct = /\bact\b/i.test(whole) || ACT_INITIALS.test(whole);
  const isOfPaper = whole !== "" && !isOfAct && !/\b(?:code|statute)\b/i.test(whole);
  const owner = isOfPaper || isOfAct ? undefined : cited.ofNumber(number, start, /^r/i.test(word));
  return { start, end: start + written.length, owner, isOfPaper };
}

/** Tells by how a sentence is built whose words a quotation gives: those of a section or rule, a case's, or nobody's. */
import type { ParsedCitation } from "../../citations/citation";
import type { Quotation } from "../../quotation-marks";
import { createCitedPlaces, type Place } from "./cited-places";
import { BEHIND_CHARS, type Nobody, type Owner, readBehind } from "./quote-behind";
import { readLead } from "./quote-lead";
import { endOfSentence, onOneLine, PARAGRAPH_ENDS, SENTENCE_CHARS, sentencesBeside } from "./sentence-bounds";
import { BARE_REFERENCE, OTHER_BEHIND } from "./source-words";

/** Words that no sentence ties to one citation may be those of any that stands beside them. */
export type Owners = {
  owners: number[];
  isClear: boolean;
  /** Of a document, or of somebody that the sentence names. */
  isOf?: "record" | "others";
};

/** Finds whose words a quotation gives, by the places of its marks: nobody's, when they are from no authority. */
export function createAttribution(
  text: string,
  citations: readonly ParsedCitation[],
  paired: readonly Quotation[],
): (start: number, end: number) => Owners {
  const cited = createCitedPlaces(text, citations, paired);

  /** The citation in whose parentheses a quotation stands: "28 U.S.C. § 1391 (venue is proper where “…”)". */
  const explainedBy = (start: number): Place | undefined => {
    const before = text.slice(Math.max(0, start - SENTENCE_CHARS), start);
    const opening = openParenthesis(before);
    if (opening === undefined || /^\((?:quoting|citing)\b/.test(before.slice(opening))) return undefined;
    const at = start - before.length + opening;
    const place = cited.lastAt(at);
    return place && place.end <= at && PINPOINT_AND_YEAR.test(onOneLine(text.slice(place.end, at))) ? place : undefined;
  };

  /** "Roe v. Wade, 410 U.S. 113 (1973), says: “…”", whatever the next sentence cites. */
  const speakingCase = (start: number): number | undefined => {
    const last = cited.lastAt(start);
    return last && !last.isLaw && CASE_SAYS.test(text.slice(last.end, start)) ? last.owner : undefined;
  };

  /** What the sentence cites, or else the last one before it in the paragraph that cites anything, or the next. */
  const citedBeside = (start: number, end: number): Place[] => {
    const sentence = cited.sentenceFrom(start);
    const ownEnd = endOfSentence(text, end);
    const behind = cited.nextAfter(ownEnd);
    // "No court may “…” without notice. 28 U.S.C. § 1331."
    const isOfSentence = behind && IS_SIGNAL.test(text.slice(ownEnd, behind.start));
    const own = cited.within(sentence, isOfSentence ? endOfSentence(text, behind.end) : ownEnd);
    if (own.length > 0) return own;
    const last = cited.lastAt(sentence - 1);
    if (last && !PARAGRAPH_ENDS.test(text.slice(last.end, sentence))) {
      return cited.within(cited.sentenceFrom(last.start), last.start);
    }
    return PARAGRAPH_ENDS.test(text.slice(end, ownEnd + 2))
      ? []
      : cited.within(ownEnd, endOfSentence(text, ownEnd + 1));
  };

  /** What is cited beside it by a number only: "A work is “…” when it is “…,” § 101." */
  const numberedBeside = (start: number, end: number): number[] => {
    for (const sentence of sentencesBeside(text, start, end)) {
      const named = Array.from(sentence.words.matchAll(new RegExp(BARE_REFERENCE, "g"))).flatMap(
        ({ index, 1: word = "", 2: number = "" }) =>
          cited.ofNumber(number, sentence.start + index, /^r/i.test(word)) ?? [],
      );
      if (named.length > 0) return named;
    }
    return [];
  };

  /** Whether what is cited next is no section or rule: "Id., at 528", "Lopez, supra", "1 Collier ¶ 5". */
  const isOfOther = (end: number): boolean =>
    [end, endOfSentence(text, end)].some((from) => {
      const next = cited.nextLawAfter(from - 1)?.start ?? text.length;
      return OTHER_BEHIND.test(text.slice(from, Math.min(next, from + BEHIND_CHARS)));
    });

  const ownerOf = (start: number, end: number): Owner | "elsewhere" | Nobody | undefined => {
    const explained = explainedBy(start);
    if (explained) return { owner: explained.owner, isClear: true };
    const behind = readBehind(cited, end);
    if (behind === "record" || behind === "unknown") return behind;
    const lead = readLead(cited, start);
    if (behind && "owner" in behind && !behind.hasSignal) {
      // "§ 2 makes agreements “…” 9 U.S.C. § 4 (“…”)": the sentence speaks of another section than what follows it.
      const isDisputed = lead === "elsewhere" || ((lead?.isClear || lead?.tellsEffect) && lead.owner !== behind.owner);
      return { ...behind, isClear: behind.isClear && !isDisputed };
    }
    const isOfCase = behind !== undefined && "ofCase" in behind;
    if (lead && lead !== "elsewhere" && lead.isClear) {
      if (!lead.tellsEffect) return lead;
      if (!isOfCase) return SHORT_CASE_BEHIND.test(text.slice(end, end + BEHIND_CHARS)) ? "elsewhere" : lead;
    }
    if (isOfCase) return { owner: speakingCase(start) ?? behind.ofCase, isClear: true };
    return lead === "elsewhere" ? lead : (behind ?? lead);
  };

  return (start, end) => {
    const found = ownerOf(start, end);
    if (found === "record") return { owners: [], isClear: false, isOf: "record" };
    if (found === "unknown") return { owners: [...new Set(numberedBeside(start, end))], isClear: false };
    if (found && found !== "elsewhere" && found.isClear) return { owners: [found.owner], isClear: true };
    const named = found === "elsewhere" || (!found?.isNamed && isOfOther(end)) ? "elsewhere" : found;
    const beside = citedBeside(start, end).filter(({ isLaw }) => !isLaw || named !== "elsewhere");
    const all = named && named !== "elsewhere" ? [named, ...beside] : beside;
    const owners = all.length > 0 || named === "elsewhere" ? all.map(({ owner }) => owner) : numberedBeside(start, end);
    return { owners: [...new Set(owners)], isClear: false, ...(named === "elsewhere" && { isOf: "others" }) };
  };
}

/** Between a sentence and the citation that stands for it. */
const IS_SIGNAL = /^[\s"”)\]*_([]*(?:(?:but )?(?:see|accord|cf\.|compare)\b[^.;]{0,12}(?:e\.g\.,?)?[\s*_]*)?$/i;

const CASE_SAYS =
  /^[\s,)*_]*(?:(?:which|it|also|then) )?(?:says?|said|holds?|held|states?|stated|writes?|wrote|explain(?:s|ed)|observe[sd]|reasoned|warn(?:s|ed))(?: that)?[\s,:*_]*$/;

/** Between a citation and the parentheses that explain it. */
const PINPOINT_AND_YEAR = /^(?:,? ?(?:at |& ?)?(?:[*\d][\d–-]*|nn?\. ?\d[\d–-]*))*(?: ?\([^()]{0,60}\d{4}\))? ?$/;
/** "Iqbal, 556 U.S. at 678." */
const SHORT_CASE_BEHIND = /^[\s.,”"*_]*(?:See )?[\p{Lu}][^;“"]{2,50}, (?:supra|\d+ [A-Z][\w. ]{0,12}),? at \d/u;

/** The last parenthesis that is still open. */
function openParenthesis(before: string): number | undefined {
  let depth = 0;
  for (let at = before.length - 1; at >= 0; at--) {
    if (before[at] === ")") depth++;
    else if (before[at] === "(" && depth-- === 0) return at;
  }
  return undefined;
}

/** Tells by how a sentence is built whose words a quotation gives: those of a section or rule, a case's, or nobody's. */
import { caseNameBefore } from "../citations/case-name-before";
import type { ParsedCitation, Span } from "../citations/citation";
import { lastUpTo } from "../citations/plain-text";
import type { Quotation } from "../quotation-marks";
import { isDateSensitive } from "./cache-rules";
import {
  endOfSentence,
  onOneLine,
  PARAGRAPH_ENDS,
  SENTENCE_CHARS,
  sentencesBeside,
  startOfNote,
  startOfSentence,
} from "./sentence-bounds";
import {
  BARE_REFERENCE,
  BEHIND,
  CITATION_ENDS,
  IS_DIRECT,
  IS_EMPTY,
  IS_SUBJECT,
  isSpeech,
  LAWGIVER,
  OTHER_BEHIND,
  PAPER,
  PLURAL,
  PREDICATE,
  RECORD_BEHIND,
  SAYS_DIRECTLY,
  TELLS_EFFECT,
  WORDS_OF,
} from "./source-words";

type Owner = {
  owner: number;
  /** Otherwise the words may also be somebody else's. */
  isClear: boolean;
  /** Though a case stands in between. */
  isNamed?: boolean;
};
/** Words that no sentence ties to one citation may be those of any that stands beside them. */
export type Owners = {
  owners: number[];
  isClear: boolean;
  /** Of a document, or of somebody that the sentence names. */
  isOf?: "record" | "others";
};
type Behind = (Owner & { hasSignal: boolean }) | { ofCase: number } | Nobody;
/** Words of a document, or of what only an unread citation before them names. */
type Nobody = "record" | "unknown";
type Lead = (Owner & { tellsEffect?: boolean }) | "elsewhere";
type Place = Span & { owner: number; isLaw: boolean };

/** Finds whose words a quotation gives, by the places of its marks: nobody's, when they are from no authority. */
export function createAttribution(
  text: string,
  citations: readonly ParsedCitation[],
  paired: readonly Quotation[],
): (start: number, end: number) => Owners {
  const places = findPlaces(text, citations, paired);
  const starts = places.map(({ start }) => start);
  const laws = places.filter(({ isLaw }) => isLaw);
  const lawStarts = laws.map(({ start }) => start);
  const byNumber = new Map<string, Place[]>();
  const quotationStarts = paired.map(({ start }) => start);

  /** A line that begins within a citation, as "U.S.C. § 1331" behind "28", begins no sentence. */
  const sentenceFrom = (at: number): number => {
    const from = startOfSentence(text, at);
    const cited = places[lastUpTo(starts, from)];
    return cited && cited.start < from && from < cited.end ? startOfSentence(text, cited.start + 1) : from;
  };

  /** The citation that "Section 1331" or "Rule 56(a)" means: the last one before it, or else the next. */
  const ofNumber = (number: string, at: number, isRule: boolean): number | undefined => {
    const id = `${isRule} ${number}`;
    let named = byNumber.get(id);
    if (!named) {
      named = laws.filter(({ owner }) => {
        const { raw = "", kind } = citations[owner] ?? {};
        return isRule === (kind === "court_rule") && citeNamesSection(raw, number);
      });
      byNumber.set(id, named);
    }
    const before = named.findLast(({ start }) => start <= at);
    return (before ?? named[0])?.owner;
  };

  /** What "Id." means, unless a page of the record, or a case by its name alone, was cited in between. */
  const lastCited = (at: number): Place | undefined => {
    const last = places[lastUpTo(starts, at)];
    return last && !OTHER_SOURCE.test(text.slice(last.end, at).replace(ID, "")) ? last : undefined;
  };

  /** What directly follows the quotation, or what its footnote says first. */
  const readBehind = (end: number): Behind | undefined => {
    const note = startOfNote(text, end);
    return note === undefined ? readFrom(end) : readFrom(note);
  };
  const readFrom = (end: number): Behind | undefined => {
    // "Foman, 371 U.S. at 182 (quoting Fed. R. Civ. P. 15(a))": the case may quote what the rule said then.
    const quoted = laws[lastUpTo(lawStarts, end - 1) + 1];
    if (quoted && quoted.start - end <= NEAR_CHARS && IS_QUOTED_BY.test(text.slice(end, quoted.start))) {
      return { owner: quoted.owner, isClear: false, hasSignal: false, isNamed: true };
    }
    const behind = text.slice(end, end + BEHIND_CHARS);
    const lead = BEHIND.exec(behind);
    const [between = "", signal] = lead ?? [];
    const inBrackets = end + between.length + 1;
    const isBracketed = text[inBrackets - 1] === "[" && places[lastUpTo(starts, inBrackets)]?.start === inBrackets;
    const at = isBracketed ? inBrackets : inBrackets - 1;
    const hasSignal = signal !== undefined;
    const next = places[lastUpTo(starts, at)];
    if (next && next.start <= at && next.end > at) {
      if (!next.isLaw) return { ofCase: next.owner };
      if (!CITATION_ENDS.test(text.slice(next.end, next.end + 40))) return undefined;
      // "“…” 28 U.S.C. § 158; Fed. R. Bankr. P. 8002" cites two for it.
      const second = places[lastUpTo(starts, next.start) + 1];
      const isAlone =
        !second || !/^(?:[–-][\w–-]+)?[;,] (?:and |see )?$/i.test(onOneLine(text.slice(next.end, second.start)));
      return { owner: next.owner, isClear: !hasSignal && isAlone, hasSignal };
    }
    const rest = text.slice(at, at + BEHIND_CHARS);
    if (RECORD_BEHIND.test(rest)) return "record";
    const id = /^[*_]*(?:Id|Ibid)\b[.*_]*,?(?: ?§+ ?(\d[\w.:–-]*))?/i.exec(rest);
    if (id) {
      const last = lastCited(end);
      if (last && !last.isLaw && !id[1]) return { ofCase: last.owner };
      const owner = id[1] ? ofNumber(id[1], at, false) : last?.owner;
      return owner === undefined ? "unknown" : { owner, isClear: false, hasSignal: true };
    }
    const bare = BARE_REFERENCE.exec(rest);
    if (bare?.index !== 0 || !CITATION_ENDS.test(rest.slice(bare[0].length))) return undefined;
    const owner = ofNumber(bare[2] ?? "", at, /^r/i.test(bare[1] ?? ""));
    return owner === undefined ? undefined : { owner, isClear: !hasSignal, hasSignal };
  };

  /** What the sentence says before the quotation. */
  const readLead = (start: number): Lead | undefined => {
    const before = paired[lastUpTo(quotationStarts, start - 1)];
    // "28 U.S.C. § 1331, entitled “Federal question,” provides that “…”"
    const isBefore = before !== undefined && before.inner.split(/\s+/).length > LONGEST_TITLE;
    const from = Math.max(sentenceFrom(start), isBefore ? before.start + before.length : 0);
    const lead = onOneLine(text.slice(from, start));
    if (/\b(?:Id|Ibid)\.[^"“.]{0,40}$/i.test(lead)) {
      const last = lastCited(start);
      return last?.isLaw ? { owner: last.owner, isClear: false } : "elsewhere";
    }
    const reference = lastReference(lead, from);
    if (!reference) {
      // "The statute provides:" also means the law of the paragraph before.
      const last = LAWGIVER.test(lead) ? laws[lastUpTo(lawStarts, start)] : undefined;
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
    if (/^[\s*_]*$/.test(between) && PREDICATE.test(text.slice(start + 1, start + 40)))
      return { owner, isClear: false };
    const isSubject = (IS_SUBJECT.test(ahead) || WORDS_OF.test(ahead)) && !isSpeech(ahead);
    if (IS_EMPTY.test(between) && isSubject) return { owner, isClear: true };
    // "Rule 11(b)(2) asks that claims “…”": here it is the rule that speaks.
    const isBySelf = isSubject && isSpeech(/^\s*\w+/.exec(between)?.[0] ?? "");
    if (isSpeech(between) && !isBySelf) return "elsewhere";
    if (/:[\s*_]*$/.test(between) && isSubject) return { owner, isClear: true };
    return PURPOSE.test(ahead) ? "elsewhere" : { owner, isClear: false };
  };

  /** The last section or rule that the words name, by its whole citation or by its number. */
  const lastReference = (
    lead: string,
    from: number,
  ): (Span & { owner: number | undefined; isOfPaper?: boolean }) | undefined => {
    const place = laws[lastUpTo(lawStarts, from + lead.length)];
    const cited = place && place.start >= from ? place : undefined;
    const bare = Array.from(lead.matchAll(new RegExp(BARE_REFERENCE, "g"))).at(-1);
    if (!bare || (cited && from + bare.index < cited.end)) return cited;
    const [written, word = "", number = ""] = bare;
    const start = from + bare.index;
    // "Section 5 of the lease", and "Section 703 of the Act", which the Code numbers otherwise
    const [, whole = ""] =
      /^ of (?:the|this|that|its|his|her|their) ((?:[\w-]+ ?){1,6})/i.exec(lead.slice(bare.index + written.length)) ??
      [];
    const isOfAct = /\bact\b/i.test(whole) || ACT_INITIALS.test(whole);
    const isOfPaper = whole !== "" && !isOfAct && !/\b(?:code|statute)\b/i.test(whole);
    const owner = isOfPaper || isOfAct ? undefined : ofNumber(number, start, /^r/i.test(word));
    return { start, end: start + written.length, owner, isOfPaper };
  };

  /** The citation in whose parentheses a quotation stands: "28 U.S.C. § 1391 (venue is proper where “…”)". */
  const explainedBy = (start: number): Place | undefined => {
    const before = text.slice(Math.max(0, start - SENTENCE_CHARS), start);
    const opening = openParenthesis(before);
    if (opening === undefined || /^\((?:quoting|citing)\b/.test(before.slice(opening))) return undefined;
    const at = start - before.length + opening;
    const place = places[lastUpTo(starts, at)];
    return place && place.end <= at && PINPOINT_AND_YEAR.test(onOneLine(text.slice(place.end, at))) ? place : undefined;
  };

  /** "Roe v. Wade, 410 U.S. 113 (1973), says: “…”", whatever the next sentence cites. */
  const speakingCase = (start: number): number | undefined => {
    const last = places[lastUpTo(starts, start)];
    return last && !last.isLaw && CASE_SAYS.test(text.slice(last.end, start)) ? last.owner : undefined;
  };

  /** What the sentence cites, or else the last one before it in the paragraph that cites anything, or the next. */
  const citedBeside = (start: number, end: number): Place[] => {
    const within = (from: number, to: number) => places.slice(lastUpTo(starts, from - 1) + 1, lastUpTo(starts, to) + 1);
    const sentence = sentenceFrom(start);
    const ownEnd = endOfSentence(text, end);
    const behind = places[lastUpTo(starts, ownEnd) + 1];
    // "No court may “…” without notice. 28 U.S.C. § 1331."
    const isOfSentence = behind && IS_SIGNAL.test(text.slice(ownEnd, behind.start));
    const own = within(sentence, isOfSentence ? endOfSentence(text, behind.end) : ownEnd);
    if (own.length > 0) return own;
    const last = places[lastUpTo(starts, sentence - 1)];
    if (last && !PARAGRAPH_ENDS.test(text.slice(last.end, sentence))) {
      return within(sentenceFrom(last.start), last.start);
    }
    return PARAGRAPH_ENDS.test(text.slice(end, ownEnd + 2)) ? [] : within(ownEnd, endOfSentence(text, ownEnd + 1));
  };

  /** What is cited beside it by a number only: "A work is “…” when it is “…,” § 101." */
  const numberedBeside = (start: number, end: number): number[] => {
    for (const sentence of sentencesBeside(text, start, end)) {
      const named = Array.from(sentence.words.matchAll(new RegExp(BARE_REFERENCE, "g"))).flatMap(
        ({ index, 1: word = "", 2: number = "" }) => ofNumber(number, sentence.start + index, /^r/i.test(word)) ?? [],
      );
      if (named.length > 0) return named;
    }
    return [];
  };

  /** Whether what is cited next is no section or rule: "Id., at 528", "Lopez, supra", "1 Collier ¶ 5". */
  const isOfOther = (end: number): boolean =>
    [end, endOfSentence(text, end)].some((from) => {
      const next = laws[lastUpTo(lawStarts, from - 1) + 1]?.start ?? text.length;
      return OTHER_BEHIND.test(text.slice(from, Math.min(next, from + BEHIND_CHARS)));
    });

  const ownerOf = (start: number, end: number): Owner | "elsewhere" | Nobody | undefined => {
    const explained = explainedBy(start);
    if (explained) return { owner: explained.owner, isClear: true };
    const behind = readBehind(end);
    if (behind === "record" || behind === "unknown") return behind;
    const lead = readLead(start);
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

/** "To survive Rule 12(b)(6), a complaint must" tells what a court has made of the rule. */
const PURPOSE = /(?:^|[;,] )to \w+$/i;

const SUBDIVISION_AND_YEAR = /^(?:\([\w.]{1,6}\))*(?:,? ?\([^()]{0,40}\d{4}[^()]{0,20}\))?/;

/** Where the text cites, quotations left out, each with its subdivision and year; a case begins with its name. */
function findPlaces(text: string, citations: readonly ParsedCitation[], paired: readonly Quotation[]): Place[] {
  const opens = paired.map(({ start }) => start);
  const isQuoted = ({ start, end }: Span) => {
    const around = paired[lastUpTo(opens, start - 1)];
    return around !== undefined && end < around.start + around.length;
  };
  return citations
    .flatMap((citation, owner) => {
      const isLaw = isDateSensitive(citation);
      return citation.occurrences
        .filter((span) => !isQuoted(span))
        .map(({ start, end }) => ({
          owner,
          isLaw,
          start: isLaw ? start : (caseNameBefore(text, start)?.start ?? start),
          end: end + (SUBDIVISION_AND_YEAR.exec(text.slice(end, end + 80))?.[0].length ?? 0),
        }));
    })
    .sort((a, b) => a.start - b.start);
}

const CASE_SAYS =
  /^[\s,)*_]*(?:(?:which|it|also|then) )?(?:says?|said|holds?|held|states?|stated|writes?|wrote|explain(?:s|ed)|observe[sd]|reasoned|warn(?:s|ed))(?: that)?[\s,:*_]*$/;

/** Between a citation and the parentheses that explain it. */
const PINPOINT_AND_YEAR = /^(?:,? ?(?:at |& ?)?(?:[*\d][\d–-]*|nn?\. ?\d[\d–-]*))*(?: ?\([^()]{0,60}\d{4}\))? ?$/;
/** What stands between a quotation and the law that the case quotes. */
const IS_QUOTED_BY = /^[^;“"]*\((?:in turn |again )?quoting (?:the )?$/;
/** "Iqbal, 556 U.S. at 678." */
const SHORT_CASE_BEHIND = /^[\s.,”"*_]*(?:See )?[\p{Lu}][^;“"]{2,50}, (?:supra|\d+ [A-Z][\w. ]{0,12}),? at \d/u;
const ID = /\b(?:Id|Ibid)\b[.*_]*,?(?: ?at \*?[\d–-]+)?/gi;
const OTHER_SOURCE =
  /\b(?:supra|ante|post|vs?)\b|\bat \*?\d|¶|\b(?:Exh?|Exhibit|Dkt|Doc|ECF|Tr|Dep|Decl|Aff|Compl|App|CR|RR)\b\.? ?(?:[A-Z\d]|at\b|No\.)/;

/** The last parenthesis that is still open. */
function openParenthesis(before: string): number | undefined {
  let depth = 0;
  for (let at = before.length - 1; at >= 0; at--) {
    if (before[at] === ")") depth++;
    else if (before[at] === "(" && depth-- === 0) return at;
  }
  return undefined;
}

/** Contracts have initials as well: "Section 5 of the MSA". */
const ACT_INITIALS =
  /^(?:ADA|ADEA|CERCLA|COPPA|DTSA|ERISA|FAA|FCRA|FDCPA|FLSA|FMLA|FOIA|FTCA|IDEA|INA|LMRA|NLRA|PSLRA|RFRA|RICO|RLUIPA|TCPA|TILA)\b/;
const LONGEST_TITLE = 4;
const NEAR_CHARS = 400;
const BEHIND_CHARS = 80;
/** "Fla. Stat. § 768.28(5)" names 768.28, but neither 768.2 nor 68.28. */
export function citeNamesSection(cite: string, section: string): boolean {
  const raw = plainDashes(cite);
  const wanted = plainDashes(section);
  for (let at = raw.indexOf(wanted); at >= 0; at = raw.indexOf(wanted, at + 1)) {
    const isWhole = !/[\w.-]$/.test(raw.slice(0, at)) && !/^(?:[\w-]|\.\w)/.test(raw.slice(at + wanted.length));
    if (isWhole) return true;
  }
  return false;
}

/** One draft writes "§ 2000e-5" in several ways. */
function plainDashes(text: string): string {
  return text.replace(/[‐‑–]/g, "-");
}

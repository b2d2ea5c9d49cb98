/** Tells by how a sentence is built whose words a quotation gives: those of a section or rule, or somebody else's. */
import { caseNameBefore } from "../case-name-before";
import type { ParsedCitation, Span } from "../citation";
import { lastUpTo } from "../plain-text";
import { endsSentence } from "../sentence-ends";
import { isDateSensitive } from "./cache-rules";
import { type Quotation, scanQuotations } from "./quotations";

export type QuoteClaims = {
  /** Words that the draft gives as those of the citation. */
  spans: string[];
  /** Words beside the citation, of which the sentence does not say whose they are. */
  unclear: string[];
  /** A quotation aimed at the citation could not be cut out for comparison. */
  unlocated: boolean;
};

const MIN_QUOTED_CHARS = 15;
const MAX_QUOTED_CHARS = 600;
/** Without marks nothing can be paired wrongly. */
const MAX_BLOCK_CHARS = 4000;
/** Fewer may be a term that the writer sets apart. */
const MIN_UNCLEAR_WORDS = 5;

/** What each of these citations claims to quote. Cases are needed too: their words are no statute's. */
export function readQuoteClaims(text: string, citations: readonly ParsedCitation[]): QuoteClaims[] {
  const claims = citations.map((): QuoteClaims => ({ spans: [], unclear: [], unlocated: false }));
  if (!citations.some(isDateSensitive)) return claims;
  const { paired, unpairedOpens } = scanQuotations(text);
  const blocks = new Set(findBlockQuotations(text, paired));
  const ownerOf = createAttribution(text, citations, paired);

  for (const quotation of [...paired, ...blocks]) {
    const { start, length, inner } = quotation;
    if (inner.length < MIN_QUOTED_CHARS) continue;
    const end = start + length;
    if (isFromRecord(text, start, end) || isName(inner)) continue;
    const found = ownerOf(start, end);
    const claim = found && claims[found.owner];
    if (!claim) continue;
    if (inner.length > (blocks.has(quotation) ? MAX_BLOCK_CHARS : MAX_QUOTED_CHARS)) claim.unlocated = true;
    else if (found.isClear) add(claim.spans, inner);
    else if (inner.trim().split(/\s+/).length >= MIN_UNCLEAR_WORDS) add(claim.unclear, inner);
  }
  for (const start of unpairedOpens) {
    if (RECORD_CITE_LEAD.test(text.slice(Math.max(0, start - RECORD_LEAD_CHARS), start))) continue;
    const found = ownerOf(start, start + 1);
    const claim = found?.isClear && claims[found.owner];
    if (claim) claim.unlocated = true;
  }
  return claims;
}

function add(list: string[], item: string): void {
  if (!list.includes(item)) list.push(item);
}

/** "The statute provides:" and then a paragraph set off by ">", without quotation marks. */
function findBlockQuotations(text: string, paired: readonly Quotation[]): Quotation[] {
  const starts = paired.map(({ start }) => start);
  return Array.from(text.matchAll(/(?<=:[*_ \t]*\r?\n(?:[ \t]*\r?\n)?)(?:[ \t]*>[^\n]*(?:\n|$))+/g), (block) => {
    const [written] = block;
    const inner = written.replace(/^[ \t]*>[ \t]?/gm, "").trim();
    return { start: block.index, length: written.trimEnd().length, inner };
  }).filter(({ start, length }) => lastUpTo(starts, start - 1) === lastUpTo(starts, start + length));
}

type Owner = { owner: number /** Otherwise the words may also be somebody else's. */; isClear: boolean };
type Place = Span & { owner: number; isLaw: boolean };

function createAttribution(text: string, citations: readonly ParsedCitation[], paired: readonly Quotation[]) {
  const places = findPlaces(text, citations, paired);
  const starts = places.map(({ start }) => start);
  const laws = places.filter(({ isLaw }) => isLaw);
  const lawStarts = laws.map(({ start }) => start);
  const byNumber = new Map<string, Place[]>();
  const quotationStarts = paired.map(({ start }) => start);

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
  const lastLawBefore = (at: number, window: number): Place | undefined => {
    const before = laws[lastUpTo(lawStarts, at)];
    return before && at - before.end <= window ? before : undefined;
  };

  /** What directly follows the quotation. */
  const readBehind = (end: number): (Owner & { isLaw: boolean; hasSignal: boolean }) | "elsewhere" | undefined => {
    const behind = text.slice(end, end + BEHIND_CHARS);
    const lead = BEHIND.exec(behind);
    const [between = "", signal] = lead ?? [];
    const at = end + between.length;
    const hasSignal = signal !== undefined;
    const next = places[lastUpTo(starts, at)];
    if (next && next.start <= at && next.end > at) {
      if (!next.isLaw) return "elsewhere";
      const isCitation = /^(?:under|in|by|per|as|pursuant|according)\b/i.test(signal ?? "");
      if (!isCitation && !CITATION_ENDS.test(text.slice(next.end, next.end + 40))) return undefined;
      return { owner: next.owner, isLaw: true, isClear: !hasSignal, hasSignal };
    }
    const rest = text.slice(at, at + BEHIND_CHARS);
    if (RECORD_BEHIND.test(rest)) return "elsewhere";
    if (/^[*_]*(?:Id|Ibid)\b/i.test(rest)) {
      const before = places[lastUpTo(starts, end)];
      return before?.isLaw ? { owner: before.owner, isLaw: true, isClear: false, hasSignal: true } : "elsewhere";
    }
    const bare = BARE_REFERENCE.exec(rest);
    if (bare?.index !== 0 || !CITATION_ENDS.test(rest.slice(bare[0].length))) return undefined;
    const owner = ofNumber(bare[2] ?? "", at, /^r/i.test(bare[1] ?? ""));
    return owner === undefined ? "elsewhere" : { owner, isLaw: true, isClear: !hasSignal, hasSignal };
  };

  /** What the sentence says before the quotation. */
  const readLead = (start: number): (Owner | "elsewhere") | undefined => {
    const before = paired[lastUpTo(quotationStarts, start - 1)];
    const from = Math.max(startOfSentence(text, start), before ? before.start + before.length : 0);
    const lead = text.slice(from, start);
    if (/\b(?:Id|Ibid)\.[^"“.]{0,40}$/i.test(lead)) {
      const last = places[lastUpTo(starts, start)];
      return last?.isLaw ? { owner: last.owner, isClear: false } : "elsewhere";
    }
    const reference = lastReference(lead, from);
    if (!reference) return readGeneric(lead, from);
    if (reference.owner === undefined) return "elsewhere";
    const { owner } = reference;
    const ahead = lead.slice(0, reference.start - from).trimEnd();
    const between = lead.slice(reference.end - from);
    if (SAYS_DIRECTLY.test(between) || (WORDS_OF.test(ahead) && IS_EMPTY.test(between))) {
      const isOneOfTwo = /\b(?:and|or|&)$/.test(ahead) && PLURAL.test(between);
      return { owner, isClear: !isOneOfTwo };
    }
    const isSubject = IS_SUBJECT.test(ahead);
    if (IS_EMPTY.test(between) && isSubject) return { owner, isClear: true };
    if (SPEECH.test(between)) return "elsewhere";
    if (/:[\s*_]*$/.test(between) && isSubject) return { owner, isClear: true };
    return isSubject || /\b(?:under|pursuant to|per|by|in|as)$/i.test(ahead) || /^,? which\b/.test(between)
      ? { owner, isClear: false }
      : "elsewhere";
  };

  /** The last section or rule that the words name, by its whole citation or by its number. */
  const lastReference = (lead: string, from: number): (Span & { owner: number | undefined }) | undefined => {
    const place = laws[lastUpTo(lawStarts, from + lead.length)];
    const cited = place && place.start >= from ? place : undefined;
    const bare = Array.from(lead.matchAll(new RegExp(BARE_REFERENCE, "g"))).at(-1);
    if (!bare || (cited && from + bare.index < cited.end)) return cited;
    const [written, word = "", number = ""] = bare;
    const start = from + bare.index;
    // "Section 5 of the lease"
    const isOfPaper = /^ of (?:the|this|that|its|his|her|their) (?!act\b|code\b|statute\b)[a-z]/i.test(
      lead.slice(bare.index + written.length),
    );
    const owner = isOfPaper ? undefined : ofNumber(number, start, /^r/i.test(word));
    return { start, end: start + written.length, owner };
  };

  /** "The statute provides:" means the law that was cited last. */
  const readGeneric = (lead: string, from: number): Owner | "elsewhere" | undefined => {
    const named = GENERIC.exec(lead);
    if (named) {
      const owner = (lastLawBefore(from, NEAR_CHARS) ?? lawAfter(from + lead.length))?.owner;
      return owner === undefined ? undefined : { owner, isClear: !named[1] };
    }
    return SPEECH.test(lead) ? "elsewhere" : undefined;
  };
  const lawAfter = (at: number): Place | undefined => {
    const next = laws[lastUpTo(lawStarts, at) + 1];
    return next && next.start - at <= MAX_QUOTED_CHARS + BEHIND_CHARS ? next : undefined;
  };

  /** "No court may “…” without notice. 28 U.S.C. § 1331." */
  const citedForSentence = (end: number): Owner | undefined => {
    const words = Array.from(text.slice(end, end + SENTENCE_CHARS).matchAll(/\S+/g));
    const last = words.findIndex(({ 0: word }) => endsSentence(word));
    const at = words[last + 1]?.index;
    const next = last < 0 || at === undefined ? undefined : places[lastUpTo(starts, end + at)];
    const isCited =
      next?.isLaw && next.end > end + (at ?? 0) && CITATION_ENDS.test(text.slice(next.end, next.end + 40));
    return isCited ? { owner: next.owner, isClear: false } : undefined;
  };

  return (start: number, end: number): Owner | undefined => {
    const opened = places[lastUpTo(starts, start)];
    if (opened && OPENS_PARENTHESIS.test(text.slice(opened.end, start)) && opened.end <= start) {
      return opened.isLaw ? { owner: opened.owner, isClear: true } : undefined;
    }
    const behind = readBehind(end);
    const lead = readLead(start);
    const isSpoken = lead === "elsewhere";
    if (behind && behind !== "elsewhere" && !behind.hasSignal) {
      return { owner: behind.owner, isClear: behind.isClear && !isSpoken };
    }
    if (lead && lead !== "elsewhere" && lead.isClear) return lead;
    if (behind === "elsewhere") return undefined;
    if (isSpoken) return undefined;
    return behind ? { owner: behind.owner, isClear: false } : (lead ?? citedForSentence(end));
  };
}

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

const OPENS_PARENTHESIS = /^\s?\($/;
const NEAR_CHARS = 400;
const BEHIND_CHARS = 80;
/** Closing marks, an opening parenthesis, and a signal or a word such as "under". */
const BEHIND =
  /^[\s.,;:)\]’”"'*_(—–⁰¹²³⁴-⁹-]*(?:((?:but )?(?:see|accord|cf\.|compare|citing|quoting|under|in|by|per|as|pursuant to|according to)\b(?: also| generally)?,?(?: e\.g\.,?)?)[\s*_]+)?/i;
/** A citation, and not the subject of the next sentence: "29 U.S.C. § 623 forbids that". */
const CITATION_ENDS = /^[*_]*\s*(?:$|[.;,:)\]”"\n—–(&]|and\b|\[)/;
const RECORD_BEHIND =
  /^(?:\[|(?:R|Tr|Dep|Ex|Exh|Exhibit|Compl|Answer|Doc|Dkt|ECF|App|Aff|Decl|Hr'g|Deposition|Trial)\b\.? ?(?:Tr\.|Dep\.|No\.|at|¶+|[A-Z]\b|\d))/;
/** "Section 1331", "§ 1331(a)", "Rule 56(a)". */
const BARE_REFERENCE = /(§§? ?|\b[Ss]ections? |\b[Rr]ules? )(\d[\w:/-]*(?:\.\d[\w-]*)*)(?:\([\w.]{1,6}\))*/;

const SAYS =
  "(?:provid|stat|sa(?:y|id)|read|defin|declar|requir|prohibit|mean|quot|mandat|direct|permit|allow|authoriz|establish|forbid|bar|grant|giv|confer|specif|explain|guarantee|instruct|command|limit|extend|appl|cover|protect|recogniz|vest|set|begin|make)\\w*";
/** "provides:", ", which expressly states that", "in relevant part reads". */
const SAYS_DIRECTLY = new RegExp(
  `^[\\s,)*_]*(?:(?:which|that|it|and|also|then|now|itself|\\w+ly|does|as|to|in (?:relevant|pertinent) part|(?:the )?(?:(?:full )?text|language|wording|words?|phrase|term)(?: of which)?)[\\s,]+)*${SAYS}\\b`,
  "i",
);
const PLURAL = /^[\s,]*(?:both |each )?[a-z]+(?<!s)\b/;
const WORDS_OF =
  /\b(?:text|language|wording|words?|phrase|terms?|quot(?:es?|ed|ing))(?: (?:of|in|from|under))?(?: the)?$/i;
const IS_EMPTY = /^[\s,():;|*_—–-]*$/;
/** The reference begins its clause. */
const IS_SUBJECT =
  /(?:^|[;:,—–(|]|\b(?:and|but|while|because|since|that|when|where|whereas|although|see|cf\.|accord|of|thus|here|first|second|third))[\s*_>•-]*(?:the )?$/i;
/** Somebody else speaks. */
const SPEECH =
  /\b(?:said|sa(?:y|ys|ying)|stat(?:ed|ing)|held|hold(?:s|ing)|testif\w+|wrote|writes|explain\w*|argu\w+|told|ask(?:ed|s)|alleg\w+|admit\w*|observ\w+|not(?:ed|es|ing)|reason\w+|conclud\w+|found|call(?:ed|s|ing)|claim(?:ed|s|ing)|contend\w*|assert\w*|promis\w+|announc\w+|email\w*|texted|recall\w*)\b[^"“]*$/i;
/** The group marks what may as well be a contract: "It provides:". */
const GENERIC =
  /(?:\b(?:statutes?|(?:sub)?sections?|rules?|regulations?|provisions?|codes?|laws?|title)\b[^"“]{0,60}?|\b(It) (?:also |further )?)\b(?:provid|stat|sa[yi]|read|defin|declar|requir|prohibit|mean|quot|mandat|direct)\w*\b[^"“]{0,60}$/i;

const SENTENCE_CHARS = 300;

function startOfSentence(text: string, place: number): number {
  const from = Math.max(0, place - SENTENCE_CHARS);
  const before = text.slice(from, place);
  let start = before.lastIndexOf("\n") + 1;
  // A draft wraps its lines, and sets a block behind a blank one.
  while (start > 0) {
    const line = before.slice(start);
    const previous = before.slice(before.lastIndexOf("\n", start - 2) + 1, start - 1);
    if (line.trim() !== "" && !/^[ \t]*[a-z§(\d]/.test(line) && !/-\s*$/.test(previous)) break;
    start = start < 2 ? 0 : before.lastIndexOf("\n", start - 2) + 1;
  }
  const words = Array.from(before.slice(start).matchAll(/\S+/g));
  const last = words.findLastIndex(({ 0: word }, at) => at < words.length - 1 && endsSentence(word));
  const next = words[last + 1];
  return from + start + (last < 0 ? 0 : (next?.index ?? 0));
}

/** "Anti-SLAPP statute" and "the offer of judgment statute", but not "as provided by a federal statute". */
const NICKNAME =
  /^(?:the )?(?:(?!(?:an?|any|by|in|no|other|such|that|the|this|under)\b)[\w'’-]+ ){1,4}(?:statute|provision|rule)$/i;

/** "29 U.S.C. § 201 (“Fair Labor Standards Act”)" gives the law a name, and quotes nothing. */
function isName(quoted: string): boolean {
  if (NICKNAME.test(quoted)) return true;
  return quoted.split(/\s+/).every((word) => /^(?:\W*[A-Z\d]|(?:of|the|and|for|in|to|on|with|a|an)$)/.test(word));
}

const RECORD_LEAD_CHARS = 200;
const RECORD_TAIL_CHARS = 80;
const RECORD_CITE_TAIL = /^[\s)]*[.,;]?\s*\[(?:[^\]\n]*?(?:\bpp?\.?\s*\d|\bpages?\s+\d|@\s*\d{1,2}:\d\d))/i;
const RECORD_CITE_LEAD = /\[[^\]\n]*(?:\bpp?\.?\s*\d+|@\s*\d{1,2}:\d\d(?::\d\d)?)[^\]\n]*:\s*$/i;

/** A quotation of a transcript or an exhibit, such as one followed by "[Tr. p. 12]". */
function isFromRecord(text: string, start: number, end: number): boolean {
  return (
    RECORD_CITE_TAIL.test(text.slice(end, end + RECORD_TAIL_CHARS)) ||
    RECORD_CITE_LEAD.test(text.slice(Math.max(0, start - RECORD_LEAD_CHARS), start))
  );
}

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

import type { ParsedCitation, Span } from "../citation";
import { lastUpTo } from "../plain-text";

export type Quotation = {
  /** The place of the opening mark. */
  start: number;
  /** Both marks included. */
  length: number;
  inner: string;
};
export type QuotationScan = { paired: Quotation[]; unpairedOpens: number[] };

/** The quotations whose words a citation answers for. */
export type QuoteClaims = {
  spans: string[];
  /** A quotation aimed at the citation could not be cut out for comparison. */
  unlocated: boolean;
};

const OPENING_PUNCT = new Set("([{—–-:/'‘“");
const CLOSING_PUNCT = new Set(".,;:!?)]}—–-'’”…");

/** The quotations of a text. A curly mark closes only a curly one, a straight mark only a straight one. */
export function scanQuotations(text: string): QuotationScan {
  const paired: Quotation[] = [];
  const unpairedOpens: number[] = [];
  let open: { at: number; isCurly: boolean } | undefined;
  const close = (at: number) => {
    if (!open) return;
    paired.push({ start: open.at, length: at + 1 - open.at, inner: text.slice(open.at + 1, at) });
    open = undefined;
  };
  for (const { index: at, 0: mark } of text.matchAll(/["“”]/g)) {
    if (mark === "“") open ??= { at, isCurly: true };
    else if (mark === "”") {
      if (open?.isCurly) close(at);
    } else if (!open?.isCurly) {
      const before = text[at - 1] ?? " ";
      const after = text[at + 1] ?? " ";
      const opens = (isBlank(before) || OPENING_PUNCT.has(before)) && !isBlank(after);
      const closes = !isBlank(before) && (isBlank(after) || CLOSING_PUNCT.has(after));
      if (open && closes) close(at);
      else if (open && opens) {
        unpairedOpens.push(open.at);
        open = { at, isCurly: false };
      } else if (!open && (opens || !(closes || /\d/.test(before)))) open = { at, isCurly: false };
    }
  }
  if (open) unpairedOpens.push(open.at);
  return { paired, unpairedOpens };
}

function isBlank(character: string): boolean {
  return /\s/.test(character);
}

const MIN_QUOTED_CHARS = 15;
const MAX_QUOTED_CHARS = 600;
const LEAD_WINDOW = 400;
const TRAIL_WINDOW = 160;
/** "…” See § 2000bb-2(4)" says whose words they were. */
const SECTION_BEHIND_CHARS = 25;

/** "Fed. R. Civ. P. 8(a)(2) (“…”)" quotes the rule, whatever is cited next. */
const UP_TO_PARENTHETICAL = /^(?:\(\w{1,6}\))*(?:\s\([^()]*\d{4}[^()]*\))?\s?\((?=["“])/;
const LONGEST_PINPOINT_AND_YEAR = 60;

/** The citations whose parentheses a quotation opens, by the quotation's place. */
function findParentheticals(text: string, citations: readonly ParsedCitation[]): Map<number, number> {
  const owners = new Map<number, number>();
  citations.forEach(({ occurrences }, owner) => {
    for (const { end } of occurrences) {
      const between = UP_TO_PARENTHETICAL.exec(text.slice(end, end + LONGEST_PINPOINT_AND_YEAR))?.[0];
      if (between) owners.set(end + between.length, owner);
    }
  });
  return owners;
}

/** What each of these citations claims to quote: a quotation belongs to the citation that stands nearest. */
export function readQuoteClaims(text: string, citations: readonly ParsedCitation[]): QuoteClaims[] {
  const claims = citations.map((): QuoteClaims => ({ spans: [], unlocated: false }));
  if (citations.length === 0) return claims;
  const { paired, unpairedOpens } = scanQuotations(text);
  const nearestTo = createNearest(citations, paired);
  const parentheticals = findParentheticals(text, citations);

  for (const { start, length, inner } of paired) {
    if (inner.length < MIN_QUOTED_CHARS || inner.length > MAX_QUOTED_CHARS) continue;
    const end = start + length;
    if (isFromRecord(text, start, end) || isName(inner)) continue;
    const quoting = parentheticals.get(start);
    const sectionsBehind = sectionTokensIn(text.slice(end, end + SECTION_BEHIND_CHARS));
    const isAimedAt = (raw: string) =>
      purportsToQuote(text, start, raw) &&
      (sectionsBehind.length === 0 || sectionsBehind.some((section) => citeNamesSection(raw, section)));
    const owners =
      quoting === undefined
        ? [...nearestTo(start, end)].filter((owner) => isAimedAt(citations[owner]?.raw ?? ""))
        : [quoting];
    for (const owner of owners) {
      const spans = claims[owner]?.spans;
      if (!spans?.includes(inner)) spans?.push(inner);
    }
  }

  const uncut = [
    ...unpairedOpens.map((start) => ({ start, end: start + 1 })),
    ...paired
      .filter(({ inner }) => inner.length > MAX_QUOTED_CHARS)
      .map(({ start, length }) => ({ start, end: start + length })),
  ];
  for (const { start, end } of uncut) {
    if (RECORD_CITE_LEAD.test(text.slice(Math.max(0, start - RECORD_LEAD_CHARS), start))) continue;
    for (const owner of nearestTo(start, end)) {
      const claim = claims[owner];
      if (claim && purportsToQuote(text, start, citations[owner]?.raw ?? "")) claim.unlocated = true;
    }
  }
  return claims;
}

/** Finds the citations nearest to a quotation; several when they are equally near. */
function createNearest(citations: readonly ParsedCitation[], quotations: readonly Quotation[]) {
  const opens = quotations.map(({ start }) => start);
  const isQuoted = ({ start, end }: Span) => {
    const around = quotations[lastUpTo(opens, start - 1)];
    return around !== undefined && end < around.start + around.length;
  };
  const anchors = citations
    .flatMap(({ occurrences }, owner) =>
      occurrences
        .filter((span) => !isQuoted(span))
        .map(({ start, end }) => ({ at: start + Math.floor((end - start) / 2), owner })),
    )
    .sort((a, b) => a.at - b.at);
  const places = anchors.map(({ at }) => at);

  return (start: number, end: number): Set<number> => {
    const owners = new Set<number>();
    let nearest = Number.POSITIVE_INFINITY;
    for (let i = lastUpTo(places, start - LEAD_WINDOW - 1) + 1; i < anchors.length; i++) {
      const { at, owner } = anchors[i] as (typeof anchors)[number];
      if (at > end + TRAIL_WINDOW) break;
      const distance = at < start ? start - at : Math.max(0, at - end);
      if (distance > nearest) continue;
      if (distance < nearest) owners.clear();
      nearest = distance;
      owners.add(owner);
    }
    return owners;
  };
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

const LEAD_IN_CHARS = 80;
/** Also before the year of an edition: "§ 768.72, Fla. Stat. (2023) (“…”)". */
const ENDS_IN_SECTION =
  /(?:§{1,2} *[\d.]+[\w().-]*|\b(?:Stat\.|C\.F\.R\.|U\.S\.C\.))(?:[\s,()]|\((?:[A-Z][a-z]+ )?\d{4}[^()]*\))*$/i;
const LEAD_IN_WORD =
  /\b(?:provides?|states?|says?|reads?|defines?|declares?|requires?|prohibits?|means?|quot(?:es?|ed|ing|ation)|language|text|term|phrase|words?|wording)\b[^"“]{0,60}$/i;
const LEAD_IN_MARK = /[:—–-]\s*$/;
const ENACTED_TEXT =
  /§|\bstat\b|\bu\.? *s\.? *c\b|\bc\.? *f\.? *r\b|\b(?:statutes?|(?:sub)?sections?|codes?|laws?|provisions?|regulations?|title)\b/i;

/** Whether the words before a quotation say that it comes from the law cited as `raw`. */
export function purportsToQuote(text: string, start: number, raw: string): boolean {
  const leadIn = attributionLine(text.slice(Math.max(0, start - LEAD_IN_CHARS), start));
  const sections = sectionTokensIn(leadIn);
  if (sections.length > 0 && !sections.some((section) => citeNamesSection(raw, section))) return false;
  if (ENDS_IN_SECTION.test(leadIn)) return true;
  return (LEAD_IN_WORD.test(leadIn) || LEAD_IN_MARK.test(leadIn)) && ENACTED_TEXT.test(leadIn);
}

/** The line that leads into a quotation, put together again where the draft wrapped it. */
export function attributionLine(before: string): string {
  const lines = before.split("\n");
  let line = lines.pop() ?? "";
  for (let previous = lines.pop(); previous !== undefined; previous = lines.pop()) {
    if (line.trim() === "") line = previous;
    else if (/^ *[a-z]/.test(line)) line = `${previous} ${line.trim()}`;
    else if (/-\s*$/.test(previous)) line = previous.trimEnd() + line.trim();
    else break;
  }
  return line;
}

export function sectionTokensIn(line: string): string[] {
  return Array.from(plainDashes(line).matchAll(/(?:§{1,2}|\bsections?\b)\s*(\d[\w.:/-]*)/gi), ([, token = ""]) =>
    token.replace(/[.,;:/-]+$/, ""),
  ).filter(Boolean);
}

/** "Fla. Stat. § 768.28(5)" names 768.28, but neither 768.2 nor 68.28. */
export function citeNamesSection(cite: string, section: string): boolean {
  const raw = plainDashes(cite);
  for (let at = raw.indexOf(section); at >= 0; at = raw.indexOf(section, at + 1)) {
    const isWhole = !/[\w.-]$/.test(raw.slice(0, at)) && !/^(?:[\w-]|\.\w)/.test(raw.slice(at + section.length));
    if (isWhole) return true;
  }
  return false;
}

/** One draft writes "§ 2000e-5" in several ways. */
function plainDashes(text: string): string {
  return text.replace(/[‐‑–]/g, "-");
}

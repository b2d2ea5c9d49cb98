/** Finds what a writer left in a paper to be filled in, such as “TODO”, “TBD”, “[cite]” or “XXX”. */
import type { ReviewHit } from "../../../../bridge/records";
import { AUTHORITY_NEEDED } from "../../../../shared/chats/draft-phrases";
import { shortenAtWord } from "../../../../shared/text/cut-text";

const MAX_HITS = 25;
const SNIPPET_PAD = 60;
const SNIPPET_CAP = 200;

/** The longest text of a hit that names its place in the paper. */
export const MATCH_CAP = 120;

/** These may stay in a draft: their authorities are looked for after the turn. */
export const AUTHORITY_PLACEHOLDERS: ReadonlySet<string> = new Set(["authority_needed", "cite_placeholder"]);

/** What only the paper's user can fill in, such as "[BAR NUMBER]". */
export const BLANK = "blank";
const BLANKS = /\[([A-Z][A-Z'’/ -]{2,50})\]/g;
const DETAILS =
  "NAME|NUMBER|DATE|TIME|PLACE|ADDRESS|TITLE|AMOUNT|SUM|TYPE|DETAIL|LINK|PHONE|FAX|E-?MAIL|DAY|MONTH|YEAR";
const OTHERS =
  "STATE|COUNTY|CITY|ZIP|ZIP CODE|FIRM|JUDGE|DIVISION|COURTROOM|PARTY|AGE|RELATIONSHIP|OCCUPATION|PRICE|RENT|FEE|RATE";
/** Other words in brackets belong to the paper: "[PROPOSED]", "[SIGNATURE PAGE FOLLOWS]", "[STATE OF OHIO]". */
const WHAT_IS_MISSING = new RegExp(`\\b(?:(?:${DETAILS})S?(?: OF .+)?|(?:${OTHERS})S?|TO BE [A-Z]+)$`);

export const blanksIn = (text: string): { blank: string; words: string; index: number }[] =>
  Array.from(text.matchAll(BLANKS), ({ 0: blank, 1: words = "", index }) => ({ blank, words, index })).filter(
    ({ words }) => WHAT_IS_MISSING.test(words),
  );

/** A match may run to a closing mark that is looked for only once: many openings without one stay cheap. */
type Placeholder = { id: string; pattern: RegExp; closing?: { mark: string; isOptional?: true } };

const PATTERNS: readonly Placeholder[] = [
  {
    id: "authority_needed",
    pattern: new RegExp(`\\[${AUTHORITY_NEEDED}\\b`, "gi"),
    closing: { mark: "]", isOptional: true },
  },
  { id: "cite_placeholder", pattern: /\[(?:cite|citation)\b/gi, closing: { mark: "]" } },
  { id: "bullet_placeholder", pattern: /\[(?:[●•]|_{3,})\]/g },
  { id: "todo", pattern: /\bTODO\b/g },
  { id: "tbd", pattern: /\bTBD\b/g },
  // "24-cv-XXXX" is how a case number is written before the clerk gives one, and "Article XXX" is the thirtieth.
  { id: "xxx", pattern: /(?<!-|\b(?:Article|Art\.|Part|Title|Chapter|Book|Volume) )\bX{3,}\b(?!-)/g },
  { id: "template_field", pattern: /\{\{[^{}\n]+\}\}/g },
  { id: "template_literal", pattern: /\$\{[^{}\n]+\}/g },
];

export function scanPlaceholders(units: readonly string[], unitKind: ReviewHit["unitKind"]): ReviewHit[] {
  const hits: ReviewHit[] = [];
  const blanks = new Set<string>();
  for (const [place, unit] of units.entries()) {
    const found = PATTERNS.flatMap((placeholder) =>
      Array.from(matchesOf(placeholder, unit), (match) => ({ pattern: placeholder.id, ...match })),
    );
    for (const { blank, index } of blanksIn(unit)) {
      // A form has the same name to be filled in on every page.
      if (!blanks.has(blank)) found.push({ pattern: BLANK, start: index, end: index + blank.length });
      blanks.add(blank);
    }
    for (const { pattern, start, end } of found) {
      hits.push({
        pattern,
        match: shortenAtWord(unit.slice(start, end), MATCH_CAP),
        unit: place + 1,
        unitKind,
        snippet: snippetAround(unit, start, end - start),
      });
      if (hits.length === MAX_HITS) return hits;
    }
  }
  return hits;
}

function* matchesOf({ pattern, closing }: Placeholder, text: string) {
  let after = 0;
  for (const { index: start, 0: found } of text.matchAll(pattern)) {
    if (start < after) continue;
    after = start + found.length;
    if (closing) {
      const close = text.indexOf(closing.mark, after);
      if (close < 0 && !closing.isOptional) return;
      after = close < 0 ? text.length : close + 1;
    }
    yield { start, end: after };
  }
}

/** A match with some whole words on either side. */
function snippetAround(text: string, start: number, length: number): string {
  const end = start + length;
  const before =
    start > SNIPPET_PAD ? `…${text.slice(start - SNIPPET_PAD, start).replace(/^\S*\s/, "")}` : text.slice(0, start);
  const after = shortenAtWord(text.slice(end), SNIPPET_PAD);
  return shortenAtWord(`${before}${text.slice(start, end)}${after}`.replace(/\s+/g, " ").trim(), SNIPPET_CAP);
}

/** Finds out which brief a paper is, and where its parts stand, from its titles and headings. */
import type { BriefContents, BriefPart } from "./brief-contents";

/** Words that headings and element names may leave out. */
export const STOP: ReadonlySet<string> = new Set([
  "of",
  "the",
  "and",
  "a",
  "an",
  "on",
  "for",
  "to",
  "in",
  "its",
  "with",
  "or",
]);

/** Words that headings use for one another. */
const SAME_WORD = new Map([
  ["authorities", "citations"],
  ["authority", "citations"],
  ["citation", "citations"],
  ["cases", "citations"],
  ["jurisdictional", "jurisdiction"],
  ["fact", "facts"],
  ["issue", "issues"],
  ["arguments", "argument"],
  ["certification", "certificate"],
  ["conclusions", "conclusion"],
]);

/** A paper says within these lines what it is. */
const HEAD_LINES = 40;

/** A brief named after one of these words is what the paper speaks of, not what it is. */
const OTHER_PAPER =
  /\b(?:motion|notice|order|certificate|declaration|affidavit|stipulation|response|memorandum|petition|certify|served|filed|hereby)\b/i;
const OTHER_TITLE_LINE =
  /^(?:\[[^\]]{1,20}\]\s*)?(?:[a-z.,'’\s-]{1,60}(?:['’]s|s['’])\s+)?(?:motion|notice|order|certificate|declaration|affidavit|stipulation|memorandum)\b/i;

export function briefOfPaper(text: string, briefs: readonly BriefContents[]): BriefContents | undefined {
  for (const line of text.split("\n", HEAD_LINES).map((head) => head.trim())) {
    if (isTitleLike(line)) {
      const named = briefs.flatMap((brief) => {
        const match = briefTitlePattern(brief.brief).exec(line);
        return match && !OTHER_PAPER.test(line.slice(0, match.index))
          ? [{ brief, at: match.index, length: match[0].length }]
          : [];
      });
      named.sort((a, b) => a.at - b.at || b.length - a.length);
      if (named[0]) return named[0].brief;
    }
    if (line.length <= 90 && OTHER_TITLE_LINE.test(line)) return undefined;
  }
  return undefined;
}

function isTitleLike(line: string): boolean {
  return line !== "" && line.length <= 140 && !/[.;:,]$/.test(line) && line.split(/\s+/).length <= 16;
}

/** Finds "Initial Brief", "Jurisdictional Brief", "Appellant's Opening Brief" and "Brief of Petitioner on Jurisdiction". */
function briefTitlePattern(brief: string): RegExp {
  const name = `${brief.toLowerCase().replace(/[^a-z]+/g, "[- ]?")}(?:al)?`;
  return new RegExp(
    `\\b(?:${name}(?:s?['’]s?)?(?:\\s+(?:opening|principal|initial|corrected|amended|replacement))?\\s+brief|brief\\s+(?:\\S+\\s+){0,3}?(?:on|of)\\s+(?:the\\s+)?${name})\\b`,
    "i",
  );
}

/** The words of a heading that tell it from others. */
export function stemsOf(text: string): string[] {
  return text
    .toLowerCase()
    .split(/[^a-z]+/)
    .filter((word) => word && !STOP.has(word))
    .map((word) => SAME_WORD.get(word) ?? word);
}

const NUMBERED_THINGS = new Set("rule r. section sec. no. point issue part title chapter ch.".split(" "));
const PAGE_NUMBER = /^(?:\d{1,3}|(?=.)c{0,3}(?:xc|xl|l?x{0,3})(?:ix|iv|v?i{0,3}))$/i;

/** A trimmed line that gives a page after a heading: the heading itself stands elsewhere. */
export function isTocEntry(line: string): boolean {
  if (/(?:\.\.\.|…|\t) *(?:\d+|[ivxlc]+)$/i.test(line)) return true;
  const [before = "", last = ""] = line.split(/\s+/).slice(-2);
  return last !== "" && PAGE_NUMBER.test(last) && !NUMBERED_THINGS.has(before.toLowerCase()) && !/^§+$/.test(before);
}

type HeadingLine = { index: number; text: string; stems: string[] };

const NUMBERING =
  /^(?:(?:issue|point|part|section)\s+(?:[ivx]{1,5}|\d{1,2})\b[.):]?|(?:[ivx]{1,5}|\d{1,2}|[a-h])[.)]\s)/i;
const SENTENCE_BREAK = /[.;:]\s+\S.{20}/;
const MAX_HEADING_CHARS = 110;

export function headingLines(text: string): HeadingLine[] {
  return text.split("\n").flatMap((whole, index) => {
    const line = whole.trim();
    if (line === "" || line.length > MAX_HEADING_CHARS || isTocEntry(line) || SENTENCE_BREAK.test(line)) return [];
    return [{ index, text: line, stems: stemsOf(line.replace(NUMBERING, "")) }];
  });
}

/** "That argument fails." is no heading, whatever words it holds; "Statement of the case." is one, and has no others. */
function isSentence(line: string): boolean {
  return /[.?!]$/.test(line) && line.split(/[^A-Za-z]+/).some((word) => /^[a-z]/.test(word) && !STOP.has(word));
}

/** The lines where each part's heading stands, by the part's key. */
export function locateParts(parts: readonly BriefPart[], lines: readonly HeadingLine[]): Map<string, number[]> {
  const places = new Map<string, number[]>();
  const wanted = parts.map((part) => ({ part, words: new Set(stemsOf(part.heading)) }));
  const headings = lines.map(({ index, text, stems }) => {
    return { index, words: new Set(stems), otherWords: isSentence(text) ? 0 : 3 };
  });

  for (const { index, words, otherWords } of headings) {
    let best: (typeof wanted)[number] | undefined;
    for (const candidate of wanted) {
      const size = candidate.words.size;
      if (size <= (best?.words.size ?? 0) || words.size > size + otherWords) continue;
      if (holdsAll(words, candidate.words)) best = candidate;
    }
    if (best) places.set(best.part.key, [...(places.get(best.part.key) ?? []), index]);
  }

  // What is left may have its heading broken over lines.
  for (const { part, words } of wanted) {
    if (places.has(part.key) || words.size < 3) continue;
    const pieces = headings.filter((heading) => heading.words.size >= 2 && holdsAll(words, heading.words));
    const together = new Set(pieces.flatMap((piece) => [...piece.words]));
    if (pieces.length >= 2 && together.size === words.size) {
      places.set(
        part.key,
        pieces.map(({ index }) => index),
      );
    }
  }
  return places;
}

/** Makes the test whether a heading's words stand in a row anywhere outside the table of contents. */
export function phraseAnywhere(text: string): (heading: string) => boolean {
  const lines = text.split("\n").filter((line) => !isTocEntry(line.trim()));
  const words = ` ${stemsOf(lines.join("\n")).join(" ")} `;
  return (heading) => {
    const stems = stemsOf(heading);
    return stems.length >= 2 && words.includes(` ${stems.join(" ")} `);
  };
}

function holdsAll(words: ReadonlySet<string>, some: ReadonlySet<string>): boolean {
  for (const word of some) if (!words.has(word)) return false;
  return true;
}

/** Where the sentence, the paragraph and the note around a quotation begin and end. */
import { endsSentence } from "../../sentence-ends";

/** Nothing is looked for farther away. */
export const SENTENCE_CHARS = 300;
/** Headings in capitals, and the lines of a table of authorities, end without a full stop. */
export const PARAGRAPH_ENDS =
  /[.!?]["”)\]*_]*[ \t]*\r?\n|\n[ \t]*\r?\n|\n(?=[^\p{Ll}\n]*\n)[^\n]*?\p{Lu}{3}|\t[\divxl, ]*\r?\n/u;

const MOST_LINES = 100;

/** Where the note begins whose mark stands behind the quotation: "[^1]", "[1]", or a number that was raised once. */
export function startOfNote(text: string, end: number): number | undefined {
  const mark = /^[.,;:!?)’”"'*_]*(\[\^?[^\]\s]{1,20}\]|[⁰¹²³⁴-⁹]{1,4}|\d{1,3}(?![\w.,]?\d))(?!:)/.exec(
    text.slice(end, end + 40),
  )?.[1];
  if (!mark) return undefined;
  let line = text.indexOf(`\n${mark}`, end);
  // "\n10", "\n11" and other numbered lines may stand before the note "1".
  for (let tries = 0; line >= 0 && tries < MOST_LINES; tries++) {
    const start = line + 1 + mark.length;
    const behind = /^[:.)]?(?=\s)/.exec(text.slice(start, start + 2));
    if (behind) return start + behind[0].length;
    if (!/\d$/.test(mark)) return start;
    line = text.indexOf(`\n${mark}`, start);
  }
  return undefined;
}

export function endOfSentence(text: string, place: number, maxChars = SENTENCE_CHARS): number {
  if (/[.!?]["”]$/.test(text.slice(place - 2, place))) return place;
  const words = text.slice(place, place + maxChars).matchAll(/\S+/g);
  for (const { 0: word, index } of words) if (endsSentence(word)) return place + index + word.length;
  return Math.min(text.length, place + maxChars);
}

export function startOfSentence(text: string, place: number): number {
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

/** Every letter stays at its place: "in relevant" and "part" may stand on two lines. */
export const onOneLine = (words: string) => words.replace(/\s/g, " ");

const CITATION_CHARS = 40;

/** What may say whose words a quotation gives: its sentence with the citation behind it, then the sentence before. */
export function sentencesBeside(text: string, start: number, end: number): { start: number; words: string }[] {
  const own = startOfSentence(text, start);
  const words = text.slice(own, endOfSentence(text, end) + CITATION_CHARS);
  const before = startOfSentence(text, own - 1);
  const isFirst = own === 0 || PARAGRAPH_ENDS.test(text.slice(own - 3, own));
  return [{ start: own, words }, ...(isFirst ? [] : [{ start: before, words: text.slice(before, own) }])];
}

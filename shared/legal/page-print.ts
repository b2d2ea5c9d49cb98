/**
 * What a printed paper has around its sentences: numbers beside its lines, and between two pages their numbers and the
 * stamp of the court's files.
 */
import { NUMBER_AT_END, NUMBER_AT_START, removeRail } from "../documents/line-numbers";
import { endsSentence } from "./sentence-ends";

/** A paper may itself list titles or rules one below the other: "27 U.S.C. …" and "28 U.S.C. …" */
const MIN_RUN = 6;
const STAMP = /^\s{0,20}(?:USCA\d{1,2} )?Case:? {0,9}\d[\w:.-]{3,40}\s.{0,120}\bPage:? ?\d{1,4} of \d{1,4}\b.{0,30}$/i;
const PAGE_NUMBER = /^\s*(?:[-–—] ?|Page )?(\d{1,3})(?: ?[-–—]| of \d{1,3})?\s*$/i;

const LONGEST_WORD = 60;

/** Whether a sentence goes on behind a line: "see Harlow v." */
function goesOn(line = ""): boolean {
  const word = line.trimEnd().slice(-LONGEST_WORD).split(/\s/).at(-1) ?? "";
  return !endsSentence(word) && !word.endsWith(":");
}

/**
 * Blanks take its place, also that of the line breaks where a sentence goes on overleaf, so that every other letter
 * stays where it was. A form feed is left where a page ends with its sentence.
 */
export function blankPagePrint(text: string): string {
  if (!text.includes("\n")) return text;
  const lines = text.split("\n");
  const breaks = lines.map(() => "\n");
  const isEmpty = (line: number) => lines[line]?.trim() === "";
  for (const run of [NUMBER_AT_START, NUMBER_AT_END].flatMap((place) => removeRail(lines, place, MIN_RUN))) {
    // Beside an empty line a number is the end of a paragraph; numbers on lines of their own are only in between.
    if (run.every(isEmpty)) for (const line of run) breaks[line] = " ";
  }

  const print = new Set(lines.flatMap((line, at) => (STAMP.test(line) ? [at] : [])));
  const numbers = lines.flatMap((line, at) => {
    const number = PAGE_NUMBER.exec(line)?.[1];
    return number ? [{ at, number: Number(number) }] : [];
  });
  const isPageEdge = (at: number) => print.has(at) || lines[at]?.startsWith("\f");
  for (const [place, { at, number }] of numbers.entries()) {
    const countsOn = numbers[place - 1]?.number === number - 1 || numbers[place + 1]?.number === number + 1;
    if (countsOn || isPageEdge(at - 1) || isPageEdge(at + 1)) print.add(at);
  }
  for (const at of print) lines[at] = " ".repeat(lines[at]?.length ?? 0);

  let last = -1;
  let isPageEnd = false;
  for (const [at, line] of lines.entries()) {
    isPageEnd ||= print.has(at) || line.includes("\f");
    if (isEmpty(at)) continue;
    if (isPageEnd && last >= 0 && goesOn(lines[last])) {
      breaks.fill(" ", last, at);
      for (let between = last + 1; between <= at; between++) lines[between] = lines[between]?.replace(/\f/g, " ") ?? "";
    }
    last = at;
    isPageEnd = false;
  }
  return lines.map((line, at) => line + (at < lines.length - 1 ? breaks[at] : "")).join("");
}

/** "land.12" and "(2009).12" can only be notes, "Rule 56.4" may be one. */
const NOTE_MARK =
  /(?:(\p{Ll}{2}[.,;:!?)"'”’]{0,3}|\)[.,;]["”’]?)|\d\.["”’]?(?=\d{1,3}(?:\s*$|\s+["“‘]?[\p{Lu}§])))(\d{1,3})(?![\p{L}\p{N}(]|[.,]\d)/gu;

type NoteMark = { end: number; number: number; isSure: boolean };

/** Blanks for the numbers of notes behind a section's or a rule's, told by the notes before and after them. */
export function blankNotesBehindNumbers(text: string): string {
  const marks = Array.from(
    text.matchAll(NOTE_MARK),
    (found): NoteMark => ({
      end: found.index + found[0].length,
      number: Number(found[2]),
      isSure: found[1] !== undefined,
    }),
  );
  const before = nearestSure(marks);
  const after = nearestSure(marks.toReversed()).toReversed();
  let plain = "";
  let done = 0;
  let last: number | undefined;
  for (const [at, { end, number, isSure }] of marks.entries()) {
    if (isSure) {
      last = number;
      continue;
    }
    const next = after[at];
    const fits = number > (before[at] ?? 0) && number < (next ?? Number.POSITIVE_INFINITY);
    if (!fits || (last !== number - 1 && next !== number + 1)) continue;
    last = number;
    const { length } = String(number);
    plain += text.slice(done, end - length) + " ".repeat(length);
    done = end;
  }
  return plain + text.slice(done);
}

/** For every mark the number of the last sure one before it. */
function nearestSure(marks: readonly NoteMark[]): (number | undefined)[] {
  let nearest: number | undefined;
  return marks.map(({ number, isSure }) => {
    const before = nearest;
    if (isSure) nearest = number;
    return before;
  });
}

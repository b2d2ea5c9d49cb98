/** The numbers that a page has beside its lines and for its notes: they are no part of a sentence. */

/** Pleading paper numbers its lines down one side, up to this number. */
const RAIL_MAX = 28;
const RAIL_MIN_RUN = 3;
/** A reader of PDFs may put a number on a line of its own, with what stood beside it in between. */
const MAX_LINES_BETWEEN = { bare: 6, besideText: 1 };
export const NUMBER_AT_START = /^[ \t]*(\d{1,2})(?:[ \t]+|\r?$)/;
export const NUMBER_AT_END = /(?:^|[ \t])(\d{1,2})[ \t]*\r?$/;

/** Blanks take the place of the numbers, so that every other letter stays where it was. */
export function blankLineNumbers(text: string): string {
  if (!text.includes("\n")) return text;
  const lines = text.split("\n");
  removeRail(lines, NUMBER_AT_START);
  removeRail(lines, NUMBER_AT_END);
  return lines.join("\n");
}

/** The number of a note hangs on a word or the mark behind it: "the land12 and its owner.13" */
const NOTE_NUMBER = /(?<![\s\d])(?<=\p{Ll}{2}[.,;:!?)"'”’]{0,3})\d{1,3}(?![\p{L}\p{N}]|[.,]\d)/gu;

export const blankNoteNumbers = (text: string): string => text.replace(NOTE_NUMBER, blank);

const blank = (found: string) => " ".repeat(found.length);

/** Numbers that count on line by line are no part of the text. Returns the lines of each such run. */
export function removeRail(lines: string[], place: RegExp, minRun = RAIL_MIN_RUN): number[][] {
  const removed: number[][] = [];
  let run: number[] = [];
  let last = 0;
  let between = 0;
  const finish = () => {
    if (run.length >= minRun) {
      for (const line of run) lines[line] = (lines[line] ?? "").replace(place, blank);
      removed.push(run);
    }
    run = [];
  };
  for (const [index, line] of lines.entries()) {
    const found = place.exec(line);
    if (!found) {
      if (line.trim() !== "") between++;
      continue;
    }
    const number = Number(found[1]);
    const isBare = found[0].trim() === line.trim();
    if (number !== last + 1 || between > MAX_LINES_BETWEEN[isBare ? "bare" : "besideText"]) finish();
    if (number >= 1 && number <= RAIL_MAX) run.push(index);
    last = number;
    between = 0;
  }
  finish();
  return removed;
}

import type { Span } from "./citation";

/**
 * A text as citations are looked for in it: one blank for any white space, nothing invisible, plain apostrophes and
 * hyphens. No run of blanks is left for a pattern to go through again and again.
 */
export type PlainText = {
  text: string;
  source: string;
  /** Where a piece of `text` stands in `source`. */
  spanOf(start: number, end: number): Span;
};

// Word processors break a word at a soft hyphen, and a number after its hyphen.
const UNEVEN = /\u00AD(?:[ \t]*\r?\n[ \t]*)?|[\u200B-\u200D\u2060]|[‘’ʼʻ]|[‐‑]|[^\S ]\s*| \s+|(?<=[-‐‑]) (?=\d)/g;

export function readPlainly(source: string): PlainText {
  const places: number[] = [];
  const shifts: number[] = [];
  let shift = 0;
  const text = source.replace(UNEVEN, (found: string, offset: number) => {
    const plain = plainForm(found, source, offset);
    if (plain.length !== found.length) {
      shift += found.length - plain.length;
      places.push(offset + found.length - shift);
      shifts.push(shift);
    }
    return plain;
  });
  const toSource = (place: number) => place + (shifts[lastUpTo(places, place)] ?? 0);
  return { text, source, spanOf: (start, end) => ({ start: toSource(start), end: toSource(end - 1) + 1 }) };
}

function plainForm(found: string, source: string, offset: number): string {
  switch (found[0]) {
    case "‘":
    case "’":
    case "ʼ":
    case "ʻ":
      return "'";
    case "‐":
    case "‑":
      return "-";
    case "\u00AD":
    case "\u200B":
    case "\u200C":
    case "\u200D":
    case "\u2060":
      return "";
  }
  const isInsideNumber = /[-‐‑]/.test(source[offset - 1] ?? "") && /\d/.test(source[offset + found.length] ?? "");
  return isInsideNumber ? "" : " ";
}

/** The index of the last entry of an ascending list that is not above `limit`; -1 when all are. */
export function lastUpTo(ascending: readonly number[], limit: number): number {
  let low = 0;
  let high = ascending.length;
  while (low < high) {
    const middle = (low + high) >> 1;
    if ((ascending[middle] as number) <= limit) low = middle + 1;
    else high = middle;
  }
  return low - 1;
}

/** Finds the unit that holds a place of the units joined by line feeds; -1 before the first. */
export function unitLocator(units: readonly string[]): (place: number) => number {
  let next = 0;
  const starts = units.map((unit) => {
    const start = next;
    next += unit.length + 1;
    return start;
  });
  return (place) => lastUpTo(starts, place);
}

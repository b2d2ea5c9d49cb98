/** Reads a window of lines of a file of any size, never holding more than the window and one line. */
import { createReadStream } from "node:fs";

export type LinePlace = { offset: number; startChar?: number };

export type LineWindow = {
  lines: string[];
  /** Of the whole file, which is always read to its end. */
  totalLines: number;
  /** The character limit stopped the collection. */
  cut: boolean;
  /** The asked start lies at or past the end of the first line; holds that line's length. */
  startCharPast?: number;
  /** Only the front of one over-long line was returned; holds the line's full length. */
  partialLineChars?: number;
  resume?: LinePlace;
};

export async function readLineWindow(
  path: string,
  start: number,
  limit: number | undefined,
  maxChars: number,
  startChar = 0,
): Promise<LineWindow> {
  const window: LineWindow = { lines: [], totalLines: 0, cut: false };
  let last = limit ? start + limit - 1 : Number.POSITIVE_INFINITY;
  let used = 0;

  for await (const line of linesOf(path)) {
    const number = ++window.totalLines;
    if (number < start || number > last || window.cut) continue;
    const from = number === start ? startChar : 0;
    if (from > 0 && from >= line.length) {
      window.startCharPast = line.length;
      last = start;
      continue;
    }
    const text = from > 0 ? line.slice(from) : line;
    const cost = text.length + (window.lines.length > 0 ? 1 : 0);
    if (used + cost <= maxChars) {
      window.lines.push(text);
      used += cost;
      continue;
    }
    window.cut = true;
    window.resume = { offset: number };
    if (window.lines.length === 0) {
      window.lines.push(text.slice(0, maxChars));
      window.partialLineChars = line.length;
      window.resume.startChar = from + maxChars;
    }
  }
  return window;
}

/** A line ends at "\n", "\r\n" or a lone "\r". */
async function* linesOf(path: string): AsyncGenerator<string> {
  let pending: string[] = [];
  let endedWithReturn = false;
  for await (const chunk of createReadStream(path, { encoding: "utf8" })) {
    // A "\r\n" may be parted between two reads; its line was given out at the "\r".
    const text: string = endedWithReturn && chunk.startsWith("\n") ? chunk.slice(1) : chunk;
    endedWithReturn = text === "" ? false : text.endsWith("\r");
    const pieces = text.split(/\r\n|\n|\r/);
    for (const piece of pieces.slice(0, -1)) {
      yield pending.join("") + piece;
      pending = [];
    }
    const rest = pieces.at(-1);
    if (rest) pending.push(rest);
  }
  if (pending.length > 0) yield pending.join("");
}

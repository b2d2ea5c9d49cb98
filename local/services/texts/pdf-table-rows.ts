/**
 * A page's words are read column by column, which tears the rows of a table apart: the amounts stand below each
 * other at the end. Where a page holds such a column, its rows follow the text as they are printed.
 */
import { runProgram } from "./programs";

const HEADING = "The rows of this page's tables:";
/** Fewer are no column. */
const MIN_VALUES = 4;
/** An amount or a date with nothing beside it. Line numbers and page numbers look otherwise. */
const VALUE = /^[-–($€£ ]*(?:\d{1,3}(?:,\d{3})+(?:\.\d\d)?|\d+\.\d\d|\d{1,2}\/\d{1,2}\/\d{2,4})\)?$/;
const GAP = 2;

const hasColumn = (text: string): boolean => text.split("\n").filter((line) => VALUE.test(line)).length >= MIN_VALUES;

export async function withTableRows(path: string, texts: readonly string[]): Promise<string[]> {
  const first = texts.findIndex(hasColumn);
  if (first < 0) return [...texts];
  const range = ["-f", `${first + 1}`, "-l", `${texts.findLastIndex(hasColumn) + 1}`];
  const args = ["-enc", "UTF-8", "-layout", ...range, path, "-"];
  const { code, output, isOverLimit } = await runProgram("pdftotext", args, { seconds: 45 });
  // Printed with its white, a very long file outgrows the bounds that its words keep to: these are there already.
  if (code !== 0 || isOverLimit) return [...texts];
  const printed = output.split("\f");
  return texts.map((text, place) =>
    hasColumn(text) ? `${text}\n\n${HEADING}\n${closeGaps(printed[place - first] ?? "")}` : text,
  );
}

/** Makes the white between the columns narrow, and keeps each cell below its heading. */
function closeGaps(page: string): string {
  const all = page.split("\n").filter((line) => line.trim() !== "");
  const isRow = (line: string) => /\S {2,}\S/.test(line);
  const lines = all.slice(Math.max(0, all.findIndex(isRow)));
  const used = new Set<number>();
  for (const line of lines.filter(isRow)) for (let at = 0; at < line.length; at++) if (line[at] !== " ") used.add(at);
  const kept: number[] = [];
  const end = Math.max(0, ...used);
  for (let at = 0, white = GAP; at <= end; at++) {
    white = used.has(at) ? 0 : white + 1;
    if (white <= GAP) kept.push(at);
  }
  const narrow = (line: string): string => {
    const isWithin = [...line].every((sign, at) => sign === " " || used.has(at));
    if (isWithin) return kept.map((at) => line[at] ?? " ").join("");
    // Longer than any cell of its column: it would lose letters.
    const start = line.search(/\S/);
    return " ".repeat(kept.filter((at) => at < start).length) + line.trim();
  };
  return lines.map((line) => narrow(line).trimEnd()).join("\n");
}

/**
 * A page's words are read column by column, which tears the rows of a table apart: the amounts stand below each
 * other at the end. Where a page holds such a column, its rows take the place of the torn ones, as they are printed.
 */
import { runProgram } from "../programs/run-program";

const HEADING = "The rows of this page's tables:";
/** Fewer are no column. */
const MIN_VALUES = 4;
/** An amount or a date with nothing beside it. Line numbers and page numbers look otherwise. */
const VALUE = /^[-–($€£ ]*(?:\d{1,3}(?:,\d{3})+(?:\.\d\d)?|\d+\.\d\d|\d{1,2}\/\d{1,2}\/\d{2,4})\)?$/;
const GAP = 2;
/** A longer cell is running text that stands beside the table: its lines belong together, not to the rows. */
const MAX_CELL_CHARS = 70;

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
  return texts.map((text, place) => (hasColumn(text) ? withRows(text, printed[place - first] ?? "") : text));
}

/** Whatever can't be told apart stands there twice rather than not at all. */
function withRows(text: string, page: string): string {
  const table = tableLines(page);
  const rows = toRows(table);
  const torn = new Map<string, number>();
  for (const cell of table.flatMap(cellsOf)) torn.set(cell, (torn.get(cell) ?? 0) + 1);
  const lines = text.split("\n");
  const kept = lines.filter((line) => {
    const left = torn.get(collapse(line)) ?? 0;
    if (left > 0) torn.set(collapse(line), left - 1);
    return left === 0;
  });
  const isWhole = rows && [...torn].every(([cell, left]) => left === 0 && cell.length <= MAX_CELL_CHARS);
  if (!isWhole) return `${text}\n\n${HEADING}\n${closeGaps(page)}`;
  const before = lines.findIndex((line, place) => line !== kept[place]);
  const parts = [
    kept.slice(0, before).join("\n"),
    rows.map((row) => row.join("\t")).join("\n"),
    kept.slice(before).join("\n"),
  ];
  return parts
    .map((part) =>
      part
        .replace(/\n{3,}/g, "\n\n")
        .replace(/^\n+/, "")
        .trimEnd(),
    )
    .filter(Boolean)
    .join("\n\n");
}

/** A cell of several lines reads on in one piece, as it is quoted. Nothing where it isn't sure which lines those are. */
function toRows(lines: readonly string[]): string[][] | undefined {
  const rows: string[][] = [];
  const columns = columnsOf(lines);
  for (const line of lines) {
    const cells = columns.map(([start, end]) => collapse(line.slice(start, end)));
    const above = rows.at(-1);
    if (cells[0] === "" && above)
      for (const [at, cell] of cells.entries()) above[at] = collapse(`${above[at]} ${cell}`);
    else if (cells.filter(Boolean).length > 1) rows.push(cells);
    else return undefined;
  }
  return rows.length > 0 ? rows : undefined;
}

/** Between them no line has a letter. */
function columnsOf(lines: readonly string[]): [start: number, end: number][] {
  const isUsed = (at: number) => lines.some((line) => (line[at] ?? " ") !== " ");
  const columns: [number, number][] = [];
  for (let at = 0; at < Math.max(...lines.map(({ length }) => length)); at++) {
    const last = columns.at(-1);
    if (!isUsed(at)) continue;
    if (last && at - last[1] < GAP) last[1] = at + 1;
    else columns.push([at, at + 1]);
  }
  return columns;
}

const collapse = (line: string) => line.replace(/\s+/g, " ").trim();
const cellsOf = (line: string) => line.split(/\s{2,}/).flatMap((cell) => collapse(cell) || []);

/** From the heads of the columns to the last row that holds an amount or a date. */
function tableLines(page: string): string[] {
  const lines = page.split("\n");
  const holdsValue = (line: string) => cellsOf(line).length > 1 && cellsOf(line).some((cell) => VALUE.test(cell));
  let start = lines.findIndex(holdsValue);
  while (start > 0 && cellsOf(lines[start - 1] ?? "").length > 1) start--;
  return start < 0 ? [] : lines.slice(start, lines.findLastIndex(holdsValue) + 1).filter((line) => line.trim() !== "");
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

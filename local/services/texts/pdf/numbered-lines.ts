/**
 * Testimony is cited by page and line. A page's words are read column by column, which puts the numbers between the
 * lines, and several below each other: where a page of a transcript does so, its lines are taken as they are printed.
 */
import { runProgram } from "../programs/run-program";

const LEAST_LINES = 10;
/** Pleading paper has 28, and is cited by its pages. */
const MOST_LINES = 27;

export async function withNumberedLines(path: string, texts: readonly string[]): Promise<string[]> {
  const first = texts.findIndex(hasTornNumbers);
  if (first < 0) return [...texts];
  const range = ["-f", `${first + 1}`, "-l", `${texts.findLastIndex(hasTornNumbers) + 1}`];
  const args = ["-enc", "UTF-8", "-layout", ...range, path, "-"];
  const { code, output, isOverLimit } = await runProgram("pdftotext", args, { seconds: 45 });
  if (code !== 0 || isOverLimit) return [...texts];
  const printed = output.split("\f");
  return texts.map((text, place) => {
    const lines = hasTornNumbers(text) ? linesOf(printed[place - first] ?? "") : "";
    return sameLetters(lines, text) ? lines : text;
  });
}

function hasTornNumbers(text: string): boolean {
  const alone = text.split("\n").filter((line) => /^\d{1,2}$/.test(line));
  const numbers = new Set(alone.map(Number));
  let last = 0;
  while (numbers.has(last + 1)) last++;
  // A sheet that shows several pages beside each other counts several times. Once it may be the page's own number.
  const isOnePage = alone.length <= numbers.size + 1;
  return last >= LEAST_LINES && last <= MOST_LINES && isOnePage;
}

const linesOf = (page: string): string =>
  page
    .split("\n")
    .flatMap((line) => line.replace(/\s+/g, " ").trim() || [])
    .join("\n");

/** Nothing may be lost. */
const sameLetters = (one: string, other: string): boolean => sorted(one) === sorted(other);
const sorted = (text: string): string => [...text.replace(/\s/g, "")].sort().join("");

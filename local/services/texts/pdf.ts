/*
 * Turns a PDF into one entry for each page: its tidied text, or a reference to the page where it
 * counts as a scan. The text comes from `pdftotext`; pages with few characters are then checked
 * against the pictures that `pdfimages` lists. Page numbers start at 1, places in the arrays at 0.
 */
import type { Page } from "./pictures";
import { outputOf, refuse } from "./problems";
import { runProgram } from "./programs";
import { tidy } from "./tidy";

/** Fewer are a stamp or a number on a scanned page, not its words. */
const MIN_CHARACTERS = 80;
const MIN_SCAN_SQUARE_INCHES = 30;

export async function readPdf(path: string): Promise<Page[]> {
  const outcome = await runProgram("pdftotext", ["-enc", "UTF-8", path, "-"], { seconds: 45 });
  if (outcome.code === 1 && /password/i.test(outcome.problem)) refuse("password_locked");
  // A form feed ends each page, so the last piece after splitting is no page and is dropped.
  const texts = outputOf(outcome).split("\f").slice(0, -1).map(tidy);
  const sparse = texts.flatMap((text, index) => (text.replace(/\s/g, "").length < MIN_CHARACTERS ? index + 1 : []));
  const isBare = texts.every((text) => text === "");
  // Without a word in the whole file, every page counts as a scan, whatever its pictures measure.
  const scans = isBare ? new Set(sparse) : await findScans(path, sparse);
  return texts.map((text, index) => (scans.has(index + 1) ? { path, page: index + 1, kind: "pdf" } : text));
}

/** Those of the pages that a picture covers, as scanners make them; several strips may make up one. */
async function findScans(path: string, pages: number[]): Promise<Set<number>> {
  const [first, last] = [pages[0], pages.at(-1)];
  if (!first || !last) return new Set();
  const range = ["-f", `${first}`, "-l", `${last}`];
  const { output } = await runProgram("pdfimages", ["-list", ...range, path], { seconds: 20 });
  const covered = new Map<number, number>();
  for (const line of output.split("\n").slice(2)) {
    const columns = line.trim().split(/\s+/);
    if (columns[2] !== "image" && columns[2] !== "stencil") continue;
    const [page = 0, width = 0, height = 0, xPpi = 1, yPpi = 1] = [0, 3, 4, 12, 13].map((at) => Number(columns[at]));
    // Pixels divided by pixels per inch: 2550 × 3300 at 300 make 8.5 × 11, or 93.5 square inches.
    // Strips of one page add up.
    covered.set(page, (covered.get(page) ?? 0) + (width / xPpi) * (height / yPpi));
  }
  return new Set(pages.filter((page) => (covered.get(page) ?? 0) >= MIN_SCAN_SQUARE_INCHES));
}

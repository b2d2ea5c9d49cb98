/** Reads the text of a PDF, and decides which of its pages are scans that need text recognition. */
import { cutToPages, tidy } from "../cut-to-pages";
import { outputOf, refuse } from "../programs/problems";
import { runProgram, runScript } from "../programs/run-program";
import type { Page } from "../scans/pictures";
import { withNumberedLines } from "./numbered-lines";
import { withTableRows } from "./pdf-table-rows";

/** Fewer are a stamp or a number on a scanned page, not its words. */
const MIN_CHARACTERS = 80;
const MIN_SCAN_SQUARE_INCHES = 30;

/** More letters without a meaning make a page useless: its font does not say which letters it draws. */
const MAX_NONSENSE = 0.1;
const NONSENSE = /[\0-\x08\x0e-\x1f\x7f-\x9f\ufffd\ue000-\uf8ff]/g;
/** `ms` for the whole file, whose text callers await for five minutes; `seconds` of the processor, more than a real page takes. */
const TO_LOOK = { ms: 90_000, seconds: 20 };
const NOT_LOOKED_THROUGH =
  "This page couldn't be looked through for hidden words: some of these may be ones that nobody sees";
const WAITING = /Please wait\.{3}.{0,40}If this message is not eventually replaced/s;

export async function readPdf(path: string): Promise<Page[]> {
  const outcome = await runProgram("pdftotext", ["-enc", "UTF-8", path, "-"], { seconds: 45 });
  if (outcome.code === 1 && /password/i.test(outcome.problem)) refuse("password_locked");
  const found = outputOf(outcome).split("\f").slice(0, -1);
  if (found.length === 1 && WAITING.test(found[0] ?? "")) return readForm(path);
  const unclear = new Set(found.flatMap((text, index) => (isNonsense(text) ? index + 1 : [])));
  const [apart, read] = await Promise.all([
    findUnseen(path, found.length),
    withTableRows(path, found.map(tidy)).then((texts) => withNumberedLines(path, texts)),
  ]);
  const texts = read.map((text, index) => apart.get(index)?.seen ?? text);
  const sparse = texts.flatMap((text, index) => (text.replace(/\s/g, "").length < MIN_CHARACTERS ? index + 1 : []));
  const isBare = texts.every((text) => text === "");
  const scans = isBare ? new Set(sparse) : await findScans(path, sparse);
  const isPicture = (page: number) => scans.has(page) || unclear.has(page);
  return texts.map((text, index) => {
    if (isPicture(index + 1)) return { path, page: index + 1, kind: "pdf" };
    const { isUnknown, unseen } = apart.get(index) ?? {};
    return [isUnknown && text && NOT_LOOKED_THROUGH, text, unseen].filter(Boolean).join("\n\n");
  });
}

type Apart = { seen?: string; unseen?: string; isUnknown?: boolean };

/**
 * Of the pages that hold hidden words, or may hold some, by their place. A file could be made so that its first pages
 * take all the time there is: it is looked through bit by bit, past any page that takes too long.
 */
export async function findUnseen(path: string, pageCount: number, bounds = TO_LOOK): Promise<Map<number, Apart>> {
  const apart = new Map<number, Apart>();
  const until = Date.now() + bounds.ms;
  let next = 0;
  while (next < pageCount && Date.now() < until) {
    const run = await runScript("pdf/hidden-in-pdf.py", [path, `${next}`], { seconds: bounds.seconds });
    const lines = run.output.split("\n").slice(0, -1);
    for (const [page, seen, unseen] of lines.map((line): [number, (string | false)?, string?] => JSON.parse(line))) {
      if (seen === false) apart.set(page, { isUnknown: true });
      else if (seen !== undefined && unseen) apart.set(page, { seen: tidy(seen), unseen: tidy(unseen) });
    }
    next += lines.length;
    if (!run.isOverLimit) break;
    if (lines.length === 0) apart.set(next++, { isUnknown: true });
  }
  for (; next < pageCount; next++) apart.set(next, { isUnknown: true });
  return apart;
}

const isNonsense = (text: string) =>
  (text.match(NONSENSE)?.length ?? 0) > text.replace(/\s/g, "").length * MAX_NONSENSE;

/** The form lies beside the page that asks to wait for it. */
async function readForm(path: string): Promise<Page[]> {
  const { code, output } = await runScript("pdf/read-form.py", [path]);
  return code === 0 && output.trim() ? cutToPages(output) : refuse("no_reader");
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
    covered.set(page, (covered.get(page) ?? 0) + (width / xPpi) * (height / yPpi));
  }
  return new Set(pages.filter((page) => (covered.get(page) ?? 0) >= MIN_SCAN_SQUARE_INCHES));
}

/**
 * Reads a generated file once for all checks, and finds placeholders, dates that change and broken pictures before
 * it leaves the house.
 */
import { readFile, stat } from "node:fs/promises";
import { extname } from "node:path";
import type { ReviewHit } from "../../../../bridge/records";
import { errorCode } from "../../../../shared/reports";
import { reportCaught } from "../../../shell/report";
import { docxBodyFont, docxHasPictures } from "../../word/docx-details";
import { docxNumbers } from "../../word/docx-numbers";
import { docxNoteParagraphs, docxParagraphs } from "../../word/docx-text";
import type { DeliverableScan } from "../types";
import { standInRecordDefect } from "./drawn-records";
import { stripHtmlTags } from "./html-text";
import { scanPlaceholders } from "./placeholders";
import { danglingPictureDefect, dateFieldFindings } from "./word-defects";
import { workbookRows } from "./workbook-rows";

/** Nobody reads a longer one, and a program can make one that would hold up the window for minutes. */
const MAX_TEXT_BYTES = 16 * 1024 ** 2;
/**
 * The size limit alone is not enough: a file of bare line feeds within it could still give
 * millions of units.
 */
const MAX_LINES = 500_000;
/**
 * Kept in lower case, as extensions are lowered before they are looked up here.
 */
const TEXT_EXTENSIONS = [".md", ".txt", ".csv", ".html", ".htm"];

/** Whether the file is of a kind whose text the checks can read. */
export function isHostScannableDeliverable(path: string): boolean {
  // PDF is left out although scanFile accepts it: that file is only looked at for a defect, and
  // its text is not read.
  const extension = extensionOf(path);
  return extension === ".docx" || extension === ".xlsx" || TEXT_EXTENSIONS.includes(extension);
}

/**
 * Picks the reader by the extension. An error thrown while reading becomes an unscanned answer, so
 * callers must look at `scanned` before they take an empty list of hits for a good result.
 */
export async function scanFile(path: string): Promise<DeliverableScan> {
  const extension = extensionOf(path);
  try {
    if (TEXT_EXTENSIONS.includes(extension)) {
      // The size is asked for before the file is read, so an oversized one never gets into memory.
      if ((await stat(path)).size > MAX_TEXT_BYTES) return { scanned: false, hits: [] };
      return scanLines(readLines(await readFile(path, "utf8"), extension.startsWith(".htm")));
    }
    if (extension === ".docx") return scanWordFile(await readFile(path));
    if (extension === ".xlsx") {
      const rows = workbookRows(await readFile(path));
      // No rows at all means it was no workbook, which differs from a workbook whose rows are
      // empty.
      return rows ? scanLines(rows) : { scanned: false, hits: [] };
    }
    const defect = extension === ".pdf" ? await standInRecordDefect(path) : undefined;
    return { scanned: false, hits: [], ...(defect && { renderDefect: defect }) };
  } catch (error) {
    // Only the error's code is handed on, such as ENOENT, not its message, which in Node often
    // holds the path.
    reportCaught("deliverable-scan", errorCode(error));
    return { scanned: false, hits: [] };
  }
}

function extensionOf(path: string): string {
  return extname(path).toLowerCase();
}

function readLines(text: string, isHtml: boolean): string[] {
  // Tags go before the text is split, because a tag or a style block may run over several lines.
  // Units of a page therefore count the lines that are left, not those of the source.
  return (isHtml ? stripHtmlTags(text) : text).split(/\r?\n/);
}

function scanLines(units: string[]): DeliverableScan {
  if (units.length > MAX_LINES) return { scanned: false, hits: [] };
  return {
    scanned: true,
    hits: scanPlaceholders(units, "line"),
    ...(isEmptyBody(units) && { emptyBody: true }),
    units,
    unitKind: "line",
  };
}

function scanWordFile(bytes: Uint8Array): DeliverableScan {
  const body = docxParagraphs(bytes);
  if (!body) return { scanned: false, hits: [] };
  const docxFont = docxBodyFont(bytes);
  const dates = dateFieldFindings(bytes);
  // One defect is told at a time, and repeated dates come before missing pictures.
  const renderDefect = dates.defect ?? danglingPictureDefect(bytes);
  const notes = docxNoteParagraphs(bytes);
  // The notes must follow the body: units of the body keep their paragraph numbers, and withNote
  // finds a note by taking the body's length away.
  const units = [...body, ...notes.map(({ text }) => text)];

  const withNote = (hit: ReviewHit): ReviewHit => {
    // With three paragraphs in the body, a hit in unit 4 gives index 0, the first note. A hit in
    // unit 2 gives -2, where there is nothing, and stays as it is.
    const note = notes[hit.unit - 1 - body.length];
    return note ? { ...hit, snippet: `In ${note.kind} ${note.note}: ${hit.snippet}` } : hit;
  };
  // Date hits are added after the placeholder scan and so don't count towards its limit. Emptiness
  // is judged by the body alone, without the notes.
  return {
    scanned: true,
    hits: [...scanPlaceholders(units, "paragraph").map(withNote), ...dates.hits],
    ...(isEmptyBody(body) && !docxHasPictures(bytes) && { emptyBody: true }),
    ...(renderDefect && { renderDefect }),
    units,
    numbers: docxNumbers(bytes),
    unitKind: "paragraph",
    ...(docxFont && { docxFont }),
  };
}

/**
 * A list without any units counts as empty too.
 */
function isEmptyBody(units: readonly string[]): boolean {
  return units.every((unit) => unit.trim() === "");
}

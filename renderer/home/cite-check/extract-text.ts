/** Takes the text out of a file on the user's computer; nothing of it leaves the window. */
import { strFromU8, unzipSync } from "fflate";
import { blankPagePrint } from "../../../shared/legal/page-print";
import { ACCEPTED, readLines } from "../../../shared/word/paragraphs";
import { errName, reportCaught } from "../../kit";
import { geometry, isTextItem, joinPdfTextItems, type PdfItem } from "../../viewer/pdf/join-text";
import { loadPdfRenderer, openPdfDocument } from "../../viewer/pdf/open-pdf";
import { decodeText } from "../../viewer/text/decode-text";

export type ExtractFailure = "legacy_doc" | "unsupported" | "unreadable" | "scanned_pdf";
export type ExtractResult = { ok: true; text: string } | { ok: false; reason: ExtractFailure };

/** Far beyond any brief; a small file may claim to hold much more. */
const MAX_PART_BYTES = 20 * 1024 * 1024;
/** With fewer characters a page is a picture of one. */
const LEAST_CHARS_A_PAGE = 30;

const SIGNATURE = { legacyDoc: [0xd0, 0xcf, 0x11, 0xe0], pdf: [0x25, 0x50, 0x44, 0x46], zip: [0x50, 0x4b] };

/**
 * Picks the reader. The signature of the old binary format is looked for before the name, so such
 * a file renamed to .docx gets its own message instead of failing as a broken zip. A zip whose
 * name says nothing is tried as a Word file last.
 */
export async function extractTextFromFile(file: Pick<File, "name" | "arrayBuffer">): Promise<ExtractResult> {
  const bytes = new Uint8Array(await file.arrayBuffer());
  const name = file.name.toLowerCase();
  // Past the end of a short file bytes[place] is undefined and equals no byte, so an empty file
  // matches no signature.
  const begins = (signature: number[]) => signature.every((byte, place) => bytes[place] === byte);
  if (begins(SIGNATURE.legacyDoc)) return failed("legacy_doc");
  if (name.endsWith(".docx")) return extractDocx(bytes);
  if (name.endsWith(".pdf") || begins(SIGNATURE.pdf)) return extractPdf(bytes);
  if (name.endsWith(".txt") || name.endsWith(".md")) return read(decodeText(bytes));
  return begins(SIGNATURE.zip) ? extractDocx(bytes) : failed("unsupported");
}

/** The body first, then the notes, where briefs keep many of their citations. */
const WORD_PARTS = ["word/document.xml", "word/footnotes.xml", "word/endnotes.xml"];

export function extractDocx(bytes: Uint8Array): ExtractResult {
  let parts: Record<string, Uint8Array>;
  let isTooLarge = false;
  try {
    parts = unzipSync(bytes, {
      // Sees the declared size before a part is inflated, so an oversized part is not unpacked.
      // Once one is too large, those after it are left out as well.
      filter({ name, originalSize }) {
        if (!WORD_PARTS.includes(name)) return false;
        isTooLarge ||= originalSize > MAX_PART_BYTES;
        return !isTooLarge;
      },
    });
  } catch {
    return failed("unreadable");
  }
  // Missing notes are normal, but a zip without the body is not a Word document that can be read.
  if (isTooLarge || !parts["word/document.xml"]) return failed("unreadable");
  // Goes by the order of WORD_PARTS, not by that of the archive.
  const lines = WORD_PARTS.flatMap((name) => (parts[name] && readLines(strFromU8(parts[name]), ACCEPTED)) ?? []);
  // Breaks inside a paragraph become spaces, so a newline in the result stands only between
  // paragraphs.
  const texts = lines.map((line) => line.replace(/[\t\n\f]/g, " ").trim());
  return read(texts.filter(Boolean).join("\n"));
}

export async function extractPdf(bytes: Uint8Array): Promise<ExtractResult> {
  try {
    const pdfjs = await loadPdfRenderer();
    const task = openPdfDocument(pdfjs, bytes);
    try {
      const pdf = await task.promise;
      const pages: string[] = [];
      for (let number = 1; number <= pdf.numPages; number++) {
        const { items } = await (await pdf.getPage(number)).getTextContent();
        // Marks have to go before the items are joined, because the joined text no longer tells
        // size or position.
        pages.push(joinPdfTextItems(withoutNoteMarks(items)).text);
      }
      const text = joinPages(pages);
      // An average over the document: 10 pages need 300 characters in all, so a few blank pages do
      // no harm. A document with no pages still needs 30.
      const least = LEAST_CHARS_A_PAGE * Math.max(pdf.numPages, 1);
      return text.length < least ? failed("scanned_pdf") : { ok: true, text };
    } finally {
      // Runs after an early failure too, before the outer catch turns the error into "unreadable".
      await task.destroy();
    }
  } catch (error) {
    reportCaught("conflict-extract", errName(error));
    return failed("unreadable");
  }
}

/** "42 U.S.C. § 1983" and the small, raised "1" of a note would be § 19831. */
export function withoutNoteMarks(items: readonly PdfItem[]): PdfItem[] {
  // Blank items are skipped here, so that a mark is compared with the nearest item that has
  // writing.
  const written = items.filter((item) => isTextItem(item) && item.str.trim() !== "");
  const marks = new Set(
    written.filter((item, at) => isRaisedNumber(item, written[at - 1]) || isRaisedNumber(item, written[at + 1])),
  );
  // A space takes the mark's place, so the words on both sides stay apart. The given items are
  // left unchanged.
  return items.map((item) => (marks.has(item) ? { ...item, str: " " } : item));
}

/**
 * Takes one to three digits, at most 0.8 of the neighbour's size and raised by more than 0.1 but
 * less than the whole of it. Beside text of size 12 that means a size up to 9.6 and a rise between
 * 1.2 and 12; a number a full line higher is not a mark.
 */
function isRaisedNumber(item: PdfItem, beside: PdfItem | undefined): boolean {
  if (!isTextItem(item) || !isTextItem(beside) || !/^\s*\d{1,3}\s*$/.test(item.str)) return false;
  const [own, other] = [geometry(item), geometry(beside)];
  if (!own || !other || own.size > 0.8 * other.size) return false;
  const raised = own.y - other.y;
  return raised > 0.1 * other.size && raised < other.size;
}

/** With the lines of the pages, which tell one paragraph's quotations from the next one's. */
export function joinPages(pages: readonly string[]): string {
  // Form feeds mark the page borders for blankPagePrint. Where one is left in its result, the text
  // is split and a blank line will stand.
  const parts = blankPagePrint(pages.join("\n\f\n")).split("\f");
  // The order counts: once spaces around newlines are gone, a line of mere blanks is empty, and
  // the last replacement can reduce the run to one blank line.
  return parts
    .map((part) =>
      part
        .replace(/[^\S\n]+/g, " ")
        .replace(/ ?\n ?/g, "\n")
        .replace(/\n{3,}/g, "\n\n")
        .trim(),
    )
    .filter(Boolean)
    .join("\n\n");
}

const read = (text: string): ExtractResult => (text.trim() ? { ok: true, text } : failed("unreadable"));
const failed = (reason: ExtractFailure): ExtractResult => ({ ok: false, reason });

export const EXTRACT_ERRORS: Record<ExtractFailure, string> = {
  scanned_pdf:
    "That PDF looks like a scan — there's no text layer to check here. Add it to a matter instead: Tolvo reads scanned documents visually.",
  legacy_doc: "That's the old binary .doc format. Save it as .docx or PDF in Word and drop it again.",
  unsupported: "Drop a .docx, .pdf, .txt, or .md file — or paste the text.",
  unreadable: "Couldn't read that file — it may be encrypted, corrupted, or empty. Paste the text instead.",
};

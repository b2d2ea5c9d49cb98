import { buffer } from "node:stream/consumers";
import { HttpError } from "../http";
import type { Objects } from "../storage/objects";
import { mailText } from "./mail";
import { runProgram } from "./programs";
import { readScan } from "./scan";
import { sheetText } from "./sheet";
import { slidesText } from "./slides";
import { wordText } from "./word";

export type ExtractedText = { pages: string[]; pageCount: number };

/** A file without pages of its own is cut into pieces of about a printed page. */
const PAGE_CHARACTERS = 3500;
/** These files are read whole; PDF files of any size pass through. */
const MAX_WHOLE_BYTES = 200 * 1024 * 1024;

/**
 * The text of a stored file, page by page. A page without text, such as a scan, is an empty one; with
 * `fromPictures` the words are read off the pictures.
 */
export async function extractText(
  objects: Objects,
  key: string,
  fileType: string,
  fromPictures = false,
): Promise<ExtractedText> {
  const info = await objects.find(key);
  if (!info) throw new HttpError(404, "The file does not exist.", "not_found");
  const read = () => (fileType === "pdf" ? pdfPages(objects, key) : otherPages(objects, key, fileType, info.size));
  const pages = fromPictures ? await readScan(objects.read(key), fileType) : await read();
  return { pages, pageCount: pages.length };
}

/** Files that are read whole; what has no reader here counts as plain text, if it is text at all. */
const READERS: Record<string, (bytes: Uint8Array) => string[]> = {
  docx: wordText,
  xlsx: sheetText,
  pptx: slidesText,
  eml: (bytes) => [mailText(bytes)],
};

async function otherPages(objects: Objects, key: string, fileType: string, size: number): Promise<string[]> {
  const reader = READERS[fileType];
  const isText = !reader && !(await buffer(objects.read(key, 0, 8000))).includes(0);
  if (!reader && !isText) throw new HttpError(415, "This kind of file has no text to read.", "unsupported_type");
  if (size > MAX_WHOLE_BYTES) throw new HttpError(413, "The file is too large to be read.", "too_large");
  const bytes = await buffer(objects.read(key));
  return (reader ?? plainText)(bytes).flatMap(cutToPages);
}

function plainText(bytes: Uint8Array): string[] {
  return [new TextDecoder().decode(bytes)];
}

async function pdfPages(objects: Objects, key: string): Promise<string[]> {
  const { code, output, problem } = await runProgram("pdftotext", ["-enc", "UTF-8", "-", "-"], objects.read(key));
  if (code === 0) return output.split("\f").slice(0, -1).map(tidy);
  if (/password/i.test(problem)) throw new HttpError(422, "The file is locked with a password.", "password_locked");
  throw new HttpError(422, "The file is damaged: its text cannot be read.", "unreadable");
}

function cutToPages(content: string): string[] {
  const pages = [""];
  for (const paragraph of tidy(content).split(/(?<=\n)/)) {
    const page = pages.at(-1) ?? "";
    if (page && page.length + paragraph.length > PAGE_CHARACTERS) pages.push(paragraph);
    else pages[pages.length - 1] = page + paragraph;
  }
  return pages.map((page) => page.trim());
}

function tidy(content: string): string {
  return content
    .replace(/\r\n?/g, "\n")
    .replace(/[ \t]+\n/g, "\n")
    .replace(/\n{3,}/g, "\n\n")
    .trim();
}

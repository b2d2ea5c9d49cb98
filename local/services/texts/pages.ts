/** Chooses how each kind of document is read, and how deep attachments of e-mails are read with it. */
import { readFile, stat } from "node:fs/promises";
import { type FileType, fileTypeOf } from "../../../backend/lib/documents/fileTypes";
import { decodeWindowsText } from "../../../shared/text/windows-text";
import { HttpError } from "../http";
import { cutNamingHidden } from "./cut-to-pages";
import { readHead } from "./file-head";
import { typeOfFile } from "./file-kind";
import { readPdf } from "./pdf/read-pdf";
import { outputOf, type Problem, refuse } from "./programs/problems";
import { MAX_OUTPUT_BYTES, runScript } from "./programs/run-program";
import { type Page, readPicture } from "./scans/pictures";

/** `unseen`: words of a message or page that its reader doesn't see, and that aren't printed with it. */
type Content = {
  pages: string[];
  unseen?: string[];
  pictures?: string[];
  attachments?: Attachment[];
  problem?: Problem;
};
/** A file of its own, or a message that was read with the one it hangs on. */
type Attachment = { name: string } & ({ path: string } | Content);

/** Where what lies inside a file is unpacked, how deep that lies, and until when it is read. */
type Inside = { folder: string; depth: number; until: number };

const MAX_DEPTH = 3;
/** Callers wait five minutes, and the last attachment begun may take three. */
const ATTACHMENTS_MS = 120_000;
const LEFT_OUT = "Not read: the message has too many attachments. Add this file by itself.";
/** Far beyond any real paper. Empty pages take no room in a file, and each is kept as a record of its own. */
const MAX_PAGES = 50_000;
/** Logos below a signature say nothing. */
const MIN_ATTACHED_PICTURE_BYTES = 30_000;
/** What readers know by its first characters, whatever its name says; old office programs have one box for all. */
const READABLE: [RegExp, "doc" | "rtf" | "html"][] = [
  [/^\xd0\xcf\x11\xe0/, "doc"],
  [/^\{\\rtf/, "rtf"],
  [/^(?:\xef\xbb\xbf)?\s*(?:<!--.{0,2000}?-->\s*)?<(?:!doctype html|html|head|body|table|meta)\b/is, "html"],
];
/** Papers that no program here can read, though they have words. */
const UNKNOWN_PAPERS = /^(?:\xffWPC|\xdb\xa5|\x31\xbe|PK.{28}mimetypeapplication\/vnd\.oasis)/s;

/** The pages of a file. What lies inside it as a file of its own is unpacked into `folder` and read too. */
export const readPages = (
  path: string,
  fileType: FileType,
  folder: string,
  attachmentsMs = ATTACHMENTS_MS,
): Promise<Page[]> => readWhole(path, fileType, { folder, depth: 0, until: Date.now() + attachmentsMs });

async function readWhole(path: string, fileType: FileType, inside: Inside): Promise<Page[]> {
  const pages = await readByType(path, fileType, inside);
  return pages.length > MAX_PAGES ? refuse("too_large") : pages;
}

async function readByType(path: string, fileType: FileType, inside: Inside): Promise<Page[]> {
  switch (fileType) {
    case "pdf":
      return readPdf(path);
    case "image":
      return readPicture(path);
    case "audio":
    case "video":
      return refuse("unsupported_type");
    case "doc":
    case "other":
      return readAnyFile(path, inside);
  }
  return readParts(await openFile(path, fileType, inside.folder), inside);
}

async function readParts(content: Content, inside: Inside): Promise<Page[]> {
  const { pages, unseen = [], pictures = [], attachments = [] } = content;
  const found: Page[] = [...pages, ...unseen].flatMap(cutNamingHidden);
  for (const picture of pictures) found.push(...(await readPicture(picture)));
  const deeper = { ...inside, depth: inside.depth + 1 };
  for (const attachment of attachments) found.push(...(await readAttachment(attachment, deeper)));
  return found;
}

export async function openFile(path: string, fileType: FileType | "rtf" | "html", folder: string): Promise<Content> {
  const content: Content = JSON.parse(outputOf(await runScript("office-files/open-file.py", [fileType, path, folder])));
  return content.problem ? refuse(content.problem) : content;
}

/** An attachment follows its message; one that can't be read is named there and does no harm. */
async function readAttachment(attachment: Attachment, inside: Inside): Promise<Page[]> {
  if (inside.depth > MAX_DEPTH || (await isLogo(attachment))) return [];
  const title = `Attachment: ${attachment.name}`;
  if (Date.now() > inside.until) return [`${title}\n\n${LEFT_OUT}`];
  try {
    const pages =
      "path" in attachment
        ? await readWhole(attachment.path, await typeOfFile(attachment.path, attachment.name), inside)
        : await readParts(attachment, inside);
    const [first = "", ...rest] = pages;
    return [typeof first === "string" ? `${title}\n\n${first}` : { ...first, title }, ...rest];
  } catch (error) {
    if (error instanceof HttpError) return [`${title}\n\n${error.message}`];
    throw error;
  }
}

async function isLogo(attachment: Attachment): Promise<boolean> {
  if (!("path" in attachment) || fileTypeOf(attachment.name) !== "image") return false;
  return (await stat(attachment.path)).size < MIN_ATTACHED_PICTURE_BYTES;
}

/** Files of old office programs, and whatever is text. */
async function readAnyFile(path: string, inside: Inside): Promise<Page[]> {
  const head = await readHead(path);
  const start = head.toString("latin1");
  const form = READABLE.find(([beginning]) => beginning.test(start))?.[1];
  if (form) return readParts(await openFile(path, form, inside.folder), inside);
  if (UNKNOWN_PAPERS.test(start)) return refuse("no_reader");
  const isWide = /^(?:\xff\xfe|\xfe\xff)/.test(start) || isUnmarkedWide(head);
  if (head.includes(0) && !isWide) return refuse("unsupported_type");
  if ((await stat(path)).size > MAX_OUTPUT_BYTES) return refuse("too_large");
  return cutNamingHidden(decode(await readFile(path), isWide));
}

/** Two bytes a letter, without the mark that says so: every other byte of Western text is a zero, and no other. */
function isUnmarkedWide(head: Buffer): boolean {
  const zeros = [0, 0];
  for (const [place, byte] of head.entries()) if (byte === 0) zeros[place % 2] = (zeros[place % 2] ?? 0) + 1;
  return zeros[0] === 0 && (zeros[1] ?? 0) > head.length * 0.4;
}

/** Text that Windows programs wrote comes in other encodings too. */
function decode(bytes: Buffer, isWide: boolean): string {
  if (isWide) return new TextDecoder(bytes[0] === 0xfe && bytes[1] === 0xff ? "utf-16be" : "utf-16le").decode(bytes);
  try {
    return new TextDecoder("utf-8", { fatal: true }).decode(bytes);
  } catch {
    return decodeWindowsText(bytes);
  }
}

/** What a file is by its content: people rename what they can't open, and scanners and telephones forget the endings. */
import { open } from "node:fs/promises";
import { buffer } from "node:stream/consumers";
import { type FileType, fileTypeOf } from "../../../backend/lib/documents/fileTypes";
import type { Objects } from "../storage/objects";

const HEAD_BYTES = 8000;
/** The names of what an archive holds stand at its end. */
const TAIL_BYTES = 64 * 1024;

export async function findFileType(objects: Objects, key: string): Promise<FileType> {
  const { size = 0 } = (await objects.find(key)) ?? {};
  if (size === 0) return fileTypeOf(key);
  const head = await buffer(objects.read(key, 0, HEAD_BYTES - 1));
  const tail = await buffer(objects.read(key, Math.max(0, size - TAIL_BYTES), size - 1));
  return typeByContent(fileTypeOf(key), head, tail);
}

export async function typeOfFile(path: string, name: string): Promise<FileType> {
  const file = await open(path);
  try {
    const { size } = await file.stat();
    const part = async (from: number, length: number) =>
      (await file.read(Buffer.alloc(length), 0, length, from)).buffer.subarray(0, Math.min(length, size - from));
    if (size === 0) return fileTypeOf(name);
    return typeByContent(
      fileTypeOf(name),
      await part(0, HEAD_BYTES),
      await part(Math.max(0, size - TAIL_BYTES), TAIL_BYTES),
    );
  } finally {
    await file.close();
  }
}

const BEGINNINGS: [RegExp, FileType][] = [
  // Printers put words of their own before a PDF. Archives and messages only hold one, perhaps of many.
  [/^(?!PK\x03\x04|\xd0\xcf\x11\xe0).{0,1000}%PDF-/s, "pdf"],
  [/^(?:\xff\xd8\xff|\x89PNG|GIF8|II\*\0|MM\0\*|RIFF.{4}WEBP|.{4}ftyp(?:hei|hev|mif1|msf1|avif))/s, "image"],
  [/^(?:ID3|OggS|fLaC|RIFF.{4}WAVE|.{4}ftypM4A)/s, "audio"],
  [/^(?:\x1a\x45\xdf\xa3|RIFF.{4}AVI |.{4}ftyp)/s, "video"],
];
const ARCHIVES: [string, FileType][] = [
  ["word/document", "docx"],
  ["xl/workbook", "xlsx"],
  ["ppt/presentation", "pptx"],
];
const OFFICE: FileType[] = ["docx", "xlsx", "pptx", "doc", "msg", "other"];
const RECORDINGS: FileType[] = ["audio", "video"];

/** What says nothing clear, such as a file that was cut off, stays what its name says. */
export function typeByContent(named: FileType, head: Buffer, tail: Buffer): FileType {
  const start = head.toString("latin1");
  const found = BEGINNINGS.find(([beginning]) => beginning.test(start))?.[1];
  // Sound and pictures that move come in the same boxes.
  if (found) return RECORDINGS.includes(found) && RECORDINGS.includes(named) ? named : found;
  if (start.startsWith("PK")) {
    const names = listOfArchive(tail);
    return ARCHIVES.find(([name]) => names.includes(name))?.[1] ?? named;
  }
  if (start.startsWith("\xd0\xcf\x11\xe0")) {
    if (OFFICE.includes(named)) return named;
    return tail.includes("__properties", 0, "utf16le") || head.includes("__properties", 0, "utf16le") ? "msg" : "doc";
  }
  if (["eml", "other", ...RECORDINGS].includes(named) || !isText(head)) return named;
  return /^(?:from|received|return-path|mime-version|message-id): /im.test(start) ? "eml" : "other";
}

/** Only the names of the archive itself: slides hold whole workbooks, with names of their own. */
function listOfArchive(tail: Buffer): Buffer {
  const end = tail.lastIndexOf("PK\x05\x06", undefined, "latin1");
  return end < 0 || end + 16 > tail.length ? tail : tail.subarray(Math.max(0, end - tail.readUInt32LE(end + 12)), end);
}

/** No control characters but those between words and lines. */
const isText = (head: Buffer): boolean => head.every((byte) => byte > 31 || (byte >= 9 && byte <= 13) || byte === 27);

import { readFile, stat } from "node:fs/promises";
import { extname } from "node:path";
import { type FileType, fileTypeOf } from "../../../backend/lib/storage";
import { decodeWindowsText } from "../../../shared/windows-text";
import { HttpError } from "../http";
import { readHead } from "./file-head";
import { readPdf } from "./pdf";
import { type Page, readPicture } from "./pictures";
import { outputOf, type Problem, refuse } from "./problems";
import { runProgram, runScript } from "./programs";
import { cutToPages } from "./tidy";

type Attachment = { name: string; path: string };
type Content = { pages: string[]; pictures?: string[]; attachments?: Attachment[]; problem?: Problem };

const MAX_TEXT_BYTES = 200 * 1024 * 1024;
const MAX_DEPTH = 3;
/** Logos below a signature say nothing. */
const MIN_ATTACHED_PICTURE_BYTES = 30_000;
const OLD_OFFICE = Buffer.from("d0cf11e0", "hex");

/** The pages of a file. What lies inside it as a file of its own is unpacked into `folder` and read too. */
export async function readPages(path: string, fileType: FileType, folder: string, depth = 0): Promise<Page[]> {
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
      return (await readAnyFile(path)).flatMap(cutToPages);
  }
  const { pages, pictures = [], attachments = [] } = await openFile(path, fileType, folder);
  const found: Page[] = pages.flatMap(cutToPages);
  for (const picture of pictures) found.push(...(await readPicture(picture)));
  for (const attachment of attachments) found.push(...(await readAttachment(attachment, folder, depth + 1)));
  return found;
}

export async function openFile(path: string, fileType: FileType, folder: string): Promise<Content> {
  const content: Content = JSON.parse(outputOf(await runScript("open-file.py", [fileType, path, folder])));
  return content.problem ? refuse(content.problem) : content;
}

/** An attachment follows its message; one that can't be read is named there and does no harm. */
async function readAttachment({ name, path }: Attachment, folder: string, depth: number): Promise<Page[]> {
  const fileType = fileTypeOf(name);
  const isLogo = fileType === "image" && (await stat(path)).size < MIN_ATTACHED_PICTURE_BYTES;
  if (isLogo || depth > MAX_DEPTH) return [];
  const title = `Attachment: ${name}`;
  try {
    const [first = "", ...rest] = await readPages(path, fileType, folder, depth);
    return [typeof first === "string" ? `${title}\n\n${first}` : { ...first, title }, ...rest];
  } catch (error) {
    if (error instanceof HttpError) return [`${title}\n\n${error.message}`];
    throw error;
  }
}

/** Files of old office programs, and whatever is text. */
async function readAnyFile(path: string): Promise<string[]> {
  const head = await readHead(path);
  const read = async (program: string, ...args: string[]) =>
    outputOf(await runProgram(program, [...args, "-d", "utf-8", path])).split("\f");
  if (head.subarray(0, 4).equals(OLD_OFFICE)) {
    if (extname(path) === ".xls") return read("xls2csv", "-q1");
    if (extname(path) === ".ppt") return read("catppt");
    return (await read("catdoc", "-w")).map(withoutCommands);
  }
  if (head.toString("latin1", 0, 5) === "{\\rtf") return (await read("catdoc", "-w")).map(withoutCommands);
  const isWide = /^(?:\xff\xfe|\xfe\xff)/.test(head.toString("latin1", 0, 2));
  if (head.includes(0) && !isWide) return refuse("unsupported_type");
  if ((await stat(path)).size > MAX_TEXT_BYTES) return refuse("too_large");
  return [decode(await readFile(path), isWide)];
}

/** Text that Windows programs wrote comes in other encodings too. */
function decode(bytes: Buffer, isWide: boolean): string {
  if (isWide) return new TextDecoder(bytes[0] === 0xff ? "utf-16le" : "utf-16be").decode(bytes);
  try {
    return new TextDecoder("utf-8", { fatal: true }).decode(bytes);
  } catch {
    return decodeWindowsText(bytes);
  }
}

/** Old Word files keep a link as a command before its words. */
const withoutCommands = (text: string) => text.replace(/ ?\bHYPERLINK "[^"]*" ?/g, "");

/** Has files read, scans recognised, recordings transcribed, and copies and papers made, by the service for it. */
import type { Doc } from "../../_generated/dataModel";
import { services } from "../backendSettings";
import type { FileType } from "../documents/fileTypes";

type Method = Doc<"documentPages">["extractionMethod"];

/** The text page by page. A page without text is an empty one; null stands for a picture that has to be read. */
export type ExtractedText = { pages: (string | null)[]; pageCount: number };
export type RecognisedPage = { pageNumber: number; text: string; confidence: number };

const FORESEEN = ["password_locked", "unreadable", "unsupported_type", "no_reader", "too_large", "not_found"] as const;
export type ExtractionFailure = (typeof FORESEEN)[number];
export type Extraction = ({ ok: true } & ExtractedText) | { ok: false; reason: ExtractionFailure };

/** Asks the service that reads and converts stored files. */
export async function ask(task: string, request: object) {
  const { storage, reader = storage } = services();
  const response = await fetch(`${reader}/local/${task}`, {
    method: "POST",
    headers: { "content-type": "application/json" },
    body: JSON.stringify(request),
  });
  const answer: unknown = await response.json().catch(() => undefined);
  return { response, answer, code: (answer as { code?: string } | undefined)?.code };
}

export type StoredFile = {
  sizeBytes: number;
  contentHash: string;
  /** By its content, whatever its name says. */
  fileType: FileType;
};

/** What the storage really holds; nothing when the file never arrived. */
export async function measureFile(storageKey: string): Promise<StoredFile | undefined> {
  const { response, answer, code } = await ask("measure", { storageKey });
  if (response.ok) {
    const { sizeBytes, contentHash, fileType } = answer as StoredFile;
    return { sizeBytes, contentHash, fileType };
  }
  if (code === "not_found") return undefined;
  throw new Error(`The storage answered ${response.status} when a file was measured.`);
}

/** Reads the text of a stored file. Failures that another try may mend are thrown. */
export async function extractText(storageKey: string, fileType: FileType): Promise<Extraction> {
  const { response, answer, code } = await ask("extract", { storageKey, fileType });
  if (response.ok) return { ok: true, ...(answer as ExtractedText) };
  const reason = FORESEEN.find((each) => each === code);
  if (!reason) throw new Error(`The text service answered ${response.status}.`);
  return { ok: false, reason };
}

/** Reads the words off the pictures of these pages. Not all of them may come back in time. */
export async function recognisePages(
  storageKey: string,
  fileType: FileType,
  pages: number[],
): Promise<RecognisedPage[]> {
  const { response, answer } = await ask("recognise", { storageKey, fileType, pages });
  const read = response.ok ? (answer as { pages: RecognisedPage[] }).pages : [];
  if (read.length === 0) throw new Error(`The text service answered ${response.status} and read no page.`);
  return read;
}

/** A JPEG of the picture, as text, that is no larger than a model takes. */
export async function drawSmaller(storageKey: string): Promise<string> {
  const { response, answer } = await ask("picture", { storageKey });
  if (!response.ok) throw new Error(`The text service answered ${response.status} and drew no picture.`);
  return (answer as { data: string }).data;
}

/** `next`: the second at which the next piece begins; without it the recording has ended. */
export type Heard =
  | { state: "heard"; lines: { second: number; text: string }[]; next?: number }
  | { state: "no_service" }
  | { state: "no_sound" };

/** Has a piece of a recording written down, from this second on. */
export async function transcribePiece(storageKey: string, second: number): Promise<Heard> {
  const { response, answer } = await ask("transcribe", { storageKey, second });
  if (!response.ok) throw new Error(`The speech service answered ${response.status}.`);
  return answer as Heard;
}

/** `unneeded`: any window can show the file itself. `busySeconds`: others come first, for about so long. */
export type Conversion = { status: "ready" | "unneeded" | "failed" | "unavailable" } | { busySeconds: number };

/**
 * Makes a copy that a window can show under the new key: a JPEG or a PDF, as its ending says. Not everywhere is there
 * a program that can.
 */
export async function convertFile(storageKey: string, targetKey: string): Promise<Conversion> {
  const { response, answer } = await ask("convert", { storageKey, targetKey });
  if (!response.ok) throw new Error(`The conversion service answered ${response.status}.`);
  return answer as Conversion;
}

/** What the paper would break of its court's rules, and by which rules it was measured. */
export type BuiltPaper = {
  sizeBytes: number;
  failures: { message: string }[];
  checkedAgainst?: string;
  /** Why there is no file: it would not say what was written. */
  refusal?: string;
  /** A paper whose new file tells more than was sent: it was changed in place, or its head has followed its text. */
  spec?: string;
};

/**
 * Writes a draft's Word file from its text, and holds it against the rules of its court. `earlierKey`: the file that
 * is changed in place, or whose header and footer it keeps; `earlierSpec`: its text before the edits.
 */
export async function buildPaper(request: {
  spec: string;
  title: string;
  targetKey: string;
  earlierKey: string;
  earlierSpec: string;
}): Promise<BuiltPaper> {
  const { response, answer } = await ask("build-paper", request);
  if (!response.ok) throw new Error(`The service that builds papers answered ${response.status}.`);
  return answer as BuiltPaper;
}

/** The key of a copy lies beside its source, so that it belongs to the same matter. */
export const copyKey = (storageKey: string, extension: "pdf" | "jpg") =>
  `${storageKey.slice(0, storageKey.lastIndexOf("/"))}/${crypto.randomUUID()}.${extension}`;

const UNLOCK_REFUSALS = ["wrong_password", "not_locked", "unsupported"] as const;

/** Stores a readable copy of a locked PDF under the new key, or says why not. A fault says nothing about the file. */
export async function unlockPdf(request: {
  storageKey: string;
  targetKey: string;
  password: string;
}): Promise<(typeof UNLOCK_REFUSALS)[number] | undefined> {
  const { response, code } = await ask("unlock", request);
  if (response.ok) return undefined;
  const refusal = UNLOCK_REFUSALS.find((each) => each === code);
  if (!refusal) throw new Error(`The service that unlocks files answered ${response.status}.`);
  return refusal;
}

const METHODS: Partial<Record<FileType, Method>> = {
  pdf: "pdf_text",
  docx: "docx_mammoth",
  doc: "docx_mammoth",
  xlsx: "excel_csv",
  eml: "email_parse",
  msg: "email_parse",
  image: "image_ocr",
  audio: "transcript",
  video: "transcript",
};
const PICTURE_METHODS: Partial<Record<FileType, Method>> = { pdf: "pdf_ocr", docx: "docx_image_ocr" };

export function methodOf(fileType: FileType, isPicture: boolean): Method {
  return isPicture ? (PICTURE_METHODS[fileType] ?? "image_ocr") : (METHODS[fileType] ?? "plain_text");
}

/** A row holds a megabyte: longer pages are cut there and go on under the next number. */
const MAX_PAGE_BYTES = 900_000;

export function splitPages({ pages }: ExtractedText): (string | null)[] {
  const parts = pages.flatMap((page) => (page === null ? [null] : splitPage(page)));
  // Pictures are asked for by the numbers they have in the file.
  return parts.length === pages.length ? parts : parts.map((part) => part ?? "");
}

function splitPage(page: string): string[] {
  const parts: string[] = [];
  let rest = page;
  while (!fitsPage(rest)) {
    // No character takes more than three bytes for each of its code units.
    const end = rest.lastIndexOf("\n", MAX_PAGE_BYTES / 3) + 1 || Math.floor(MAX_PAGE_BYTES / 3);
    parts.push(rest.slice(0, end));
    rest = rest.slice(end);
  }
  return [...parts, rest];
}

/** Only what may just fit is measured: a long text would be measured as a whole for each of its pages. */
const fitsPage = (text: string) =>
  text.length * 3 <= MAX_PAGE_BYTES ||
  (text.length <= MAX_PAGE_BYTES && new TextEncoder().encode(text).length <= MAX_PAGE_BYTES);

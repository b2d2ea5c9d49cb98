import type { Doc } from "../_generated/dataModel";
import { services } from "./services";
import type { FileType } from "./storage";

type Method = Doc<"documentPages">["extractionMethod"];

/** What the service that reads files answers: the text page by page, a page without text as an empty one. */
export type ExtractedText = { pages: string[]; pageCount: number };
export type ExtractionFailure = "password_locked" | "unreadable" | "unsupported_type" | "too_large" | "not_found";
export type Extraction = ({ ok: true } & ExtractedText) | { ok: false; reason: ExtractionFailure };

/** Reads the text of a stored file; with `ocr` also from pictures of pages. Any other failure is thrown, to try again. */
export async function extractText(storageKey: string, fileType: FileType, ocr = false): Promise<Extraction> {
  const response = await fetch(`${services().storage}/local/extract`, {
    method: "POST",
    headers: { "content-type": "application/json" },
    body: JSON.stringify({ storageKey, fileType, ...(ocr && { ocr }) }),
  });
  if (response.ok) return { ok: true, ...((await response.json()) as ExtractedText) };
  const answer = (await response.json().catch(() => undefined)) as { code?: string } | undefined;
  const reason = FORESEEN.find((code) => code === answer?.code);
  if (!reason) throw new Error(`The text service answered ${response.status}.`);
  return { ok: false, reason };
}

const FORESEEN: ExtractionFailure[] = ["password_locked", "unreadable", "unsupported_type", "too_large", "not_found"];

/** Makes a PDF copy of a stored file under the new key. Not everywhere is there a program that can. */
export async function convertToPdf(storageKey: string, targetKey: string): Promise<"ready" | "failed" | "unavailable"> {
  const response = await fetch(`${services().storage}/local/convert`, {
    method: "POST",
    headers: { "content-type": "application/json" },
    body: JSON.stringify({ storageKey, targetKey }),
  });
  if (response.ok) return "ready";
  return response.status === 422 ? "failed" : "unavailable";
}

/** Stores a readable copy of a locked PDF under the new key, or says why not. */
export async function unlockPdf(request: {
  storageKey: string;
  targetKey: string;
  password: string;
}): Promise<"wrong_password" | "not_locked" | "unsupported" | undefined> {
  const response = await fetch(`${services().storage}/local/unlock`, {
    method: "POST",
    headers: { "content-type": "application/json" },
    body: JSON.stringify(request),
  });
  if (response.ok) return undefined;
  const answer = (await response.json().catch(() => undefined)) as { code?: string } | undefined;
  return answer?.code === "wrong_password" || answer?.code === "not_locked" ? answer.code : "unsupported";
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

export function methodOf(fileType: FileType, ocr: boolean): Method {
  return ocr && fileType === "pdf" ? "pdf_ocr" : (METHODS[fileType] ?? "plain_text");
}

/** A row holds a megabyte: longer pages are cut there and go on under the next number. */
const MAX_PAGE_BYTES = 900_000;

export function splitPages(pages: readonly string[]): string[] {
  return pages.flatMap((page) => {
    const parts: string[] = [];
    let rest = page;
    while (utf8Length(rest) > MAX_PAGE_BYTES) {
      // No character takes more than three bytes for each of its code units.
      const end = rest.lastIndexOf("\n", MAX_PAGE_BYTES / 3) + 1 || Math.floor(MAX_PAGE_BYTES / 3);
      parts.push(rest.slice(0, end));
      rest = rest.slice(end);
    }
    return [...parts, rest];
  });
}

const utf8Length = (text: string) => (text.length * 3 <= MAX_PAGE_BYTES ? 0 : new TextEncoder().encode(text).length);

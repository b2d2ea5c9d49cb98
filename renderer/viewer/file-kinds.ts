/** What a file's name says about how it can be shown, printed and saved. */
import { type DocumentRecord, hasPdfCopy } from "./document-record";

const KINDS: [label: string, extensions: string[]][] = [
  ["Video", ["mp4", "mov", "m4v", "avi", "mkv", "webm", "mpg", "mpeg", "wmv"]],
  ["Audio", ["mp3", "m4a", "wav", "aac", "flac", "ogg", "oga", "opus", "amr", "wma"]],
  ["Image", ["jpg", "jpeg", "png", "gif", "webp", "heic", "heif", "tif", "tiff", "bmp"]],
  ["PDF", ["pdf"]],
  ["Zip", ["zip"]],
  ["Sheet", ["xlsx", "xls", "csv"]],
  ["Slides", ["pptx", "ppt"]],
  ["Email", ["eml", "msg"]],
];

export const fileExt = (filename: string): string => filename.slice(filename.lastIndexOf(".") + 1).toLowerCase();

export const kindLabel = (filename: string): string =>
  KINDS.find(([, extensions]) => extensions.includes(fileExt(filename)))?.[0] ?? "Doc";

export const isPrintable = (filename: string): boolean => !["Video", "Audio", "Zip"].includes(kindLabel(filename));

/** Printed, opened and handed on as the PDF copy that the backend makes. */
export const opensAsPdfCopy = (extension: string): boolean => ["docx", "doc", "eml", "msg"].includes(extension);

export const TEXT_FILES = ["txt", "text", "csv", "log", "json", "yaml", "yml", "xml"];

const WORDED = ["pdf", "docx", "doc", "audio", "video", "eml", "msg"];
const COPIED = ["xlsx", "pptx"];
/** Shown as they were read. The backend looks into files: "other" under the name of a PDF, say, is a text. */
const SHOWN_AS_READ = ["rtf", "pdf", "docx", "doc", "xlsx", "pptx"];
const READABLE = [...TEXT_FILES, "md", "markdown"];

export const isShownAsRead = ({ fileType, filename }: Pick<DocumentRecord, "fileType" | "filename">): boolean =>
  fileType === "other" && SHOWN_AS_READ.includes(fileExt(filename));

/** Whether words are shown here, so that a quotation can be marked among them. */
export function hasWords(doc: DocumentRecord): boolean {
  if (COPIED.includes(doc.fileType)) return hasPdfCopy(doc);
  return (
    WORDED.includes(doc.fileType) ||
    isShownAsRead(doc) ||
    (doc.fileType !== "image" && READABLE.includes(fileExt(doc.filename)))
  );
}

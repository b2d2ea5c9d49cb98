/** The type of a document, by the ending of its name, and which types are shown as a PDF copy. */
import type { Doc } from "../../_generated/dataModel";
import { extensionOf } from "./paths";

export type FileType = Doc<"documents">["fileType"];

const FILE_TYPES: Record<string, FileType> = {
  pdf: "pdf",
  docx: "docx",
  docm: "docx",
  doc: "doc",
  xlsx: "xlsx",
  xlsm: "xlsx",
  pptx: "pptx",
  eml: "eml",
  msg: "msg",
  ...Object.fromEntries(
    ["jpg", "jpeg", "png", "gif", "webp", "bmp", "tif", "tiff", "heic", "heif"].map((name) => [name, "image" as const]),
  ),
  ...Object.fromEntries(["mp3", "m4a", "wav", "aac", "ogg", "flac", "wma"].map((name) => [name, "audio" as const])),
  ...Object.fromEntries(
    ["mp4", "mov", "avi", "mkv", "webm", "m4v", "wmv", "mpg", "mpeg"].map((name) => [name, "video" as const]),
  ),
};

export const fileTypeOf = (filename: string): FileType => FILE_TYPES[extensionOf(filename)] ?? "other";

const SHOWN_AS_PDF: readonly FileType[] = ["docx", "doc", "xlsx", "pptx", "eml", "msg"];

/** The window can't show these as they are. */
export const getsPdfCopy = (type: FileType): boolean => SHOWN_AS_PDF.includes(type);

/**
 * Derives a content type from a file's name alone, without looking at its bytes: the extension is
 * cut off, lowered and looked up in a fixed table. Markdown, CSV, JSON and HTML all come out as
 * plain text.
 */
export const DOCX_MIME = "application/vnd.openxmlformats-officedocument.wordprocessingml.document";

/** The content type that an upload is stored under, by the extension of the file's name. */
const CONTENT_TYPE_MAP: Readonly<Record<string, string>> = {
  pdf: "application/pdf",
  docx: DOCX_MIME,
  doc: "application/msword",
  xlsx: "application/vnd.openxmlformats-officedocument.spreadsheetml.sheet",
  pptx: "application/vnd.openxmlformats-officedocument.presentationml.presentation",
  eml: "message/rfc822",
  msg: "application/vnd.ms-outlook",
  png: "image/png",
  jpg: "image/jpeg",
  jpeg: "image/jpeg",
  tif: "image/tiff",
  tiff: "image/tiff",
  heic: "image/heic",
  heif: "image/heif",
  mp4: "video/mp4",
  mov: "video/quicktime",
  m4v: "video/x-m4v",
  avi: "video/x-msvideo",
  mkv: "video/x-matroska",
  webm: "video/webm",
  mts: "video/mp2t",
  wmv: "video/x-ms-wmv",
  mp3: "audio/mpeg",
  wav: "audio/wav",
  m4a: "audio/mp4",
  aac: "audio/aac",
  ogg: "audio/ogg",
  opus: "audio/opus",
  amr: "audio/amr",
  wma: "audio/x-ms-wma",
  flac: "audio/flac",
  txt: "text/plain",
  md: "text/plain",
  csv: "text/plain",
  json: "text/plain",
  html: "text/plain",
};

/** What follows the last dot, in lower case; empty without one. */
export function fileExtension(fileName: string): string {
  // Only the last dot counts: "brief.v2.PDF" gives "pdf", and "brief." gives an empty string.
  const dot = fileName.lastIndexOf(".");
  // Without the -1 case, slice(0) would return the whole name, and a file called just "pdf" would
  // pass for a PDF.
  return dot === -1 ? "" : fileName.slice(dot + 1).toLowerCase();
}

/**
 * The table's keys are lower case, so the lookup relies on the lowering above; "notes.zip" has no
 * entry and gives undefined.
 */
export const contentTypeFor = (fileName: string): string | undefined => CONTENT_TYPE_MAP[fileExtension(fileName)];

/** Rules for the names of files that this process writes, offers to save or opens. */
import { extname, parse } from "node:path";
import { cutEnd, shortenSegment } from "../../shared/disk-file-names";
import { cutText } from "../../shared/text/cut-text";

const KIND_NAMES: Record<string, string> = {
  ".docx": "Word Document",
  ".doc": "Word 97-2003 Document",
  ".pdf": "PDF Document",
  ".xlsx": "Excel Workbook",
  ".csv": "CSV File",
  ".pptx": "PowerPoint Presentation",
  ".zip": "Zip Archive",
  ".txt": "Text Document",
  ".eml": "Email Message",
};

const MAX_NAME_CHARS = 200;
const MAX_NUMBERED_NAME = 999;
const WINDOWS_DEVICE = /^(?:con|prn|aux|nul|com\d|lpt\d)$/i;

/** The one rule for file names that come from outside. */
export const sanitizeFilename = (name: string): string => safeName(name, /[^\p{L}\p{M}\p{N} ._-]+/gu);

/** The Save dialog offers names as people write them: "O’Brien & Co., Inc. — Motion (v3).docx". */
export const offeredFilename = (name: string): string => safeName(name, /[^\p{L}\p{M}\p{N} ._()—&,'’-]+/gu);

function safeName(name: string, unsafe: RegExp): string {
  const written = name
    // Macs write "é" as two characters.
    .normalize("NFC")
    .replace(unsafe, "_")
    .replace(/^[. ]+/, "")
    .trim();
  const safe = shortenSegment(cutName(written));
  if (!/[\p{L}\p{N}]/u.test(safe)) return "document";
  return WINDOWS_DEVICE.test(parse(safe).name) ? `_${safe}` : safe;
}

/** Without its extension a paper could no longer be opened. */
function cutName(name: string): string {
  if (name.length <= MAX_NAME_CHARS) return name;
  if (!plainExtension(name)) return cutEnd(cutText(name, MAX_NAME_CHARS));
  const extension = extname(name);
  return cutText(name, MAX_NAME_CHARS - extension.length) + extension;
}

/** The types that the Save dialog offers for a file. */
export function saveFiltersFor(fileName: string): { name: string; extensions: string[] }[] | undefined {
  const extension = plainExtension(fileName);
  if (!extension) return undefined;
  const letters = extension.slice(1);
  return [
    { name: KIND_NAMES[extension] ?? `${letters.toUpperCase()} File`, extensions: [letters] },
    { name: "All Files", extensions: ["*"] },
  ];
}

/** The chosen path with the suggested name's extension, where the user left it out; never over another file then. */
export function pathWithExtension(chosen: string, suggestedName: string, exists: (path: string) => boolean): string {
  const extension = plainExtension(suggestedName);
  if (!extension || chosen.toLowerCase().endsWith(extension)) return chosen;
  if (!exists(chosen + extension)) return chosen + extension;
  for (let number = 2; number <= MAX_NUMBERED_NAME; number++) {
    const path = `${chosen} (${number})${extension}`;
    if (!exists(path)) return path;
  }
  return chosen + extension;
}

function plainExtension(name: string): string | undefined {
  const extension = extname(name).toLowerCase();
  return /^\.[a-z0-9]{1,8}$/.test(extension) ? extension : undefined;
}

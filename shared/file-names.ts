/** How file names are compared and shown, and which files of a folder are junk that never becomes a document. */

/** The last part of a path with forward slashes. */
export const baseName = (path: string): string => path.slice(path.lastIndexOf("/") + 1);

/** The form in which two spellings of a file name count as the same: letters, digits and dots, without case. */
export function normalizeFilename(name: string): string {
  return name
    .normalize("NFC")
    .toLowerCase()
    .replace(/[^\p{L}\p{M}\p{Nd}.]/gu, "");
}

/** Locks of office programs, and what systems leave in every folder: nobody has chosen these. */
export const isLeftByPrograms = (name: string): boolean =>
  /^~\$|^\.(?:~lock\.|_|ds_store$)|^(?:thumbs\.db|desktop\.ini)$/i.test(name);

/** What lies in folders and is no document; beside those also hidden files, and leavings of tools. */
export const isJunkName = (name: string): boolean =>
  isLeftByPrograms(name) || /^\.|^__MACOSX$|^node_modules$/.test(name);

/** Names that scanners, phones and mail programs give, and the page numbers by which the other side hands over its files. */
export const saysNothing = (filename: string): boolean =>
  /^(?:scan|img|image|doc(?:ument)?|untitled|attachment)?[\s_\d()-]*\.\w+$/i.test(filename) ||
  PAGE_NUMBERS.test(filename);

/**
 * "BWL100010.eml", "HMS-OPP-00012 - HMS-OPP-00031.pdf", but not "NDA20270103.docx" nor "INVOICE 10234.pdf", whose number is
 * all that tells it from the next: a prefix is no word, or nothing but page numbers begins with a zero.
 */
const PAGE_NUMBERS =
  /^(?!INV|CHECK|CLAIM|ORDER|POLICY)(?:[A-Z]{2,}(?:[-_ ][A-Z]{2,})*[-_ ]?0\d{4,}|[B-DF-HJ-NP-TV-Z]{2,}(?!(?:19|20)\d{6}\b)\d{5,})(?:\s*[-–_]\s*[A-Z]*(?:[-_ ][A-Z]+)*[-_ ]?\d+)?\.\w+$/;

/** As it is shown: without the characters that turn a part of it round, so that "invoice\u202efdp.exe" looks like no PDF. */
export const shownFilename = (name: string): string => name.replace(/[\p{Cc}\u202a-\u202e\u2066-\u2069]/gu, "");

/** What the assistant is told of documents that no search looks into, such as scans that were never read. */
import { existsSync } from "node:fs";
import { join } from "node:path";
import { contentTypeFor } from "../../shared/content-types";
import { textMirrorPath } from "../../shared/documents/text-mirror";

const MOST_NAMED = 12;

export function nameSome(paths: readonly string[]): string {
  const more = paths.length - MOST_NAMED;
  return paths.slice(0, MOST_NAMED).join(", ") + (more > 0 ? ` and ${more} more` : "");
}

/** A scan that was never read answers no search, and its absence would pass for an absence of evidence. */
export const unreadNote = (paths: readonly string[]): string =>
  paths.length === 0
    ? ""
    : `NOT READ: ${paths.length} document(s) of the matter have no text (scans that wait for the user's OK or were never read, pages without words, recordings without a transcript, and locked, damaged or packed files), so no search finds anything in them: ${nameSome(paths)}. Look at them with viewDocument where they may matter, and tell the user which of them you have not looked at before you say that something is not in the matter.`;

/** Where the firm keeps no texts of the documents, as on the Desk, a search sees nothing but plain text. */
export function unsearchableNote(root: string, files: readonly string[]): string {
  const paths = files.filter((path) => !isPlainText(path) && !existsSync(join(root, textMirrorPath(path))));
  if (paths.length === 0) return "";
  return `NOT SEARCHED: no search here looks into ${paths.length} file(s) that are no plain text: ${nameSome(paths)}. Read them with readDocument, or look at them with viewDocument, before you say that something is not there.`;
}

/** People attach these as well, though no upload has a type for them. */
const NO_PLAIN_TEXT = /\.(?:xls[bm]?|pptm?|docm|od[tsp]|rtf|wpd|gif|webp|zip)$/i;

const isPlainText = (path: string): boolean =>
  !NO_PLAIN_TEXT.test(path) && /^(?:text|message)\//.test(contentTypeFor(path) ?? "text/");

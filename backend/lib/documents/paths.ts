/** How the names and paths of received files are cleaned, and how a name that is taken gets its number. */
import { cleanRelPath, diskKey } from "../../../shared/disk-file-names";
import { baseName, shownFilename } from "../../../shared/file-names";

/** A file's name without any folder. */
export const cleanFileName = (name: string): string => baseName(cleanReceivedPath(name)) || "File";

/**
 * Macs write "é" as two characters; whoever types the name, the assistant included, would not find the file. And no
 * sender may make a name read as another one.
 */
export const cleanReceivedPath = (path: string): string => cleanRelPath(shownFilename(path)).normalize("NFC");

/** The extension in lower case, without its dot. */
export function extensionOf(filename: string): string {
  const name = baseName(filename);
  const dot = name.lastIndexOf(".");
  return dot > 0 ? name.slice(dot + 1).toLowerCase() : "";
}

export function withExtension(filename: string, extension: string): string {
  const old = extensionOf(filename);
  return `${old ? filename.slice(0, -old.length - 1) : filename}.${extension}`;
}

/** The path itself, or with the first free " (2)", " (3)", … before its extension. `taken` holds keys of disks. */
export function freePath(path: string, taken: ReadonlySet<string>): string {
  const extension = extensionOf(path);
  const stem = extension ? path.slice(0, -extension.length - 1) : path;
  let free = path;
  for (let count = 2; taken.has(diskKey(free)); count++) {
    free = `${stem} (${count})${extension ? path.slice(stem.length) : ""}`;
  }
  return free;
}

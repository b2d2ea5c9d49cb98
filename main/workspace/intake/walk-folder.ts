import { type Dirent, readdirSync } from "node:fs";
import { sep } from "node:path";
import { isJunkName } from "../../../shared/file-names";

export type FoundEntry = { absPath: string; relativePath: string; isFile: boolean; isLink: boolean };

/**
 * Every entry below a folder, depth first, until the caller stops. Links and leavings are named, but are neither
 * files nor entered. It holds up its thread at each folder, so it belongs in one of its own.
 */
export function* walkFolder(
  folder: string,
  onUnreadable: (relativePath: string, error: unknown) => void,
  prefix = "",
): Generator<FoundEntry> {
  // Joining paths with care costs as much as reading the file's size. Only a whole drive ends with a separator.
  const inside = folder.endsWith(sep) ? folder : folder + sep;
  let entries: Dirent[] = [];
  try {
    entries = readdirSync(folder, { withFileTypes: true });
  } catch (error) {
    onUnreadable(prefix.slice(0, -1), error);
  }
  for (const entry of entries) {
    const absPath = inside + entry.name;
    const isWanted = !isJunkName(entry.name);
    yield {
      absPath,
      relativePath: prefix + entry.name,
      isFile: isWanted && entry.isFile(),
      isLink: entry.isSymbolicLink(),
    };
    if (isWanted && entry.isDirectory()) yield* walkFolder(absPath, onUnreadable, `${prefix}${entry.name}/`);
  }
}

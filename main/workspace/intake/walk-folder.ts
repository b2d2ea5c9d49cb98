import { readdir } from "node:fs/promises";
import { join } from "node:path";
import { isJunkName } from "../../../shared/file-names";

export type FoundEntry = { absPath: string; relativePath: string; isFile: boolean; isLink: boolean };

/**
 * Every entry below a folder, depth first, until the caller stops. Links and leavings are named, but are neither
 * files nor entered.
 */
export async function* walkFolder(
  folder: string,
  onUnreadable: (relativePath: string, error: unknown) => void,
  prefix = "",
): AsyncGenerator<FoundEntry> {
  const entries = await readdir(folder, { withFileTypes: true }).catch((error) => {
    onUnreadable(prefix.slice(0, -1), error);
    return [];
  });
  for (const entry of entries) {
    const absPath = join(folder, entry.name);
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

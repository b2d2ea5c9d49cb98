/** What a pick in the system's own dialog yields, and the folder in which the next one opens. */
import { access, readFile, stat, writeFile } from "node:fs/promises";
import { basename, dirname, isAbsolute, resolve } from "node:path";
import { isJunkName } from "../../../shared/file-names";
import { errorCode, type ReportCaught } from "../../../shared/reports";
import { MAX_PICKED, type Picked } from "./read-folders";

/**
 * Junk and anything that is not a regular file are dropped silently; a path that `stat` cannot
 * read is listed by name, so one missing file does not fail the pick.
 */
export async function pickFiles(paths: readonly string[]): Promise<Picked> {
  const picked: Picked = { files: [], unreadable: [], capped: false };
  for (const absPath of paths.map((path) => resolve(path))) {
    const name = basename(absPath);
    if (isJunkName(name)) continue;
    try {
      const found = await stat(absPath);
      if (found.isFile()) picked.files.push({ absPath, relativePath: name, name, size: found.size });
    } catch {
      picked.unreadable.push(name);
    }
    // Checked after each addition, so the list never exceeds `MAX_PICKED`.
    if (picked.files.length < MAX_PICKED) continue;
    picked.capped = true;
    break;
  }
  return picked;
}

/** Remembers for each matter where its files were last picked from. */
export function createLastFolders(file: string, reportCaught: ReportCaught) {
  let loading: Promise<Map<string, string>> | undefined;
  const load = () => {
    // The promise is kept, not its result, so calls that overlap share one read and one map.
    loading ??= readFolders(file);
    return loading;
  };
  return {
    async find(matterId: string): Promise<string | undefined> {
      const folder = (await load()).get(matterId);
      if (!folder) return undefined;
      // A folder that cannot be reached now yields nothing but stays in the map, so it is found
      // again once its drive is back.
      return access(folder).then(
        () => folder,
        () => undefined,
      );
    },
    async remember(folder: string, matterId: string): Promise<void> {
      if (!isAbsolute(folder) || !matterId) return;
      // The map changes before the write, so the choice holds for this run even if saving fails.
      const folders = (await load()).set(matterId, folder);
      try {
        // The mode takes effect only when the file is created.
        await writeFile(file, JSON.stringify({ byMatter: Object.fromEntries(folders) }), { mode: 0o600 });
      } catch (error) {
        reportCaught("intake-remember-dir", errorCode(error));
      }
    },
    /** For files that were dropped, which may be gone already. */
    async rememberParentOf(path: unknown, matterId: unknown): Promise<void> {
      if (typeof path !== "string" || typeof matterId !== "string" || !isAbsolute(path)) return;
      const isThere = await access(path).then(
        () => true,
        () => false,
      );
      // Goes through `this`, so the method has to be called on the returned object.
      if (isThere) await this.remember(dirname(path), matterId);
    },
  };
}

async function readFolders(file: string): Promise<Map<string, string>> {
  try {
    // A missing file, broken JSON or an absent `byMatter` all throw here and lead to an empty map,
    // so the cached promise does not reject.
    const { byMatter } = JSON.parse(await readFile(file, "utf8"));
    const entries = Object.entries(byMatter as Record<string, unknown>);
    return new Map(entries.filter((entry): entry is [string, string] => isAbsolute(String(entry[1]))));
  } catch {
    return new Map();
  }
}

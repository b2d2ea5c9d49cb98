/** Reads the case folders that a firm brings along. Only what lies inside the folder that the user chose is ever read. */
import { readdir, realpath, stat } from "node:fs/promises";
import { isAbsolute, join, relative, resolve, sep } from "node:path";
import type { CaseFolder, CaseFolderFiles, CaseFolderScan } from "../../../bridge/records";
import { DAY_MS } from "../../../shared/day-ms";
import { isJunkName } from "../../../shared/file-names";
import { errorCode, type ReportCaught } from "../../../shared/reports";
import { hashFile } from "../file-hash";
import { resolveInRoot } from "../safe-paths";
import { readDisk } from "./disk-work";

export const CHOSEN_ROOT_LIFETIME_MS = DAY_MS;
const MAX_FOLDERS = 500;
const HASH_BATCH = 500;
/** An office's drive answers each question late, but several at once. */
const THREADS = 4;
const FOLDERS_FOR_A_THREAD = 25;

export function createCaseImport(reportCaught: ReportCaught, now = Date.now) {
  let chosen: { root: string; usedAt: number } | undefined;

  /** Each use keeps the choice alive for another day. */
  function liveRoot(): string | undefined {
    if (chosen && now() - chosen.usedAt > CHOSEN_ROOT_LIFETIME_MS) chosen = undefined;
    if (chosen) chosen.usedAt = now();
    return chosen?.root;
  }

  /** The case folder, or nothing when it is none that the user has let us read. */
  async function acceptFolder(path: unknown): Promise<string | undefined> {
    const root = liveRoot();
    if (!root || typeof path !== "string" || !isAbsolute(path) || !isInside(root, resolve(path))) return undefined;
    try {
      const isOurs = isInside(await realpath(root), await realpath(path));
      return isOurs && (await stat(path)).isDirectory() ? resolve(path) : undefined;
    } catch (error) {
      reportCaught("case-import-folder", errorCode(error));
      return undefined;
    }
  }

  async function describeAll(root: string, names: readonly string[]): Promise<CaseFolder[]> {
    const threads = Math.min(THREADS, Math.ceil(names.length / FOLDERS_FOR_A_THREAD));
    const shares = await Promise.all(
      Array.from({ length: threads }, (_, thread) =>
        readDisk(
          reportCaught,
          "describeFolders",
          root,
          names.filter((_, place) => place % threads === thread),
        ),
      ),
    );
    return names.flatMap((_, place) => shares[place % threads]?.[Math.floor(place / threads)] ?? []);
  }

  return {
    chooseRoot(root: string): void {
      chosen = { root: resolve(root), usedAt: now() };
    },

    acceptFolder,

    async scanRoot(): Promise<CaseFolderScan | null> {
      const root = liveRoot();
      if (!root) return null;
      try {
        const entries = (await readdir(root, { withFileTypes: true })).filter((entry) => !isJunkName(entry.name));
        const names = entries.filter((entry) => entry.isDirectory()).map((entry) => entry.name);
        const folders = await describeAll(root, names.slice(0, MAX_FOLDERS));
        // A disk that went away meanwhile would look like one of empty folders.
        if (names[0] !== undefined) await stat(join(root, names[0]));
        const looseFiles = entries.filter((entry) => entry.isFile()).length;
        return { folders, looseFiles, capped: names.length > MAX_FOLDERS };
      } catch (error) {
        reportCaught("case-import-scan", errorCode(error));
        return null;
      }
    },

    async scanFolder(path: unknown): Promise<CaseFolderFiles | null> {
      const folder = await acceptFolder(path);
      const found = folder && (await readDisk(reportCaught, "listCaseFolder", folder));
      // "/" is the folder itself: nothing was read, which is not the same as an empty folder.
      return found && !found.unreadable.includes("/") ? found : null;
    },

    async hashFiles(path: unknown, relativePaths: unknown): Promise<Record<string, string>> {
      const folder = await acceptFolder(path);
      const hashes: Record<string, string> = {};
      if (!folder || !Array.isArray(relativePaths)) return hashes;
      for (const relativePath of relativePaths.slice(0, HASH_BATCH)) {
        if (typeof relativePath !== "string") continue;
        try {
          hashes[relativePath] = await hashFile(resolveInRoot(folder, relativePath));
        } catch (error) {
          reportCaught("case-import-hash", errorCode(error));
        }
      }
      return hashes;
    },
  };
}

export function isInside(root: string, path: string): boolean {
  const way = relative(root, path);
  return way !== ".." && !way.startsWith(`..${sep}`) && !isAbsolute(way);
}

/** Reads the case folders that a firm brings along. Only what lies inside the folder that the user chose is ever read. */
import { readdir, realpath, stat } from "node:fs/promises";
import { isAbsolute, join, relative, resolve, sep } from "node:path";
import type { CaseFolder, CaseFolderFiles, CaseFolderScan } from "../../../bridge/records";
import { DAY_MS } from "../../../shared/day-ms";
import { isJunkName } from "../../../shared/file-names";
import { errorCode, type ReportCaught } from "../../../shared/reports";
import { hashFile } from "../file-hash";
import { resolveInRoot } from "../safe-paths";
import { folderIdentity, type ScannedFile } from "./fingerprint";
import { walkFolder } from "./walk-folder";

/**
 * Counted from the last use, not from the choice: a folder chosen at hour 0 and used at hour 20
 * stays open until hour 44.
 */
export const CHOSEN_ROOT_LIFETIME_MS = DAY_MS;
/**
 * With 600 case folders the first 500 are described and the scan is marked as capped.
 */
const MAX_FOLDERS = 500;
const MAX_SUBDIRS = 200;
/**
 * Holds for each sub-folder on its own, not for the case folder as a whole.
 */
const CENSUS_CAP = 3_000;
const SCAN_CAP = 4_000;
/**
 * Paths beyond this number are passed over without an entry in the answer, so a caller with more
 * must ask in several rounds.
 */
const HASH_BATCH = 500;
/** An office's drive answers each question late, but many at once. */
const FOLDERS_AT_ONCE = 16;
/**
 * Holds for one listing; several listings may run side by side.
 */
const FILES_AT_ONCE = 64;

/**
 * Keeps a single chosen root, which every reading method checks first. The clock can be passed in,
 * so that the lifetime can be tried without waiting.
 */
export function createCaseImport(reportCaught: ReportCaught, now = Date.now) {
  let chosen: { root: string; usedAt: number } | undefined;

  /** Each use keeps the choice alive for another day. */
  function liveRoot(): string | undefined {
    // Expiry is checked before the time is renewed; the other way round, no choice would ever run
    // out.
    if (chosen && now() - chosen.usedAt > CHOSEN_ROOT_LIFETIME_MS) chosen = undefined;
    if (chosen) chosen.usedAt = now();
    return chosen?.root;
  }

  /** The case folder, or nothing when it is none that the user has let us read. */
  async function acceptFolder(path: unknown): Promise<string | undefined> {
    const root = liveRoot();
    // Compares the paths as text first, so that nothing outside the root is even looked up on the
    // disk.
    if (!root || typeof path !== "string" || !isAbsolute(path) || !isInside(root, resolve(path))) return undefined;
    try {
      // The text alone does not show where a link leads, so the real places are compared as well.
      // Both sides are resolved, because the root may itself lie behind a link, and a real path
      // would then never fit the unresolved root.
      const isOurs = isInside(await realpath(root), await realpath(path));
      return isOurs && (await stat(path)).isDirectory() ? resolve(path) : undefined;
    } catch (error) {
      reportCaught("case-import-folder", errorCode(error));
      return undefined;
    }
  }

  // Walks the folder and asks for sizes and times in batches, keeping the order of the walk.
  // Whatever cannot be read is reported and listed as unreadable, and the rest goes on.
  async function listFiles(folder: string, max: number, area: string): Promise<CaseFolderFiles> {
    const files: ScannedFile[] = [];
    const unreadable: string[] = [];
    const links: string[] = [];
    const lose = (path: string, error: unknown) => {
      reportCaught(area, errorCode(error));
      unreadable.push(path);
    };
    let waiting: { absPath: string; relativePath: string }[] = [];
    // Promise.all keeps the order of the batch, however late each answer comes. A file that was
    // lost comes back as undefined and is left out.
    const look = async () => {
      const found = waiting.map(({ absPath, relativePath }) => factsOf(absPath, relativePath, lose));
      waiting = [];
      for (const file of await Promise.all(found)) if (file) files.push(file);
    };
    // A folder that cannot be read is noted with a slash at its end, which tells it from a file.
    // For the starting folder, whose relative path is empty, this gives the "/" that scanFolder
    // looks for.
    for await (const { absPath, relativePath, isFile, isLink } of walkFolder(folder, (path, error) =>
      lose(`${path}/`, error),
    )) {
      // The batch is also settled when it could fill the limit, because some of it may be lost.
      // With a limit of 3000, 2990 files known and 10 waiting, one failure leaves 2999 and the
      // walk goes on.
      if (waiting.length >= FILES_AT_ONCE || files.length + waiting.length >= max) await look();
      // Reached only when one more entry turns up after the limit, so a folder with exactly as
      // many files as allowed is not called truncated.
      if (files.length >= max) return { files, unreadable, links, truncated: true };
      if (isLink) links.push(relativePath);
      if (isFile) waiting.push({ absPath, relativePath });
    }
    // What is left of the last batch would be missing without this.
    await look();
    return { files, unreadable, links, truncated: false };
  }

  // Puts the files lying directly in the folder together with a listing of each sub-folder. The
  // totals and the identity of the case folder are then drawn from both.
  async function describeFolder(name: string, absPath: string): Promise<CaseFolder> {
    const entries = await readdir(absPath, { withFileTypes: true }).catch((error) => {
      reportCaught("case-import-scan", errorCode(error));
      return [];
    });
    const wanted = entries.filter((entry) => !isJunkName(entry.name));
    const direct = wanted.filter((entry) => entry.isFile());
    const found = direct.map(({ name: fileName }) => factsOf(join(absPath, fileName), fileName, () => {}));
    const files = (await Promise.all(found)).filter((file) => file !== undefined);
    const subdirs: CaseFolder["subdirs"] = [];
    let totalBytes = sumOf(files);
    // One sub-folder after the other: up to 16 case folders are described at once already, each
    // asking for up to 64 files, which makes about a thousand questions.
    for (const entry of wanted.filter((candidate) => candidate.isDirectory()).slice(0, MAX_SUBDIRS)) {
      const path = join(absPath, entry.name);
      const census = await listFiles(path, CENSUS_CAP, "case-import-census");
      // The sub-folder's name goes in front, so that "a.pdf" in "Pleadings" counts as
      // "Pleadings/a.pdf" for the case folder. The sub-folder's own identity below is taken from
      // the paths without it.
      for (const file of census.files) files.push({ ...file, relativePath: `${entry.name}/${file.relativePath}` });
      const counts = { fileCount: census.files.length, totalBytes: sumOf(census.files), truncated: census.truncated };
      totalBytes += counts.totalBytes;
      subdirs.push({ name: entry.name, absPath: path, ...counts, ...folderIdentity(census.files) });
    }
    const fileCount = direct.length + subdirs.reduce((sum, subdir) => sum + subdir.fileCount, 0);
    const truncated = subdirs.some((subdir) => subdir.truncated);
    return {
      name,
      absPath,
      fileCount,
      totalBytes,
      truncated,
      ...folderIdentity(files),
      directFileCount: direct.length,
      subdirs,
    };
  }

  return {
    // Replaces an earlier choice, whose folders are refused from then on unless they also lie
    // inside the new root.
    chooseRoot(root: string): void {
      chosen = { root: resolve(root), usedAt: now() };
    },

    acceptFolder,

    // Null means that no root is chosen, that the choice has run out, or that the root cannot be
    // read. A root without case folders gives an empty list instead.
    async scanRoot(): Promise<CaseFolderScan | null> {
      const root = liveRoot();
      if (!root) return null;
      try {
        const entries = (await readdir(root, { withFileTypes: true })).filter((entry) => !isJunkName(entry.name));
        const names = entries.filter((entry) => entry.isDirectory()).map((entry) => entry.name);
        const folders: CaseFolder[] = [];
        for (let from = 0; from < Math.min(names.length, MAX_FOLDERS); from += FOLDERS_AT_ONCE) {
          // The second bound keeps the last batch within the limit: for 600 names it starts at 496
          // and takes 4, not 16.
          const some = names.slice(from, Math.min(from + FOLDERS_AT_ONCE, MAX_FOLDERS));
          folders.push(...(await Promise.all(some.map((name) => describeFolder(name, join(root, name))))));
        }
        const looseFiles = entries.filter((entry) => entry.isFile()).length;
        return { folders, looseFiles, capped: names.length > MAX_FOLDERS };
      } catch (error) {
        reportCaught("case-import-scan", errorCode(error));
        return null;
      }
    },

    async scanFolder(path: unknown): Promise<CaseFolderFiles | null> {
      const folder = await acceptFolder(path);
      const found = folder && (await listFiles(folder, SCAN_CAP, "case-import-scan"));
      // "/" is the folder itself: nothing was read, which is not the same as an empty folder.
      return found && !found.unreadable.includes("/") ? found : null;
    },

    async hashFiles(path: unknown, relativePaths: unknown): Promise<Record<string, string>> {
      const folder = await acceptFolder(path);
      const hashes: Record<string, string> = {};
      if (!folder || !Array.isArray(relativePaths)) return hashes;
      for (const relativePath of relativePaths.slice(0, HASH_BATCH)) {
        if (typeof relativePath !== "string") continue;
        // Each file has its own try, so that one that fails is only missing from the answer and
        // does not cost the others their hashes.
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

/**
 * Never rejects because of an unreadable file: the failure goes to onLost, so that one bad file
 * does not sink the whole Promise.all around it.
 */
async function factsOf(
  absPath: string,
  relativePath: string,
  onLost: (relativePath: string, error: unknown) => void,
): Promise<ScannedFile | undefined> {
  try {
    const { size, mtimeMs } = await stat(absPath);
    return { relativePath, size, mtimeMs };
  } catch (error) {
    onLost(relativePath, error);
    return undefined;
  }
}

/**
 * The root counts as inside itself, since the way to it is empty. The separator is part of the
 * check so that a name such as "..notes" is not taken for a step upwards. On Windows the way to
 * another drive comes out absolute, hence the last condition.
 */
export function isInside(root: string, path: string): boolean {
  const way = relative(root, path);
  return way !== ".." && !way.startsWith(`..${sep}`) && !isAbsolute(way);
}

const sumOf = (files: readonly ScannedFile[]) => files.reduce((sum, { size }) => sum + size, 0);

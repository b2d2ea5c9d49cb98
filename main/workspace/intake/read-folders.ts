/** Reads names, sizes and times of what lies on a disk, each file in turn: work for a thread of its own. */
import { type Dirent, readdirSync, statSync } from "node:fs";
import { basename, join } from "node:path";
import type { CaseFolder, CaseFolderFiles, PickedFile } from "../../../bridge/records";
import { isJunkName } from "../../../shared/file-names";
import { errorCode } from "../../../shared/reports";
import { anchorFiles, folderIdentity, type ScannedFile } from "./folder-fingerprint";
import { walkFolder } from "./walk-folder";

const MAX_SUBDIRS = 200;
/**
 * `CENSUS_CAP` applies to each subfolder by itself, `SCAN_CAP` to the listing of one whole case
 * folder.
 */
const CENSUS_CAP = 3_000;
const SCAN_CAP = 4_000;
export const MAX_PICKED = 10_000;

type Report = (area: string, code: string) => void;
export type Picked = { files: PickedFile[]; unreadable: string[]; capped: boolean };

/** The case folders of these names, in their order. */
export function describeFolders(report: Report, root: string, names: readonly string[]): CaseFolder[] {
  return names.map((name) => describeFolder(report, name, join(root, name)));
}

export const listCaseFolder = (report: Report, folder: string): CaseFolderFiles =>
  listFiles(folder, SCAN_CAP, (code) => report("case-import-scan", code));

/** The files of a folder that was picked in the system's dialog; its own name stays in their paths. A drive has none. */
export function listPicked(_report: Report, folder: string): Picked {
  const name = basename(folder);
  const picked: Picked = { files: [], unreadable: [], capped: false };
  // The walk names the picked folder itself with an empty path, so its own name is shown instead.
  const onUnreadable = (path: string) => void picked.unreadable.push(path || name);
  for (const { absPath, relativePath, isFile } of walkFolder(folder, onUnreadable)) {
    if (!isFile) continue;
    // Tested before adding, so a folder with exactly `MAX_PICKED` files is not capped; only a
    // further file makes it so.
    if (picked.files.length >= MAX_PICKED) return { ...picked, capped: true };
    const found = factsOf(absPath, relativePath, onUnreadable);
    if (!found) continue;
    // Picking `/x/Case` turns `pleadings/a.pdf` into `Case/pleadings/a.pdf`. The root of a drive
    // has an empty basename, and the prefix would then leave a leading slash.
    const path = name ? `${name}/${relativePath}` : relativePath;
    picked.files.push({ absPath, relativePath: path, name: basename(absPath), size: found.size });
  }
  return picked;
}

/**
 * Counts the direct files, then takes a census of each subfolder and adds its totals. The identity
 * of the case is built from the anchors gathered on the way, so no file is read twice.
 */
function describeFolder(report: Report, name: string, absPath: string): CaseFolder {
  let entries: Dirent[] = [];
  try {
    entries = readdirSync(absPath, { withFileTypes: true }).filter((entry) => !isJunkName(entry.name));
  } catch (error) {
    // The folder is still described, with zero files and no identity, so one unreadable folder
    // does not stop the others.
    report("case-import-scan", errorCode(error));
  }
  const direct = entries.filter((entry) => entry.isFile());
  // A file whose facts cannot be read adds no bytes and no anchor, but still counts in
  // `fileCount`, which uses `direct.length`.
  const files = direct.flatMap((file) => factsOf(join(absPath, file.name), file.name, () => {}) ?? []);
  let totalBytes = sumOf(files);
  // Candidates for the identity of the whole case. A file among its oldest is also among the
  // oldest of its own subfolder, so the anchors of each subfolder suffice.
  const oldest = anchorFiles(files);
  const subdirs: CaseFolder["subdirs"] = [];
  for (const entry of entries.filter((candidate) => candidate.isDirectory()).slice(0, MAX_SUBDIRS)) {
    const path = join(absPath, entry.name);
    const census = listFiles(path, CENSUS_CAP, (code) => report("case-import-census", code));
    const anchors = anchorFiles(census.files);
    // Copies each anchor with the subfolder in front, `a.pdf` becoming `pleadings/a.pdf`, to fit
    // the case folder. The originals stay as they are because the subfolder's own identity uses
    // paths relative to itself.
    for (const file of anchors) oldest.push({ ...file, relativePath: `${entry.name}/${file.relativePath}` });
    const counts = { fileCount: census.files.length, totalBytes: sumOf(census.files), truncated: census.truncated };
    totalBytes += counts.totalBytes;
    // Without anchors there is no identity, and spreading `undefined` adds no keys.
    subdirs.push({ name: entry.name, absPath: path, ...counts, ...folderIdentity(anchors) });
  }
  const fileCount = direct.length + subdirs.reduce((sum, subdir) => sum + subdir.fileCount, 0);
  const truncated = subdirs.some((subdir) => subdir.truncated);
  const identity = folderIdentity(oldest);
  return { name, absPath, fileCount, totalBytes, truncated, ...identity, directFileCount: direct.length, subdirs };
}

function listFiles(folder: string, max: number, report: (code: string) => void): CaseFolderFiles {
  const files: ScannedFile[] = [];
  const unreadable: string[] = [];
  const links: string[] = [];
  const lose = (path: string, error: unknown) => {
    report(errorCode(error));
    unreadable.push(path);
  };
  // A folder that cannot be read is listed with a trailing slash, which tells it from a file. The
  // starting folder has an empty path and so becomes `/`, the mark by which `scanFolder` knows
  // that nothing was read.
  for (const { absPath, relativePath, isFile, isLink } of walkFolder(folder, (path, error) =>
    lose(`${path}/`, error),
  )) {
    // Only files that were read count towards `max`; once it is reached, any further entry, even a
    // link, marks the list as truncated.
    if (files.length >= max) return { files, unreadable, links, truncated: true };
    if (isLink) links.push(relativePath);
    const file = isFile && factsOf(absPath, relativePath, lose);
    if (file) files.push(file);
  }
  return { files, unreadable, links, truncated: false };
}

function factsOf(
  absPath: string,
  relativePath: string,
  onLost: (relativePath: string, error: unknown) => void,
): ScannedFile | undefined {
  // A file can vanish between the walk and this call. The error goes to the callback, so the
  // caller decides whether to record it and the scan goes on.
  try {
    const { size, mtimeMs } = statSync(absPath);
    return { relativePath, size, mtimeMs };
  } catch (error) {
    onLost(relativePath, error);
    return undefined;
  }
}

const sumOf = (files: readonly ScannedFile[]) => files.reduce((sum, { size }) => sum + size, 0);

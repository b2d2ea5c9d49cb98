/** The files of a person's Desk: attached, previewed, and moved into a matter when the chat moves there. */
import { execFile } from "node:child_process";
import { createHash, randomUUID } from "node:crypto";
import { lstat, mkdir, readFile, rm, stat } from "node:fs/promises";
import { basename, dirname, extname } from "node:path";
import { promisify } from "node:util";
import type { SavedVersion } from "../../../bridge/records";
import { errorCode, type ReportCaught } from "../../../shared/reports";
import { SOURCES_DIR } from "../../../shared/workspace-paths";
import { sanitizeFilename } from "../../files/saved-file-names";
import { hashFile, hashFileIfThere } from "../file-hash";
import { removeFile } from "../generated/firm-copies";
import { moveIntoRoot, resolveInRoot, writeFileInRoot } from "../safe-paths";
import { resolvePersonalFile } from "./desk-paths";

const MAX_NUMBERED_NAME = 500;
const CONVERSION_TIMEOUT_MS = 20_000;

export async function attachFile(root: string, fileName: string, bytes: Uint8Array): Promise<string> {
  const written = await writeFileInRoot(root, `.tolvo/attaching/${randomUUID()}`, bytes);
  try {
    // Whole before it takes a name: every screenshot is called "image.png", and two may come at the same moment.
    for (const path of numberedNames(`${SOURCES_DIR}/${sanitizeFilename(fileName)}`)) {
      if (await moveIntoRoot(written, root, path)) return path;
    }
    throw new Error("Could not find a free attachment name");
  } finally {
    await rm(written, { force: true });
  }
}

/** A photo as a JPEG, made once for each version of the file by the system's own converter. */
export async function renderHeicPreview(root: string, path: string): Promise<Buffer> {
  const source = resolvePersonalFile(root, path);
  const { mtimeMs } = await stat(source);
  const key = createHash("sha256").update(path).digest("hex").slice(0, 16);
  const name = `${key}-${sanitizeFilename(basename(source))}.jpg`;
  const preview = resolveInRoot(root, `.tolvo/preview-cache/${name}`);
  const made = await stat(preview).catch(() => undefined);
  if (!made || made.mtimeMs < mtimeMs) {
    await mkdir(dirname(preview), { recursive: true });
    const order = ["-s", "format", "jpeg", source, "--out", preview];
    await promisify(execFile)("sips", order, { timeout: CONVERSION_TIMEOUT_MS });
  }
  return readFile(preview);
}

type Filing = {
  desk: string;
  matter: string;
  /** New names, where the matter had others of theirs. */
  renamed: Record<string, string>;
  /** What the firm got of each file when its chat was filed. */
  saved: Record<string, SavedVersion>;
  /** Tells the matter which version of a paper its copy here is. */
  noteSaved: (path: string, version: SavedVersion) => Promise<void>;
  reportCaught: ReportCaught;
};

/**
 * Gives the Desk's paths of the files that moved. A file of the matter is never replaced: the newcomer is numbered. It
 * may be cut off anywhere and done again; what the matter has fetched from the firm meanwhile is not doubled.
 */
export async function moveToMatter(paths: readonly string[], filing: Filing): Promise<string[]> {
  const moved: string[] = [];
  for (const path of paths) {
    try {
      const source = resolveInRoot(filing.desk, path);
      if (!(await lstat(source)).isFile()) throw new Error("Only files can be moved");
      await moveFile(source, filing.renamed[path] ?? path, filing.saved[path], filing);
      moved.push(path);
    } catch (error) {
      if (errorCode(error) !== "ENOENT") filing.reportCaught("desk-promote-move", errorCode(error));
    }
  }
  return moved;
}

async function moveFile(source: string, path: string, saved: SavedVersion | undefined, filing: Filing): Promise<void> {
  const { matter, noteSaved } = filing;
  const hash = await hashFile(source);
  for (const candidate of numberedNames(path)) {
    const there = await hashFileIfThere(resolveInRoot(matter, candidate));
    const isOwnPlace = candidate === path;
    // The firm's copy was here first, perhaps in a newer version: it holds what this one says.
    if (there === hash || (there && isOwnPlace && saved?.hash === hash)) return removeFile(source, hash);
    // Written on since the firm got it: here it becomes the next version.
    const replace = isOwnPlace && there !== undefined && there === saved?.hash;
    if (there && !replace) continue;
    if (isOwnPlace && saved) await noteSaved(path, saved);
    if (await moveIntoRoot(source, matter, candidate, { replace })) return;
  }
  throw new Error("Could not find a free name in the matter");
}

/** The path itself, or with " (2)", " (3)" … before its extension. */
function* numberedNames(path: string): Iterable<string> {
  const extension = extname(path);
  const stem = path.slice(0, path.length - extension.length);
  yield path;
  for (let number = 2; number <= MAX_NUMBERED_NAME; number++) yield `${stem} (${number})${extension}`;
}

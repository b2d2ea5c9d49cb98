/** The files of a person's Desk: attached, previewed, and moved into a matter when the chat moves there. */
import { execFile } from "node:child_process";
import { createHash } from "node:crypto";
import { access, lstat, mkdir, readFile, stat } from "node:fs/promises";
import { basename, dirname, extname } from "node:path";
import { promisify } from "node:util";
import { errorCode, type ReportCaught } from "../../../shared/reports";
import { SOURCES_DIR } from "../../../shared/workspace-paths";
import { sanitizeFilename } from "../../account/file-names";
import { renameIntoRoot, resolveInRoot, writeFileInRoot } from "../safe-paths";
import { resolvePersonalFile } from "./desk-paths";

const MAX_NUMBERED_NAME = 500;
const CONVERSION_TIMEOUT_MS = 20_000;

export async function attachFile(root: string, fileName: string, bytes: Uint8Array): Promise<string> {
  const path = await freePath(root, `${SOURCES_DIR}/${sanitizeFilename(fileName)}`);
  if (!path) throw new Error("Could not find a free attachment name");
  await writeFileInRoot(root, path, bytes);
  return path;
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

/** Gives the Desk's paths of the files that moved. A file of the matter is never replaced: the newcomer is numbered. */
export async function moveToMatter(
  { desk, matter }: { desk: string; matter: string },
  paths: readonly string[],
  renamed: Record<string, string>,
  reportCaught: ReportCaught,
): Promise<string[]> {
  const moved: string[] = [];
  for (const path of paths) {
    try {
      const source = resolveInRoot(desk, path);
      if (!(await lstat(source)).isFile()) throw new Error("Only files can be moved");
      const target = await freePath(matter, renamed[path] ?? path);
      if (!target) throw new Error("Could not find a free name in the matter");
      await renameIntoRoot(source, matter, target);
      moved.push(path);
    } catch (error) {
      if (errorCode(error) !== "ENOENT") reportCaught("desk-promote-move", errorCode(error));
    }
  }
  return moved;
}

/** The path itself, or with " (2)", " (3)" … before its extension. */
async function freePath(root: string, path: string): Promise<string | undefined> {
  const extension = extname(path);
  const stem = path.slice(0, path.length - extension.length);
  for (let number = 1; number <= MAX_NUMBERED_NAME; number++) {
    const candidate = number === 1 ? path : `${stem} (${number})${extension}`;
    const isTaken = await access(resolveInRoot(root, candidate)).then(
      () => true,
      () => false,
    );
    if (!isTaken) return candidate;
  }
  return undefined;
}

/**
 * Turns (workspace root, relative path) into a file-system path that cannot leave the root,
 * not even through symbolic links, and writes files only at their real place inside it.
 */
import { constants, lstatSync, readlinkSync, type Stats } from "node:fs";
import { access, link, mkdir, open, rename, rm, unlink, utimes } from "node:fs/promises";
import { dirname, isAbsolute, join, parse, relative, resolve, sep } from "node:path";
import { errorCode } from "../../shared/reports";
import { replaceFile } from "../files/replace-file";

const MAX_SYMLINK_HOPS = 40;

export class SymlinkLoopError extends Error {
  override name = "SymlinkLoopError";
  constructor(path: string) {
    super(`Too many symbolic links resolving ${path}`);
  }
}

export class SymlinkWriteError extends Error {
  override name = "SymlinkWriteError";
  constructor(relPath: string) {
    super(
      `Refusing to write ${relPath}: it is, or its folder passes through, a symbolic link. Files are only written at their real location inside the matter workspace.`,
    );
  }
}

export class FolderWriteError extends Error {
  override name = "FolderWriteError";
  constructor(relPath: string) {
    super(`Nothing was written: "${relPath}" is a folder. Add the name of the file.`);
  }
}

/** The absolute path as written. Links that stay inside the workspace may be read through. */
export const resolveInRoot = (root: string, relPath: string): string => locate(root, relPath).path;

/** The absolute path, checked for a write by the host. */
export function hostWritePathInRoot(root: string, relPath: string): string {
  const { path, hasLink } = locate(root, relPath);
  if (hasLink) throw new SymlinkWriteError(relPath);
  return path;
}

/**
 * Finds out whether a path stays inside with all links followed. A transfer asks several times for each file, so what
 * lies above the root is looked at only when there is a link to follow.
 */
function locate(root: string, relPath: string): { path: string; hasLink: boolean } {
  if (typeof relPath !== "string") throw new Error(`Invalid path: ${JSON.stringify(relPath)}`);
  const path = resolve(root, relPath);
  const way = relative(root, path);
  if (leadsOut(way)) throw escapes(relPath);
  let { found, hasLink } = walk(resolve(root), way);
  if (hasLink) found = lookAt(followInside(root, way, relPath));
  // A named pipe, left there by a program in the jail, would hold up whoever opens it for ever.
  if (found && !found.isFile() && !found.isDirectory()) throw new Error(`Neither a file nor a folder: ${relPath}`);
  return { path, hasLink };
}

/** What lies at the end of the way, unless a link comes first. */
function walk(folder: string, way: string): { found?: Stats; hasLink: boolean } {
  let current = folder;
  let found: Stats | undefined;
  for (const piece of pieces(way)) {
    current += sep + piece;
    found = lookAt(current);
    if (!found) break;
    if (found.isSymbolicLink()) return { hasLink: true };
  }
  return { found, hasLink: false };
}

function followInside(root: string, way: string, relPath: string): string {
  try {
    const realRoot = resolveRealPath(root);
    const realPath = follow(realRoot, way);
    if (leadsOut(relative(realRoot, realPath))) throw escapes(relPath);
    return realPath;
  } catch (error) {
    if (!(error instanceof SymlinkLoopError)) throw error;
    throw new Error(`Path cannot be resolved (symbolic-link loop): ${relPath}`);
  }
}

/** A whole file appears only when it is complete: a reader, or a start after a crash, never meets half of it. */
export async function writeFileInRoot(
  root: string,
  relPath: string,
  data: string | Uint8Array,
  { append = false, modified }: { append?: boolean; modified?: number } = {},
): Promise<string> {
  const path = await makeFolderFor(root, relPath);
  // Written beside it first, a file in the place of the root would lie outside the workspace.
  if (lookAt(path)?.isDirectory()) throw new FolderWriteError(relPath);
  if (append) {
    await writeThrough(path, constants.O_APPEND, data, relPath);
    return path;
  }
  await replaceFile(path, async (beside) => {
    // A dated file is a copy of what the firm has.
    const isOnlyOne = modified === undefined;
    await writeThrough(beside, constants.O_EXCL, data, relPath, { permissions: lookAt(path)?.mode, flush: isOnlyOne });
    if (!isOnlyOne) await utimes(beside, modified / 1000, modified / 1000);
    hostWritePathInRoot(root, relPath);
  });
  return path;
}

async function writeThrough(
  path: string,
  mode: number,
  data: string | Uint8Array,
  relPath: string,
  { permissions = 0o666, flush = false }: { permissions?: number | undefined; flush?: boolean } = {},
): Promise<void> {
  const flags = constants.O_WRONLY | constants.O_CREAT | (constants.O_NOFOLLOW ?? 0) | mode;
  const file = await open(path, flags, permissions & 0o777).catch((error) => {
    if (error.code === "ELOOP" || error.code === "EMLINK") throw new SymlinkWriteError(relPath);
    throw error;
  });
  try {
    await file.writeFile(data);
    if (flush) await file.sync();
  } finally {
    await file.close();
  }
}

/** Moves a file to a place in the workspace; false when that is taken. Whenever it is cut off, nothing is lost. */
export async function moveIntoRoot(
  source: string,
  root: string,
  relPath: string,
  { replace = false } = {},
): Promise<boolean> {
  const path = await makeFolderFor(root, relPath);
  if (replace) {
    await rename(source, path);
    return true;
  }
  try {
    // A second name, unlike a new one, never takes the place of another file.
    await link(source, path);
  } catch (error) {
    if (errorCode(error) === "EEXIST" || (await exists(path))) return false;
    // Some disks know only one name for each file.
    await rename(source, path);
    return true;
  }
  await unlink(source);
  return true;
}

/** Refuses a folder that lies behind a link, which would empty a place outside the workspace. */
export const removeFolderInRoot = (root: string, relPath: string): Promise<void> =>
  rm(hostWritePathInRoot(root, relPath), { recursive: true, force: true });

/** The real path, links followed, also when its end does not exist yet. */
export function resolveRealPath(path: string): string {
  const absolute = resolve(path);
  const { root } = parse(absolute);
  return follow(root, absolute.slice(root.length));
}

/** Goes on from a folder that is real already. */
function follow(folder: string, path: string): string {
  let current = folder;
  let hops = 0;
  const queue = pieces(path);
  for (let piece = queue.shift(); piece !== undefined; piece = queue.shift()) {
    const next = join(current, piece);
    const found = lookAt(next);
    if (!found) return join(next, ...queue);
    if (!found.isSymbolicLink()) {
      current = next;
      continue;
    }
    if (++hops > MAX_SYMLINK_HOPS) throw new SymlinkLoopError(path);
    const target = readlinkSync(next);
    const targetRoot = parse(target).root;
    if (targetRoot) current = isAbsolute(target) ? targetRoot : parse(folder).root;
    queue.unshift(...pieces(target.slice(targetRoot.length)));
  }
  return current;
}

/** Checks the place again after making its folder: a program in the jail may have changed the tree meanwhile. */
async function makeFolderFor(root: string, relPath: string): Promise<string> {
  await mkdir(dirname(hostWritePathInRoot(root, relPath)), { recursive: true });
  return hostWritePathInRoot(root, relPath);
}

/** Whatever lies behind a link is not the workspace's own. */
export const isLink = (path: string): boolean => lookAt(path)?.isSymbolicLink() === true;
/** Neither a link nor a named pipe, from which nobody should read. */
export const isPlainFile = (path: string): boolean => lookAt(path)?.isFile() === true;

export function lookAt(path: string) {
  try {
    return lstatSync(path, { throwIfNoEntry: false });
  } catch (error) {
    if (isAbsence(error)) return undefined;
    throw error;
  }
}

const leadsOut = (way: string) => way === ".." || way.startsWith(`..${sep}`) || isAbsolute(way);

const pieces = (path: string) => path.split(sep === "\\" ? /[\\/]+/ : /\/+/).filter(Boolean);
export const isAbsence = (error: unknown) =>
  ["ENOENT", "ENOTDIR"].includes((error as NodeJS.ErrnoException).code ?? "");
const escapes = (relPath: string) => new Error(`Path escapes matter workspace: ${relPath}`);
export const exists = (path: string) =>
  access(path).then(
    () => true,
    () => false,
  );

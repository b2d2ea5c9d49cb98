/**
 * The folder in which the jail leaves rendered pictures for one call. Whatever lies there was written by a program
 * that has read a stranger's file, so it is read back with care.
 */
import { randomUUID } from "node:crypto";
import { constants, lstatSync, readdirSync, rmSync, unlinkSync } from "node:fs";
import { lstat, mkdir, open, rm } from "node:fs/promises";
import { join } from "node:path";
import { errorCode, type ReportCaught } from "../../../shared/reports";
import { TOLVO_RENDER_DIR } from "../../../shared/workspace-paths";
import { hostWritePathInRoot, resolveInRoot } from "../../workspace/safe-paths";
import { VIEW_MAX_IMAGE_BYTES } from "./render-scripts";

const RENDER_STALE_MS = 30 * 60_000;
const AREA = "tool-render-scratch";

export type RenderScratch = { rel: string; abs: string };

export async function openRenderScratch(root: string, reportCaught: ReportCaught): Promise<RenderScratch> {
  sweepStaleRenders(root, Date.now(), reportCaught);
  const rel = `${TOLVO_RENDER_DIR}/${randomUUID()}`;
  await mkdir(hostWritePathInRoot(root, rel), { recursive: true });
  // A program in the jail may have put a link in the way meanwhile.
  return { rel, abs: hostWritePathInRoot(root, rel) };
}

export async function closeRenderScratch({ abs }: RenderScratch, reportCaught: ReportCaught): Promise<void> {
  try {
    await rm(abs, { recursive: true, force: true });
  } catch (error) {
    reportCaught(AREA, `remove:${errorCode(error)}`);
  }
}

/** Removes what calls that never ended have left behind. */
export function sweepStaleRenders(root: string, now: number, reportCaught: ReportCaught): void {
  const report = (step: string, error: unknown) => {
    const code = errorCode(error);
    if (code !== "ENOENT") reportCaught(AREA, `${step}:${code}`);
  };
  const folder = join(root, TOLVO_RENDER_DIR);
  let names: string[];
  try {
    // A link would lead the removal to folders outside the workspace.
    if (lstatSync(folder).isSymbolicLink()) unlinkSync(folder);
    names = readdirSync(hostWritePathInRoot(root, TOLVO_RENDER_DIR));
  } catch (error) {
    report("sweep-list", error);
    return;
  }
  for (const name of names) {
    try {
      const path = join(folder, name);
      if (now - lstatSync(path).mtimeMs > RENDER_STALE_MS) rmSync(path, { recursive: true, force: true });
    } catch (error) {
      report("sweep", error);
    }
  }
}

export async function readRenderedFile(
  root: string,
  { rel }: RenderScratch,
  name: string,
): Promise<Buffer | "oversize"> {
  const path = resolveInRoot(root, `${rel}/${name}`);
  const notRegular = () => Object.assign(new Error(`not a regular file: ${name}`), { code: "ENOTREG" });
  if (!(await lstat(path)).isFile()) throw notRegular();
  const file = await open(path, constants.O_RDONLY | (constants.O_NOFOLLOW ?? 0));
  try {
    const found = await file.stat();
    if (!found.isFile()) throw notRegular();
    return found.size > VIEW_MAX_IMAGE_BYTES ? "oversize" : await file.readFile();
  } finally {
    await file.close();
  }
}

/** An error whose stage, and the class of a script's own error, can be reported without its words. */
export function stageError(stage: string, message: string, scriptError?: string): Error {
  const isClassName = scriptError !== undefined && /^[A-Za-z_]\w{0,40}$/.test(scriptError);
  return new Error(`${message} [stage:${stage}]${isClassName ? ` [pyerr:${scriptError}]` : ""}`);
}

/** Keeps both versions where a program has written over a paper that it was not to replace. */
import { constants, mkdirSync, mkdtempSync, renameSync, rmSync, statSync } from "node:fs";
import { copyFile, stat, utimes } from "node:fs/promises";
import { tmpdir } from "node:os";
import { basename, dirname, join } from "node:path";
import { TOLVO_BUILD_DIR } from "../../shared/workspace-paths";
import { hostWritePathInRoot } from "../workspace/safe-paths";

export const asidePath = (paper: string) => `${TOLVO_BUILD_DIR}/${basename(paper)}`;

export function putAside(root: string, paper: string, written = join(root, paper)): void {
  // A program may have put a link there, which leads out of the workspace.
  mkdirSync(hostWritePathInRoot(root, TOLVO_BUILD_DIR), { recursive: true });
  renameSync(written, hostWritePathInRoot(root, asidePath(paper)));
}

/** For papers that the jail can't hold: those that the program has changed, or removed, are as before again. */
export async function runWithCopies<Result>(
  root: string,
  papers: readonly string[],
  run: () => Promise<Result>,
  isChanged: (paper: string) => boolean,
): Promise<{ result: Result; undone: string[] }> {
  if (papers.length === 0) return { result: await run(), undone: [] };
  // Outside the workspace, where the program can't reach them.
  const folder = mkdtempSync(join(tmpdir(), "tolvo-papers-"));
  let isNeeded = false;
  try {
    for (const [place, paper] of papers.entries()) await copyWithDates(join(root, paper), join(folder, String(place)));
    isNeeded = true;
    const result = await run();
    const undone = papers.filter(isChanged);
    for (const paper of undone) {
      const file = join(root, paper);
      if (statSync(file, { throwIfNoEntry: false })) putAside(root, paper);
      mkdirSync(dirname(file), { recursive: true });
      await copyWithDates(join(folder, String(papers.indexOf(paper))), file);
    }
    isNeeded = false;
    return { result, undone };
  } finally {
    // On a full disk a paper may not come back, and is nowhere else.
    if (!isNeeded) rmSync(folder, { recursive: true, force: true });
  }
}

export async function copyWithDates(from: string, to: string): Promise<void> {
  await copyFile(from, to, constants.COPYFILE_FICLONE);
  const { atime, mtime } = await stat(from);
  await utimes(to, atime, mtime);
}

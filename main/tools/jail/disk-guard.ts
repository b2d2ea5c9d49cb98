/** Keeps a jailed program from filling the disk that its workspace lies on. */
import { lstatSync, statfsSync } from "node:fs";
import { join } from "node:path";
import { reportCaught } from "../../shell/report";
import { listFilesRel } from "../../workspace/safe-paths";

const POLL_MS = 100;
const KEPT_FREE_BYTES = 4 * 1024 ** 3;
const LARGE_FILE_BYTES = 1024 ** 2;
/** As many as fit on a command line. */
const MAX_REMOVED = 500;

export const DISK_NOTE =
  "\n[sandbox] stopped: the command was filling the disk. The large files it had written were removed.";

/** Calls back when the program has left too little free. On a nearly full disk it may take half of the rest. */
export function guardDisk(folder: string, onLow: () => void): () => void {
  const kept = Math.min(KEPT_FREE_BYTES, freeBytes(folder) / 2);
  const timer = setInterval(() => {
    if (freeBytes(folder) >= kept) return;
    clearInterval(timer);
    onLow();
  }, POLL_MS);
  return () => clearInterval(timer);
}

/** The large files that came into being since then, the largest first. */
export function largeNewFiles(folder: string, since: number): string[] {
  const files = listFilesRel(folder, (reason) => reportCaught("sandbox-disk", reason)).map((path) => {
    const { birthtimeMs, size } = lstatSync(join(folder, path), { throwIfNoEntry: false }) ?? {
      birthtimeMs: 0,
      size: 0,
    };
    return { path, size, isNew: birthtimeMs >= since };
  });
  return files
    .filter(({ size, isNew }) => isNew && size >= LARGE_FILE_BYTES)
    .sort((a, b) => b.size - a.size)
    .slice(0, MAX_REMOVED)
    .map(({ path }) => path);
}

function freeBytes(folder: string): number {
  const { bavail, bsize } = statfsSync(folder);
  return bavail * bsize;
}

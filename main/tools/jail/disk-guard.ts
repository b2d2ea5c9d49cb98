/** Keeps a jailed program from filling the disk that its workspace lies on. */
import { statfsSync } from "node:fs";

const POLL_MS = 100;
const KEPT_FREE_BYTES = 4 * 1024 ** 3;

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

/**
 * Removes what the program wrote since then. This runs in the jail as well: there a folder that was swapped for
 * a link leads nowhere.
 */
export function clearFloodCommand(since: Date): { command: string; args: string[] } {
  const born = since.toISOString().slice(0, 19);
  return { command: "/usr/bin/find", args: [".", "-type", "f", "-size", "+1M", "-newerBt", `${born}Z`, "-delete"] };
}

function freeBytes(folder: string): number {
  const { bavail, bsize } = statfsSync(folder);
  return bavail * bsize;
}

/**
 * Stops a jailed program once it leaves less than 4 GB of the disk free, or, on a fuller disk, half of what there
 * was; on a nearly full one none starts.
 */
import { lstatSync, statfsSync } from "node:fs";
import { opendir } from "node:fs/promises";
import { join } from "node:path";
import { immutableRelPaths } from "../../../shared/protected-paths";
import { errorCode } from "../../../shared/reports";
import { reportCaught } from "../../shell/report";

const POLL_MS = 100;
const KEPT_FREE_BYTES = 4 * 1024 ** 3;
/** With less than this, or this part of a small disk, no program starts: nobody could save a paper beside it. */
const FLOOR_BYTES = 512 * 1024 ** 2;
const FLOOR_SHARE = 0.02;

export const DISK_FULL = "the disk is nearly full, so no program is started; tell the user to make room first";

/** Calls back when the program has left too little free. On a nearly full disk it may take half of the rest. */
export function guardDisk(folder: string, onLow: () => void): () => void {
  const { free, floor } = spaceAt(folder);
  const kept = Math.max(floor, Math.min(KEPT_FREE_BYTES, free / 2));
  const timer = setInterval(() => {
    if (spaceAt(folder).free >= kept) return;
    clearInterval(timer);
    onLow();
  }, POLL_MS);
  return () => clearInterval(timer);
}

export function isDiskFull(folder: string): boolean {
  const { free, floor } = spaceAt(folder);
  return free < floor;
}

/** All names below the folder where a jailed program may write; with `known` only the topmost that are not among them. */
export async function writableNames(
  root: string,
  { known, closed: alsoClosed = [] }: { known?: ReadonlySet<string>; closed?: readonly string[] } = {},
): Promise<Set<string>> {
  const names = new Set<string>();
  const closed = new Set([...immutableRelPaths(), ...alsoClosed]);
  const waiting = [""];
  for (let folder = waiting.pop(); folder !== undefined; folder = waiting.pop()) {
    try {
      for await (const entry of await opendir(join(root, folder), { bufferSize: 1000 })) {
        const path = folder ? `${folder}/${entry.name}` : entry.name;
        if (closed.has(path)) continue;
        if (!known?.has(path)) names.add(path);
        if (entry.isDirectory() && (!known || known.has(path))) waiting.push(path);
      }
    } catch (error) {
      if (errorCode(error) !== "ENOENT") reportCaught("sandbox-disk", errorCode(error));
    }
  }
  return names;
}

/** What became of the names that a program had filled the disk with. */
export function diskNote(root: string, written: Iterable<string>): string {
  const left = [...written].filter((path) => lstatSync(join(root, path), { throwIfNoEntry: false }));
  const said = "\n[sandbox] stopped: the command was filling the disk.";
  if (left.length === 0) return `${said} What it had written was removed.`;
  return `${said} ${left.length} of the files or folders it had written could not be removed, such as ${left[0]}.`;
}

function spaceAt(folder: string): { free: number; floor: number } {
  const { bavail, blocks, bsize } = statfsSync(folder);
  return { free: bavail * bsize, floor: Math.min(FLOOR_BYTES, blocks * bsize * FLOOR_SHARE) };
}

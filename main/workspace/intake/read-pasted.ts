/** How large pasted files may be: 200 MB each and 1 GB together. Larger ones, and folders, have to be dragged. */
import { readFile, stat } from "node:fs/promises";
import { basename } from "node:path";

/** Larger files are dragged, which sends them from the disk. */
const PASTE_MAX_BYTES = 200 * 1024 ** 2;
/** They all lie in memory at once, here and in the window. */
const PASTE_MAX_TOTAL_BYTES = 1024 ** 3;

export type PastedFiles = { files: { name: string; bytes: Uint8Array }[]; note?: string };

/** The copied files with a note on those that stay out. */
export async function readPasted(paths: readonly string[]): Promise<PastedFiles> {
  const files: PastedFiles["files"] = [];
  const skipped: string[] = [];
  let total = 0;
  for (const path of paths) {
    const name = basename(path);
    try {
      const found = await stat(path);
      if (!found.isFile()) skipped.push(`${name} (folder — drag folders instead)`);
      else if (found.size > PASTE_MAX_BYTES) skipped.push(`${name} (over 200 MB — drag it instead)`);
      else if (total + found.size > PASTE_MAX_TOTAL_BYTES)
        skipped.push(`${name} (over 1 GB together — drag it instead)`);
      else {
        files.push({ name, bytes: await readFile(path) });
        total += found.size;
      }
    } catch {
      skipped.push(name);
    }
  }
  return { files, ...(skipped.length > 0 && { note: `Skipped: ${skipped.join(", ")}` }) };
}

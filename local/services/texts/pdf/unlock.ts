/*
 * Has a script write the opened PDF into a work folder, and uploads it from there. The script's
 * exit code decides whether that happens or which error callers get.
 */
import { createReadStream } from "node:fs";
import { join } from "node:path";
import { HttpError } from "../../http";
import type { Objects } from "../../storage/objects";
import { runScript } from "../programs/run-program";
import { withCopy } from "../programs/work-copy";

/** Stores a readable copy of a locked PDF under another key. */
export async function unlockPdf(
  objects: Objects,
  { storageKey, targetKey, password }: { storageKey: string; targetKey: string; password: string },
): Promise<void> {
  await withCopy(objects, storageKey, async (source, folder) => {
    const target = join(folder, "open.pdf");
    // The password goes through standard input, since arguments can show up in the system's list
    // of processes.
    const { code } = await runScript("pdf/unlock-pdf.py", [], { input: JSON.stringify({ source, target, password }) });
    if (code === 3) throw new HttpError(422, "The file is not locked.", "not_locked");
    if (code === 4) throw new HttpError(422, "The password is wrong.", "wrong_password");
    // Past this line the script has succeeded, so a failed run stores nothing under `targetKey`.
    if (code !== 0) throw new HttpError(422, "The file cannot be unlocked here.", "unsupported");
    await objects.put(targetKey, createReadStream(target), "application/pdf");
  });
}

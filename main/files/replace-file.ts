/** Replaces a file in one step: whatever fails, the old one or the new one is there, and whole. */
import { randomBytes } from "node:crypto";
import { open, rename, rm, writeFile } from "node:fs/promises";
import { basename, dirname, join } from "node:path";

/** For a file that isn't whole yet, under a name that nobody else writes to. */
export const placeBeside = (path: string): string =>
  join(dirname(path), `.${basename(path).slice(0, 60)}.${randomBytes(4).toString("hex")}.part`);

/**
 * Writes beside the file and then takes its place, so that a failure leaves the earlier file as it was. What must outlive
 * a power cut has to be down on the disk by then: else the new name may be left with nothing in it.
 */
export async function replaceFile(
  path: string,
  content: Uint8Array | ((beside: string) => Promise<unknown>),
): Promise<void> {
  const beside = placeBeside(path);
  try {
    await (typeof content === "function" ? content(beside) : writeFile(beside, content, { flag: "wx", flush: true }));
    await rename(beside, path);
  } catch (error) {
    await rm(beside, { force: true }).catch(() => undefined);
    throw error;
  }
}

/** For a file that another step has written: down to the disk before it takes its place. */
export async function flushFile(path: string): Promise<void> {
  const file = await open(path, "r+");
  await file.sync().finally(() => file.close());
}

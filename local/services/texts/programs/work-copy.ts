/** Gives a program its own passing copy of a stored document, which is deleted when the program is done. */
import { createWriteStream } from "node:fs";
import { rm } from "node:fs/promises";
import { dirname, extname, join } from "node:path";
import { pipeline } from "node:stream/promises";
import type { Objects } from "../../storage/objects";
import { refuse } from "./problems";
import { fileOwner } from "./run-program";

/** The matter or client that a stored file belongs to. */
export const ownerOf = (key: string): string => dirname(dirname(key));

/** Programs want a file of their own, under a name with the right ending. */
export async function withCopy<Result>(
  objects: Objects,
  key: string,
  work: (path: string, folder: string) => Promise<Result>,
): Promise<Result> {
  if (!(await objects.find(key))) refuse("not_found");
  const folder = await objects.workFolder();
  try {
    const path = join(folder, `source${/^\.\w{1,8}$/.exec(extname(key))?.[0].toLowerCase() ?? ""}`);
    await pipeline(objects.read(key), createWriteStream(path));
    return await fileOwner.run(ownerOf(key), () => work(path, folder));
  } finally {
    await rm(folder, { recursive: true, force: true });
  }
}

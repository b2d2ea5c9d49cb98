import { createHash } from "node:crypto";
import { createReadStream } from "node:fs";
import { stat } from "node:fs/promises";
import { pipeline } from "node:stream/promises";
import { errorCode } from "../../shared/reports";

export const hashBytes = (bytes: Uint8Array): string => createHash("sha256").update(bytes).digest("hex");

/** The SHA-256 of a file of any size, in lower-case hexadecimal. */
export const hashFile = async (path: string): Promise<string> => (await measureFile(path)).hash;

export const hashFileIfThere = (path: string): Promise<string | undefined> =>
  hashFile(path).catch((error: unknown) => {
    if (errorCode(error) !== "ENOENT") throw error;
    return undefined;
  });

/** The hash, and the size of just what was hashed. */
export async function measureFile(path: string): Promise<{ hash: string; sizeBytes: number }> {
  // Reading from a named pipe would never end.
  if (!(await stat(path)).isFile()) throw new Error("Only a file has a hash");
  const hash = createHash("sha256");
  const content = createReadStream(path);
  await pipeline(content, hash);
  return { hash: hash.digest("hex"), sizeBytes: content.bytesRead };
}

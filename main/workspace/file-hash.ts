import { createHash } from "node:crypto";
import { createReadStream } from "node:fs";
import { stat } from "node:fs/promises";
import { pipeline } from "node:stream/promises";

export const hashBytes = (bytes: Uint8Array): string => createHash("sha256").update(bytes).digest("hex");

/** The SHA-256 of a file of any size, in lower-case hexadecimal. */
export async function hashFile(path: string): Promise<string> {
  // Reading from a named pipe would never end.
  if (!(await stat(path)).isFile()) throw new Error("Only a file has a hash");
  const hash = createHash("sha256");
  await pipeline(createReadStream(path), hash);
  return hash.digest("hex");
}

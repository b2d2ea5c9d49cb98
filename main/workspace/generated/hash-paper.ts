import { statSync } from "node:fs";
import { MAX_UPLOAD_BYTES } from "../../../shared/upload-rules";
import { hashFileIfThere } from "../file-hash";

/**
 * Whether the firm takes no file so large. A program can make one that is larger than the disk and takes no room there:
 * reading it would keep this computer busy for hours.
 */
export const isOversize = (sizeBytes: number): boolean => sizeBytes > MAX_UPLOAD_BYTES;

/** None for a file that is gone, or too large for the firm. */
export async function hashPaper(path: string): Promise<string | undefined> {
  const found = statSync(path, { throwIfNoEntry: false });
  return found && !isOversize(found.size) ? hashFileIfThere(path) : undefined;
}

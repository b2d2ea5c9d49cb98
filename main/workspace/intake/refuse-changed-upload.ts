/** Refuses the upload of a picked file that somebody saves into meanwhile, so that no document mixes two versions. */
import { stat } from "node:fs/promises";

export function createSteadyUploads() {
  /** How a file that goes up in parts looked at its first one. */
  const begun = new Map<string, string>();

  /** `part` names the first byte, and the size that the file had when it was checked and its parts were laid out. */
  return async <T>(path: string, part: { start: number; fileSize: number }, send: () => Promise<T>) => {
    const { size, look } = await lookAt(path);
    if (part.start === 0) begun.set(path, look);
    if (size !== part.fileSize || look !== begun.get(path)) throw changed();
    const answer = await send();
    if ((await lookAt(path)).look !== look) throw changed();
    return answer;
  };
}

/** Another attempt would send other words than those that were chosen and compared. */
export class ChangedFileError extends Error {
  override name = "ChangedFileError";
}
const changed = () => new ChangedFileError("This file was changed while it was uploading — choose it again.");

async function lookAt(path: string): Promise<{ size: number; look: string }> {
  const found = await stat(path, { bigint: true }).catch(() => undefined);
  if (!found) throw new Error("This file can't be read any more. Is it still there, and its drive connected?");
  const { size, mtimeNs, ino } = found;
  return { size: Number(size), look: `${ino} ${size} ${mtimeNs}` };
}

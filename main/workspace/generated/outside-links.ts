/**
 * Takes out of the assistant's Word files what they would load from elsewhere when somebody opens them: a document that it
 * read may have asked for a picture whose address tells what stands in the matter. People's own files stay as they are.
 */
import { readFile, stat } from "node:fs/promises";
import { withoutOutsideLinks } from "../../../shared/outside-links";
import { errName, type ReportCaught } from "../../../shared/reports";
import { replaceFile } from "../../files/replace-file";
import { hashBytes } from "../file-hash";
import type { TurnProvenance } from "../turns/written-by-chat";
import type { HostWrites } from "./host-writes";
import { isOpenElsewhere } from "./open-elsewhere";

/** A larger one would hold up the process; the firm's own check warns of it. */
const MAX_BYTES = 30_000_000;

export function createLinkRemover({
  beginCompletion,
  hostWrites,
  reportCaught,
}: Pick<TurnProvenance, "beginCompletion"> & { hostWrites: HostWrites; reportCaught: ReportCaught }) {
  /** True when the file is another one now. It has to happen before the file is sent: both sides compare its hash. */
  return async (matterId: string, path: string, absPath: string): Promise<boolean> => {
    if (!/\.docx$/i.test(path) || isOpenElsewhere(absPath)) return false;
    const end = await beginCompletion(matterId, path);
    if (!end) return false;
    try {
      const before = await stat(absPath);
      if (before.size > MAX_BYTES) return false;
      const safe = withoutOutsideLinks((await readFile(absPath)).slice().buffer);
      if ("refused" in safe || safe.dropped === 0) return false;
      const now = await stat(absPath);
      // Still being written: it is looked at again when that is done.
      if (now.size !== before.size || now.mtimeMs !== before.mtimeMs) return false;
      const bytes = new Uint8Array(safe.bytes);
      hostWrites.expect(matterId, path, hashBytes(bytes));
      await replaceFile(absPath, bytes);
      reportCaught("workproduct-outside-links", "taken-out", { matterId, count: String(safe.dropped) });
      return true;
    } catch (error) {
      // No Word file, or one that is locked: the firm's own check looks at what is sent.
      reportCaught("workproduct-outside-links", errName(error), { matterId });
      return false;
    } finally {
      await end();
    }
  };
}

export type RemoveOutsideLinks = ReturnType<typeof createLinkRemover>;

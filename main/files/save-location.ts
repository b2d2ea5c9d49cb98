/** Remembers the folder that was last saved to, and suggests it while it answers. */
import { readFileSync, writeFileSync } from "node:fs";
import { access } from "node:fs/promises";
import { dirname, isAbsolute, join } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import { errorCode } from "../../shared/reports";

/** An unplugged network drive may take minutes to say no. */
export const PROBE_TIMEOUT_MS = 1_500;

export type SaveLocation = ReturnType<typeof createSaveLocation>;

/**
 * The store file is read once, at the first need, and from then on memory decides: a change made
 * to the file by others isn't noticed by this instance.
 */
export function createSaveLocation(options: {
  storeFile: string;
  fallbackDir: string;
  probeTimeoutMs?: number;
  onError: (code: string) => void;
}) {
  const { storeFile, fallbackDir, probeTimeoutMs = PROBE_TIMEOUT_MS, onError } = options;
  /** Undefined until it has been read, null when there is none. */
  let folder: string | null | undefined;

  const remembered = (): string | null => {
    if (folder === undefined) folder = readFolder(storeFile);
    return folder;
  };

  return {
    async defaultPathFor(fileName: string): Promise<string> {
      const last = remembered();
      // With no remembered folder the fallback is taken at once, without a probe. The fallback
      // itself isn't probed.
      return join(last && (await answers(last, probeTimeoutMs)) ? last : fallbackDir, fileName);
    },

    remember(savedPath: string): void {
      // Saving to the same folder again writes nothing.
      if (!isAbsolute(savedPath) || dirname(savedPath) === remembered()) return;
      // Set before the write, so that a failed write loses the folder only for the next start.
      folder = dirname(savedPath);
      try {
        writeFileSync(storeFile, JSON.stringify({ dir: folder }), { mode: 0o600 });
      } catch (error) {
        onError(errorCode(error));
      }
    },
  };
}

function readFolder(storeFile: string): string | null {
  try {
    const { dir } = JSON.parse(readFileSync(storeFile, "utf8"));
    // Valid JSON may still hold something else, such as a number or a relative path; that counts
    // as none, like a missing or broken file.
    return typeof dir === "string" && isAbsolute(dir) ? dir : null;
  } catch {
    return null;
  }
}

function answers(folder: string, limitMs: number): Promise<boolean> {
  // Both outcomes become a boolean, so a probe that fails after the time limit can't surface as an
  // unhandled rejection.
  const probe = access(folder).then(
    () => true,
    () => false,
  );
  // The slower one isn't cancelled; `ref: false` keeps the timer from holding the process open.
  return Promise.race([probe, pause(limitMs, false, { ref: false })]);
}

/** The generated files that could not be saved for the firm, and the way to try again. */
import type { GeneratedFileEntry } from "../../bridge/records";

export type WorkProductSyncFailure = {
  matterId: string;
  relativePath: string;
  fileName: string;
  message: string;
  failedAt: number;
  emptyBody?: true;
  brokenRender?: true;
};
type Retrier = (matterId: string, file: GeneratedFileEntry) => Promise<void>;

export function createSyncFailures() {
  const failures = new Map<string, { failure: WorkProductSyncFailure; file: GeneratedFileEntry }>();
  /** One list for each matter until something changes, so that a screen draws anew only then. */
  const lists = new Map<string, readonly WorkProductSyncFailure[]>();
  const listeners = new Set<() => void>();
  let retrier: Retrier | undefined;
  const keyOf = (matterId: string, path: string) => `${matterId}:${path}`;
  const changed = () => {
    lists.clear();
    for (const listener of listeners) listener();
  };

  return {
    markSyncFailed(failure: WorkProductSyncFailure, file: GeneratedFileEntry): void {
      failures.set(keyOf(failure.matterId, failure.relativePath), { failure, file });
      changed();
    },
    /** With the hash of a content, only what became of that one. */
    clearSyncFailure(matterId: string, path: string, hash?: string): void {
      const key = keyOf(matterId, path);
      if (hash !== undefined && failures.get(key)?.file.hash !== hash) return;
      if (failures.delete(key)) changed();
    },
    /** One at a time: that of the matter on the screen. */
    registerSyncRetrier(next: Retrier): () => void {
      retrier = next;
      return () => {
        if (retrier === next) retrier = undefined;
      };
    },
    platform: {
      subscribe(listener: () => void): () => void {
        listeners.add(listener);
        return () => void listeners.delete(listener);
      },
      /** The newest first. */
      getFailures(matterId: string): readonly WorkProductSyncFailure[] {
        const known = lists.get(matterId);
        if (known) return known;
        const list = [...failures.values()]
          .map(({ failure }) => failure)
          .filter((failure) => failure.matterId === matterId)
          .sort((a, b) => b.failedAt - a.failedAt);
        lists.set(matterId, list);
        return list;
      },
      async retry(matterId: string, path: string): Promise<void> {
        const found = failures.get(keyOf(matterId, path));
        if (found) await retrier?.(matterId, found.file);
      },
    },
  };
}

export const syncFailures = createSyncFailures();
export const workProductSyncPlatform = syncFailures.platform;

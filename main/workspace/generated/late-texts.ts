/**
 * Lets a paper go after five seconds when its checks lack texts of the matter, and has it checked again once they
 * are here.
 */
import { setTimeout as pause } from "node:timers/promises";
import type { MatterTexts } from "../mirror/missing-texts";

/** A paper is not held back for longer: it goes to the firm with a note that its check waits. */
const SHORT_WAIT_MS = 5_000;
const LOOK_AGAIN_MS = 15_000;

export function createLateTexts({
  textsOf,
  recheck,
  lookAgainMs = LOOK_AGAIN_MS,
}: {
  textsOf: (matterId: string) => Pick<MatterTexts, "complete">;
  recheck: (matterId: string, paths: string[]) => void;
  lookAgainMs?: number;
}) {
  const waiting = new Map<string, Set<string>>();

  async function follow(matterId: string, papers: Set<string>): Promise<void> {
    while (waiting.get(matterId) === papers) {
      await pause(lookAgainMs, undefined, { ref: false });
      if (waiting.get(matterId) !== papers) return;
      // Without a connection nothing arrives either.
      const missing = await textsOf(matterId)
        .complete(new AbortController().signal)
        .catch(() => undefined);
      if (missing?.length !== 0 || waiting.get(matterId) !== papers) continue;
      waiting.delete(matterId);
      recheck(matterId, [...papers]);
    }
  }

  return {
    findUnread: (matterId: string) => textsOf(matterId).complete(AbortSignal.timeout(SHORT_WAIT_MS)),

    waitFor(matterId: string, path: string): void {
      const known = waiting.get(matterId);
      if (known) return void known.add(path);
      const papers = new Set([path]);
      waiting.set(matterId, papers);
      void follow(matterId, papers);
    },

    /** Nobody looks at the matter any more. Its papers are checked when it is opened again. */
    forget: (matterId: string): boolean => waiting.delete(matterId),
  };
}

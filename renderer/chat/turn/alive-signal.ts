/** Tells the backend once a minute that a reply is still written, and at once when it waits for the user's answer. */
import { errKind } from "../../kit/errors";
import type { MessageId, TurnWriters } from "./turn-writers";

export const LIVENESS_BUMP_INTERVAL_MS = 60_000;

export function createLiveness(markAlive: TurnWriters["markAlive"], report: (reason: string) => void) {
  let lastAt = 0;
  let isOver = false;
  let hasFailed = false;
  return {
    /** At most once a minute, but at once when a question opens or closes. */
    async bump(id: MessageId, awaitingUser?: boolean): Promise<void> {
      if (isOver) return;
      if (awaitingUser === undefined && Date.now() - lastAt < LIVENESS_BUMP_INTERVAL_MS) return;
      lastAt = Date.now();
      try {
        const { live } = await markAlive({
          assistantMessageId: id,
          ...(awaitingUser === undefined ? {} : { awaitingUser }),
        });
        if (!live) isOver = true;
      } catch (error) {
        if (!hasFailed) report(`alive-bump-failed:${errKind(error)}`);
        hasFailed = true;
      }
    },
    end(): void {
      isOver = true;
    },
  };
}

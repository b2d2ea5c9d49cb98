/** Accompanies one turn from its start to its end, so that whatever it writes can be traced to it. */
import type { QueryUpdate } from "../../../shared/chat";
import type { createOpenTurns } from "./open-turns";
import type { TurnProvenance } from "./written-by-chat";
import type { createDeskAttribution } from "./written-by-desk-chat";

export type FollowedTurn = {
  note: (update: QueryUpdate) => void;
  settle: () => Promise<void>;
};

type TurnPlace = { conversationId: string; matterId?: string; organizationId?: string };

export const createTurnFollower =
  (
    turns: TurnProvenance,
    desk: ReturnType<typeof createDeskAttribution>,
    openTurns: ReturnType<typeof createOpenTurns>,
  ) =>
  ({ conversationId, matterId, organizationId }: TurnPlace): FollowedTurn => {
    // A turn without a matter belongs to the Desk. beforeTurn has to run before the turn writes
    // anything; its result waits here until settle hands it to recordTurn.
    if (!matterId) {
      const before = organizationId ? desk.beforeTurn(organizationId) : undefined;
      return { note: () => undefined, settle: () => desk.recordTurn(organizationId ?? "", conversationId, before) };
    }
    const turn = turns.beginTurn(matterId, conversationId);
    // Not waited for: the store's failures are caught and reported inside, so a slow or full disk
    // does not hold up the turn.
    void openTurns.begin(matterId, conversationId);
    const end = () => openTurns.end(matterId, conversationId);
    // Nothing is noted for such a turn, but its entry on disk must still go, or the next start
    // would take it for one that was cut short.
    if (!turn) return { note: () => undefined, settle: end };
    return {
      note(update) {
        if (update.type === "tool-call-start") {
          turns.recordToolTouch(turn, update.toolName, update.toolInput);
        } else if (update.type === "tool-result") {
          turns.recordToolResult(turn, update.toolName, update.result);
        }
      },
      // Only now is it known on disk what the turn wrote.
      settle: () => turns.settleTurn(turn).then(end),
    };
  };

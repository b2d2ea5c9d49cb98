/** Makes the next request fit the model's window and the gateway's limits, with the mildest means that do. */
import { shedForByteBudget } from "../history/byte-budget";
import { compactState } from "../history/compaction";
import { needsCompaction, unreadCutTarget } from "../history/compaction-due";
import { type SizeRejection, statedWindow } from "../history/conversation-too-long";
import { forgetEarliestTurns, KEPT_SHARE } from "../history/drop-oldest-messages";
import { estimateContextTokens } from "../history/estimate";
import { say, type Turn, type Updates } from "./turn";

const MIB = 1024 * 1024;

export async function* fitHistory(turn: Turn): Updates {
  const { state, config, run } = turn;
  const unreadTargetTokens = unreadCutTarget(config, run);
  const means = [
    () => compactState(state),
    () => forgetEarliestTurns(state, config, turn.opening),
    () => compactState(state, { keepRecentImageTurns: 0 }),
    () => compactState(state, { keepRecentImageTurns: 0, unreadTargetTokens }),
  ];
  for (const shrink of means) {
    const update = needsCompaction(state, config) && shrink();
    if (update) yield update;
  }
  if (needsCompaction(state, config)) {
    say(
      turn,
      "user",
      "[System: Context window is nearly full even after compaction. Answer the user's question with what you have now. Be concise.]",
    );
  }
  const shed = shedForByteBudget(state, config);
  if (shed) yield shed;
}

/** The window is smaller than was thought: from now on the history is kept within it, without another refusal. */
export function learnWindow({ config }: Turn, refusal: string): void {
  const tokens = statedWindow(refusal);
  if (tokens === undefined || tokens >= config.maxContextTokens) return;
  config.provenContextTokens = tokens;
  config.maxContextTokens = tokens;
  config.onSmallerWindow?.(tokens);
}

/** After a refusal for its size the request has to become clearly smaller, whatever our own measure says. */
export async function* shrinkAfterRejection({ state, config, run, opening }: Turn, rejection: SizeRejection): Updates {
  if (rejection === "request_too_large") {
    const shed = shedForByteBudget(state, config, { imageBudget: 5 * MIB, totalBudget: 14 * MIB });
    if (shed) yield shed;
    yield compactState(state);
    return;
  }
  const clearlySmaller = Math.floor(estimateContextTokens(state.messages) * 0.8);
  const unreadTargetTokens = Math.min(unreadCutTarget(config, run), clearlySmaller);
  yield compactState(state, { keepRecentImageTurns: 0, unreadTargetTokens });
  // A conversation of plain text has nothing to stub: without this, its every further message would be refused.
  const isStillLarge = estimateContextTokens(state.messages) > clearlySmaller;
  const forgotten = isStillLarge && forgetEarliestTurns(state, config, opening, KEPT_SHARE);
  if (forgotten) yield forgotten;
}

/**
 * When the oldest messages of a long conversation are forgotten, and how many. Otherwise the newest documents would be
 * dropped unread, and in the end no message be answered.
 */
import type { EngineMessage, QueryConfig, QueryState, QueryUpdate } from "../conversation";
import { estimateContextTokens } from "./estimate";

/** Earlier turns may take this share of what fits; beyond it they are cut back to the smaller one in one go. */
const MOST_SHARE = 0.5;
export const KEPT_SHARE = 0.25;

const NOTE: EngineMessage = {
  role: "user",
  content:
    "[System: The beginning of this conversation was set aside to free context; its newer part follows. The matter's files are unchanged: read them again, or ask the user, when you need something from before.]",
};

/** Touches nothing from `opening` on, the message that the running turn answers. */
export function forgetEarliestTurns(
  state: QueryState,
  config: QueryConfig,
  opening: EngineMessage | undefined,
  mostShare = MOST_SHARE,
): Extract<QueryUpdate, { type: "compaction" }> | undefined {
  const fitting = config.maxContextTokens * config.compactionThreshold;
  const earlier = state.messages.slice(0, Math.max(0, opening ? state.messages.indexOf(opening) : 0));
  let tokens = estimateContextTokens(earlier);
  if (tokens <= fitting * mostShare) return undefined;

  let forgotten = 0;
  // What was said last is what the next message most likely speaks of: it may take the whole share.
  const latest = earlier.findLastIndex((_, index) => opensTurn(earlier, index));
  for (const message of earlier) {
    const share = forgotten === latest ? mostShare : KEPT_SHARE;
    if (tokens <= fitting * share && opensTurn(earlier, forgotten)) break;
    tokens -= estimateContextTokens([message]);
    forgotten++;
  }
  const before = estimateContextTokens(state.messages);
  state.messages = [NOTE, ...state.messages.slice(forgotten)];
  return { type: "compaction", strategy: "micro", tokensFreed: before - estimateContextTokens(state.messages) };
}

/** Only there can a history begin: anywhere else a result could lose its call. */
function opensTurn(messages: readonly EngineMessage[], index: number): boolean {
  const isText = (message?: EngineMessage) => typeof message?.content === "string";
  return messages[index]?.role === "user" && isText(messages[index]) && isText(messages[index - 1]);
}

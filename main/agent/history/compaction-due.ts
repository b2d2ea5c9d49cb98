/**
 * When a conversation has grown so long that it is shortened: at a share of the model's window, by the provider's own
 * count.
 */
import type { QueryConfig, QueryRun, QueryState } from "../conversation";
import { estimateContextTokens } from "./estimate";

/** The provider's own count of the last request, brought up to date by our estimate of what has changed since. */
export function windowTokens({ messages, lastCounted }: Pick<QueryState, "messages" | "lastCounted">): number {
  const estimate = estimateContextTokens(messages);
  if (!lastCounted) return estimate;
  const { tokens, estimate: before } = lastCounted;
  const now = estimate >= before ? tokens + estimate - before : tokens * (estimate / before);
  return Math.max(estimate, Math.round(now));
}

export function needsCompaction(state: QueryState, config: QueryConfig): boolean {
  return windowTokens(state) > config.maxContextTokens * config.compactionThreshold;
}

/** How far results that the model has not read yet may fill the window, by the tokens it really counts. */
export function unreadCutTarget(config: QueryConfig, run: QueryRun): number {
  return Math.floor((config.maxContextTokens * config.compactionThreshold) / Math.max(1, run.inputCalibration));
}

/** What ends a run before its next model call: the user's stop, a full context window, or too many steps. */
import type { StopHook } from "../conversation";
import { windowTokens } from "../history/compaction-due";

/** So many steps a turn may take. */
export const DEFAULT_MAX_TURNS = 200;
const FULL_SHARE = 0.95;
const WARNING_SHARE = 0.8;

/** Ends a run the user stopped. */
export const abortHook = (): StopHook => ({
  name: "user-abort",
  check: (state) => ({ shouldStop: state.abortController.signal.aborted, reason: "User aborted" }),
});

/** Ends a run whose history stays too large after compaction had its one chance. */
export const tokenBudgetHook = (): StopHook => ({
  name: "token-budget",
  check(state, { maxContextTokens }, run) {
    const estimate = windowTokens(state);
    const isFull = estimate > maxContextTokens * FULL_SHARE;
    const hadItsChance = run.tokenBudgetDeferred;
    run.tokenBudgetDeferred = isFull;
    const reason = `Context window full after compaction (${estimate}/${maxContextTokens})`;
    return { shouldStop: isFull && hadItsChance, reason };
  },
});

/** Ends a run that made too many model calls, and tells the model once when the end comes near. */
export const maxTurnsHook = (maxTurns?: number): StopHook => ({
  name: "max-turns",
  check(state, config, run) {
    const limit = maxTurns ?? config.maxTurns;
    if (run.turnCount >= limit) return { shouldStop: true, reason: `Reached maximum turns (${limit})` };
    if (!run.maxTurnsNudgeSent && run.turnCount >= limit * WARNING_SHARE) {
      run.maxTurnsNudgeSent = true;
      const content = `[System: You've used ${run.turnCount} of ${limit} available steps. Answer the user's original question with what you've gathered so far. If critical information is still missing, make one focused tool call, then answer.]`;
      state.messages.push({ role: "user", content });
    }
    return { shouldStop: false };
  },
});

/** Ends a run by the first rule that says so, with words that tell the user what to do next. */
import { ACCOUNT_CAUSE_BUDGET, missingDocuments } from "../run-rules/numbered-requests";
import { assessList, type Ending, type Turn } from "./turn";

const EXPLANATIONS: Record<string, string> = {
  "max-turns":
    "I've done a lot of research but reached my step limit for this turn. Send a follow-up message and I'll continue where I left off.",
  "token-budget":
    "I've reached the context limit for this turn. Send a follow-up message — I'll compact my notes and continue.",
};

export function endByStopHook(turn: Turn): Ending | undefined {
  const { state, config, run } = turn;
  for (const hook of config.stopHooks) {
    const { shouldStop, reason } = hook.check(state, config, run);
    if (!shouldStop) continue;
    const stopReason = reason ?? hook.name;
    // Whoever stopped the work needs no words about it, and no account of what is missing.
    if (hook.name === "user-abort") return { stopReason };
    const explanation = EXPLANATIONS[hook.name] ?? `Stopped: ${stopReason}`;
    return { stopReason, note: explanation + missingDocuments(assessList(turn), ACCOUNT_CAUSE_BUDGET) };
  }
  return undefined;
}

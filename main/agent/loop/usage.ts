/** Counts what a model call used, and learns from it how far our estimate is off. */
import type { QueryUpdate } from "../conversation";
import { estimateContextTokens } from "../history/estimate";
import type { ModelOutcome } from "../model";
import { hashString } from "../run-rules/hash";
import type { Turn } from "./turn";

/**
 * Upper bound of the factor by which `outputCeiling` multiplies its estimate of the input; the
 * lower bound is 1, so a call that used less than estimated never shrinks the estimate.
 */
const MAX_INPUT_CALIBRATION = 3;

/**
 * Called before the reply joins the history, so the estimate taken here covers the messages that
 * the call was built from.
 */
export function recordUsage(turn: Turn, outcome: ModelOutcome): QueryUpdate {
  const { state, run } = turn;
  const { inputTokens = 0, outputTokens = 0, cost: providerCost } = outcome.usage ?? {};
  const { tokens } = state;
  tokens.inputUsed += inputTokens;
  tokens.outputUsed += outputTokens;
  tokens.providerCostUsed += providerCost ?? 0;
  // A count of zero or none leaves the last known pair and the calibration as they were.
  if (inputTokens > 0) state.lastCounted = { tokens: inputTokens, estimate: estimateContextTokens(state.messages) };
  if (inputTokens > 0 && run.lastCallEstimate > 0) {
    // With an estimate of 10,000 tokens, a count of 14,000 gives 1.4, 8,000 gives 1 and 50,000
    // gives 3. Each call replaces the factor; nothing is averaged.
    run.inputCalibration = Math.min(MAX_INPUT_CALIBRATION, Math.max(1, inputTokens / run.lastCallEstimate));
  }
  logUsage(turn, outcome);
  return {
    type: "cost",
    inputTokens,
    outputTokens,
    totalInputTokens: tokens.inputUsed,
    totalOutputTokens: tokens.outputUsed,
    ...(providerCost !== undefined && { providerCost }),
    ...(tokens.providerCostUsed > 0 && { totalProviderCost: tokens.providerCostUsed }),
  };
}

function logUsage({ state, model, run }: Turn, { toolCalls, usage = {} }: ModelOutcome): void {
  const called = toolCalls.map(({ toolName }) => toolName).join(",") || "none";
  const used = `turn ${run.turnCount}: in ${usage.inputTokens ?? 0}, out ${usage.outputTokens ?? 0}, tools called: ${called}`;
  if (model.provider !== "anthropic") {
    console.log(`[chat] ${used} (non-anthropic provider)`);
    return;
  }
  // A changed hash explains a cache that was written again: the tools stand at its very beginning.
  const names = [...state.tools.keys()];
  // The names go in twice, sorted and as they stand, so a mere change of order alters the hash
  // too: `a|b|a|b` becomes `a|b|b|a`.
  const hash = hashString(`${names.toSorted().join("|")}|${names.join("|")}`);
  const cache = `cache write ${usage.cacheWriteTokens ?? 0}, read ${usage.cacheReadTokens ?? 0}`;
  console.log(`[chat] ${used} (anthropic-wire: ${cache}, tools ${hash}, ${names.length} tools)`);
}

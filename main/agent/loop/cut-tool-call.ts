/** A tool call that hit the output ceiling while it was being written: it never runs, and the model is told to write less. */
import { OUTPUT_TRUNCATED_NOTE, truncationNudge } from "../run-rules/cut-reply";
import type { Reply } from "./model-call";
import { NEXT_STEP, say, type Turn, type Updates, type Verdict, warn } from "./turn";

const TRUNCATION_CYCLE_CAP = 5;
const DISCARDED = "Cut off at the per-step output limit — the call was discarded; retrying in smaller sections.";

/**
 * Returns undefined when nothing was cut, and also when finished calls came with the cut one, so
 * that the caller goes on with the reply.
 */
export async function* handleCutToolCall(turn: Turn, reply: Reply): Updates<Verdict | undefined> {
  const { text, calls, cutCalls, composing } = reply;
  // A call that was begun but never came out as a call counts as cut only if the reply holds
  // nothing else.
  const wasComposing = calls.length === 0 && text.trim() === "" && composing !== undefined;
  if (!reply.hitCeiling || (cutCalls.length === 0 && !wasComposing)) return undefined;

  const toolName = cutCalls[0]?.toolName ?? composing ?? "tool";
  warn(turn, `${toolName} was cut off at the output ceiling`);
  for (const { toolCallId, toolName } of cutCalls) {
    yield { type: "tool-error", toolCallId, toolName, error: DISCARDED, expected: true };
  }
  if (calls.length > 0) {
    countCycle(turn, toolName);
    // The advice travels with the reply here instead of entering the history at once, since the
    // finished calls are still to be dealt with.
    reply.truncationNudge = truncationNudge(toolName);
    return undefined;
  }
  // The first cut may be retried. After that a success since the last one is needed: two cuts in a
  // row end the turn, and so does the cut after five cycles.
  const hasProgress = turn.truncationCycles === 0 || turn.cutToolSuccessesSinceNudge > 0;
  if (turn.truncationCycles >= TRUNCATION_CYCLE_CAP || !hasProgress) {
    return { stopReason: "output_truncated", text, note: OUTPUT_TRUNCATED_NOTE };
  }
  countCycle(turn, toolName);
  if (text.trim() !== "") say(turn, "assistant", text);
  say(turn, "user", truncationNudge(toolName));
  yield { type: "token", content: "" };
  return NEXT_STEP;
}

function countCycle(turn: Turn, toolName: string): void {
  turn.truncationCycles++;
  turn.cutToolName = toolName;
  turn.cutToolSuccessesSinceNudge = 0;
  turn.outputBudgetBoosted = true;
}

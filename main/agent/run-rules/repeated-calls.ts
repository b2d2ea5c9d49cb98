/** A model that makes the very same calls step after step is told so twice, then stopped. */
import { answerCall, type ToolCall } from "../calls/tool-call";
import type { QueryRun, QueryState } from "../conversation";
import { hashString } from "./hash";

const LOOP_THRESHOLD = 3;
/**
 * Must not fall below LOOP_THRESHOLD, or the history could never hold enough steps for a verdict.
 */
const LOOP_WINDOW = 8;
const LOOP_NUDGE_LIMIT = 2;

export type LoopVerdict = { kind: "nudge"; message: string } | { kind: "stop"; text: string };

/** Asked when the step's calls stand in the history and none has run. A stop answers them all. */
export function detectAndHandleToolLoop(
  state: QueryState,
  run: QueryRun,
  calls: readonly ToolCall[],
): LoopVerdict | undefined {
  const first = calls[0];
  if (!first) return undefined;
  run.recentToolCallSignatures = [...run.recentToolCallSignatures, stepSignature(calls)].slice(-LOOP_WINDOW);
  const newest = run.recentToolCallSignatures.slice(-LOOP_THRESHOLD);
  // Only an unbroken run counts: A, A, B, A passes, while B, A, A, A is a loop.
  if (newest.length < LOOP_THRESHOLD || newest.some((signature) => signature !== newest[0])) return undefined;

  run.loopNudgeCount++;
  if (run.loopNudgeCount <= LOOP_NUDGE_LIMIT) {
    // Emptying the history means three more equal steps are needed for the next verdict. One
    // endless loop is thus nudged at steps 3 and 6 and stopped at step 9. The nudge count is not
    // reset here, so a different loop later in the run adds to it.
    run.recentToolCallSignatures = [];
    const tool = first.toolName || "that tool";
    const message = `[System: You've called ${tool} 3 times in a row with the same arguments. Stop calling it. Either act on the data you already have, or stop and ask the user a clarifying question. Do not re-read or re-fetch.]`;
    return { kind: "nudge", message };
  }
  // Model APIs commonly reject a history in which a tool call has no result, so each call gets
  // one.
  for (const call of calls) answerCall(state, call, "Skipped — not executed: the loop guard stopped this turn.");
  const tool = first.toolName || "the same tool";
  const text = `I got stuck calling ${tool} repeatedly without making progress. This usually means the model couldn't decide what to do next. Try rephrasing your request, switching to a different model, or starting a new conversation.`;
  return { kind: "stop", text };
}

/**
 * Sorting makes parallel calls compare equal in whatever order they come.
 */
const stepSignature = (calls: readonly ToolCall[]) =>
  calls
    .map(({ toolName, args }) => `${toolName}:${hashString(JSON.stringify(args))}`)
    .sort()
    .join("|");

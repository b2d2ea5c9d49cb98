/**
 * After how many equal failures of a tool in a row the assistant is told to stop calling it and to finish with what it
 * has.
 */
import type { QueryRun } from "../conversation";
import { hashString } from "./hash";

const TOOL_ERROR_STREAK_THRESHOLD = 3;
const SIGNATURE_CHARS = 200;
const QUOTED_CHARS = 160;
/** So begins what a model reads whose input doesn't fit the tool's form. It names the field, so that another call can work. */
const MISFIT = /^Invalid (?:tool )?input: /;

export function noteToolError(run: QueryRun, toolName: string, error: string): void {
  if (MISFIT.test(error)) return;
  const signature = `${toolName}:${hashString(error.slice(0, SIGNATURE_CHARS))}`;
  const streak = run.toolErrorStreak;
  run.toolErrorStreak =
    streak.signature === signature
      ? { ...streak, count: streak.count + 1, lastError: error, lastTool: toolName }
      : { signature, count: 1, lastError: error, lastTool: toolName };
}

export function noteToolSuccess(run: QueryRun, toolName: string): void {
  if (run.toolErrorStreak.lastTool !== toolName) return;
  run.toolErrorStreak = { ...run.toolErrorStreak, signature: "", count: 0 };
}

/** Due once for each distinct failure, at its third time in a row. */
export function toolErrorStreakNudge(run: QueryRun): string | undefined {
  const { signature, count, nudgedFor, lastError = "", lastTool: tool = "that tool" } = run.toolErrorStreak;
  if (count < TOOL_ERROR_STREAK_THRESHOLD || nudgedFor === signature) return undefined;
  run.toolErrorStreak.nudgedFor = signature;
  return `[System: ${tool} has now failed ${count} times in a row with the same error: "${lastError.slice(0, QUOTED_CHARS)}". Rewording the call will not change that — do not call ${tool} again for this target. Tell the user plainly what you could not read and why, and FINISH the task with what you have: mark the unverifiable authority as unverified in the work product rather than stopping with nothing, and tell the user what they can drop into the matter to let you verify it.]`;
}

/** Tells the makers what went wrong in a turn, by class alone. */
import type { QueryUpdate } from "../../shared/chat";
import { reportCaught } from "../shell/report";
import {
  classifyToolError,
  classifyTurnError,
  invalidInputShape,
  isExpectedDenial,
  toolErrorTags,
} from "./failure-classes";

/** Ends that are the assistant's own failure, not the user's wish. */
const REPORTED_STOPS: ReadonlySet<string> = new Set(["output_truncated", "empty_reply", "contract_incomplete"]);

/**
 * A finished turn with no stop reason, or with "end_turn", passes in silence. Another stop reason
 * is logged to the console, but it reaches reportCaught just when REPORTED_STOPS holds it, so
 * "User aborted" is warned about and goes no further.
 */
export function reportUpdate(update: QueryUpdate): void {
  if (update.type === "error") reportTurnError(update.error);
  if (update.type === "tool-error") reportToolError(update);
  if (update.type === "completed" && update.stopReason && update.stopReason !== "end_turn") {
    console.warn(`[agent] turn ended early: ${update.stopReason}`);
    if (!REPORTED_STOPS.has(update.stopReason)) return;
    reportCaught("agent-turn", `stopped early: ${update.stopReason}`, { turn: String(update.turnCount) });
  }
}

function reportTurnError(error: string): void {
  if (isExpectedDenial(error)) return;
  console.warn(`[agent] turn failed: ${error}`);
  // The raw error text stays in the console line above; what is reported is its class.
  reportCaught("agent-turn", classifyTurnError(error));
}

function reportToolError({ toolName, error, expected }: Extract<QueryUpdate, { type: "tool-error" }>): void {
  console.warn(`[agent] tool ${toolName} failed: ${error}`);
  // An expected error gets no reason, so it ends after the warning, as does one that
  // classifyToolError gives no class.
  const reason = expected ? undefined : classifyToolError(error);
  if (!reason) return;
  if (toolName === "askUser" && reason === "timeout") {
    console.info("[agent-tool] askUser timed out — proceeding on assumption");
    return;
  }
  // For other reasons fields stays undefined, and the spread below then adds no such key.
  const fields = reason === "invalid-input" ? invalidInputShape(error) : undefined;
  reportCaught("agent-tool", reason, { tool: toolName, ...(fields && { fields }), ...toolErrorTags(error) });
}

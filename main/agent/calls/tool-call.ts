/** What a tool call of the model consists of, and the one answer that each must get in the history. */
import { isRecord } from "../../../shared/is-record";
import type { QueryState, ToolImage } from "../conversation";

/** One call that a reply asks for. */
export type ToolCall = {
  toolCallId: string;
  toolName: string;
  /** Always an object: it is sent again with every later request, where anything else is refused. */
  args: Record<string, unknown>;
  /** The model's arguments were no JSON; the call fails without running. */
  isMalformed?: true;
};

/** Whatever shape the model sent, as an object. */
export function coerceToolArgs(input: unknown): Record<string, unknown> {
  if (typeof input === "string") {
    try {
      return coerceToolArgs(JSON.parse(input));
    } catch {
      return {};
    }
  }
  return isRecord(input) ? { ...input } : {};
}

/** Every call of the history needs exactly one answer. */
export function answerCall(state: QueryState, call: ToolCall, content: string, images?: ToolImage[]): void {
  const { toolCallId, toolName } = call;
  const result = { type: "tool-result" as const, toolCallId, toolName, content, ...(images && { images }) };
  state.messages.push({ role: "user", content: [result] });
}

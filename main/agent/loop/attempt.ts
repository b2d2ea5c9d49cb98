/** What one try of a model call has brought so far: all that is left of it when its stream breaks or is cut. */
import type { QueryUpdate } from "../conversation";
import type { ModelStreamPart } from "../model";
import type { BegunCalls } from "./interjection";
import type { Turn } from "./turn";

export type Attempt = {
  /** From the tries before it whose streams broke. */
  carried: string;
  streamed: string;
  begunCalls: BegunCalls;
  composing?: string;
  startedAt: number;
  interrupt: AbortController;
};

export const textSoFar = ({ carried, streamed }: Attempt): string => carried + streamed;

export const isCutByMessage = ({ state }: Turn, { interrupt }: Attempt): boolean =>
  interrupt.signal.aborted && state.pendingInterjection !== undefined;

export function takePart(attempt: Attempt, part: ModelStreamPart): QueryUpdate | undefined {
  switch (part.type) {
    case "text-delta":
      attempt.streamed += part.text;
      return part.text === "" ? undefined : { type: "token", content: part.text };
    case "tool-input-start": {
      const { toolCallId, toolName } = part;
      attempt.composing = toolName;
      attempt.begunCalls.set(toolCallId, { toolName });
      // A question is shown when it is asked, not while it is still being written.
      return toolName === "askUser" ? undefined : { type: "tool-call-start", toolCallId, toolName, toolInput: {} };
    }
    case "tool-call":
      attempt.begunCalls.set(part.toolCallId, { toolName: part.toolName, input: part.input });
      return undefined;
    case "error":
      throw part.error ?? new Error("stream error");
  }
}

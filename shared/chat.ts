/**
 * What one turn of the assistant looks like on its way from the engine to the stored message:
 * the updates the engine yields, the envelope they travel in, and the blocks and events they fold into.
 */

export type QueryUpdate =
  | { type: "token"; content: string }
  | { type: "tool-call-start"; toolCallId: string; toolName: string; toolInput: Record<string, unknown> }
  | { type: "tool-progress"; toolCallId: string; toolName: string; progress: unknown }
  | { type: "tool-result"; toolCallId: string; toolName: string; result: unknown; durationMs: number }
  | { type: "tool-error"; toolCallId: string; toolName: string; error: string; expected?: true }
  | {
      type: "cost";
      inputTokens: number;
      outputTokens: number;
      totalInputTokens: number;
      totalOutputTokens: number;
      providerCost?: number;
      totalProviderCost?: number;
    }
  | { type: "compaction"; strategy: "micro" | "image-bytes"; tokensFreed: number; imagesDropped?: number }
  | { type: "interjected"; partialText: string; note: string; afterCompletion: boolean }
  /** `isRetrying`: the model did not answer, and is asked again. */
  | { type: "model_activity"; reasoning?: string; isRetrying?: true }
  | {
      type: "completed";
      text: string;
      turnCount: number;
      totalInputTokens: number;
      totalOutputTokens: number;
      totalProviderCost?: number;
      stopReason: string;
    }
  | { type: "error"; error: string; stopReason?: string };

/** The host closes every turn with `done`, whatever ended it; the engine never sends one. */
export type AgentUpdate = QueryUpdate | { type: "done" };

/** `number` counts the events of a turn whose reply is stored; they may come out of their order. */
export type AgentEvent = { conversationId: string; turnId?: string; number?: number; update: AgentUpdate };

export type TokenUsage = { inputTokens: number; outputTokens: number };

type ToolCallStatus = "running" | "done" | "error" | "blocked";

/** A question the assistant puts to the person, as the reply's tool row stores it. */
export type AskUserQuestion = {
  question: string;
  header: string;
  options: { label: string; description: string }[];
  multiSelect: boolean;
  kind?: "address";
  prefill?: unknown;
};

export type ContentBlock =
  | { type: "text"; text: string }
  | {
      type: "tool_call";
      id: string;
      toolName: string;
      status: ToolCallStatus;
      label: string;
      detail?: string;
      questions?: AskUserQuestion[];
      answers?: { question: string; answer: string }[];
      memoryProposalId?: string;
      /** Carried only by rows that the backend's own turns wrote. */
      resultId?: string;
    }
  | { type: "document"; path: string; filename: string };

export type ToolEvent =
  | { kind: "call"; id: string; name: string; input: unknown }
  | { kind: "result"; id: string; durationMs: number; exitCode?: number | null; timedOut?: true }
  | { kind: "error"; id: string; error: string }
  | { kind: "truncated"; dropped: number };

/**
 * The model as the engine, the review passes and the scripted models of tests see it: one streamed call
 * that yields its parts as they arrive and returns the outcome. A handle makes a call once; whoever
 * calls it decides about retries.
 */
export interface ModelHandle {
  /** "anthropic" for the Anthropic Messages format; the usage log reads differently for any other. */
  readonly provider: string;
  readonly modelId: string;
  /**
   * The call starts with the first `next()`. It throws when the request is refused, when the stream is cut
   * before its end and when the signal fires. Closing the generator ends the request.
   */
  stream(request: ModelRequest): AsyncGenerator<ModelStreamPart, ModelOutcome, void>;
}

export type ModelRequest = {
  messages: ModelMessage[];
  tools?: ModelTool[];
  maxOutputTokens: number;
  abortSignal?: AbortSignal;
  /** Added to the request as they are. */
  headers?: Record<string, string>;
};

/** `cacheMark` asks the provider to cache the request up to and including this message. */
export type ModelMessage = { cacheMark?: true } & (
  | { role: "system"; content: string }
  | { role: "user"; content: string }
  | { role: "assistant"; content: string | (ModelTextPart | ModelToolCallPart)[] }
  | { role: "tool"; content: ModelToolResultPart[] }
);

export type ModelTextPart = { type: "text"; text: string };

export type ModelToolCallPart = {
  type: "tool-call";
  toolCallId: string;
  toolName: string;
  input: Record<string, unknown>;
};

export type ModelToolResultPart = {
  type: "tool-result";
  toolCallId: string;
  toolName: string;
  output: string | (ModelTextPart | ModelMediaPart)[];
};

export type ModelMediaPart = { type: "media"; mediaType: string /** Base64. */; data: string };

export type ModelTool = { name: string; description: string; inputSchema: Record<string, unknown> };

export type ModelStreamPart =
  | { type: "text-delta"; text: string }
  /** The model begins to write a call's input. */
  | { type: "tool-input-start"; toolCallId: string; toolName: string }
  | { type: "tool-call"; toolCallId: string; toolName: string; input: unknown }
  | { type: "error"; error?: unknown };

export type ModelOutcome = {
  toolCalls: ModelToolCall[];
  /** "stop", "tool-calls", "length" (the output ceiling was hit) or the provider's own word. */
  finishReason?: string;
  usage?: ModelUsage;
};

export type ModelToolCall = {
  /** No other call of the conversation has it. */
  toolCallId: string;
  toolName: string;
  /** An object, unless the call is invalid: then the text as far as it came. */
  input: unknown;
  /** The input ended early or is not JSON. */
  invalid?: true;
};

export type ModelUsage = {
  /** The whole prompt, cached tokens included. */
  inputTokens?: number;
  outputTokens?: number;
  cacheWriteTokens?: number;
  cacheReadTokens?: number;
  /** What the gateway says the call cost, in US dollars. */
  cost?: number;
};

/** A failed call, with what the failure rules read. Any other error serves too, as far as it has these fields. */
export class ModelCallError extends Error {
  override name = "ModelCallError";
  readonly statusCode?: number;
  readonly responseBody?: string;
  readonly type?: string;
  readonly isRetryable?: boolean;
  readonly url?: string;

  constructor(
    message: string,
    details: {
      statusCode?: number;
      responseBody?: string;
      type?: string;
      isRetryable?: boolean;
      url?: string;
      cause?: unknown;
    } = {},
  ) {
    super(message, details.cause === undefined ? undefined : { cause: details.cause });
    this.statusCode = details.statusCode;
    this.responseBody = details.responseBody;
    this.type = details.type;
    this.isRetryable = details.isRetryable;
    this.url = details.url;
  }
}

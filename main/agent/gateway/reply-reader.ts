/** Follows the events of one reply in the Anthropic Messages format. */
import { randomUUID } from "node:crypto";
import type { RawMessageStreamEvent, ToolUseBlock } from "@anthropic-ai/sdk/resources/messages";
import { isRecord } from "../../../shared/is-record";
import {
  ModelCallError,
  type ModelMessage,
  type ModelOutcome,
  type ModelStreamPart,
  type ModelToolCall,
  type ModelUsage,
} from "../model";

const MAX_NAME_CHARS = 64;
/**
 * A stop reason missing from this table is passed on under its own name.
 */
const FINISH_REASONS: Record<string, string> = {
  end_turn: "stop",
  stop_sequence: "stop",
  tool_use: "tool-calls",
  max_tokens: "length",
  model_context_window_exceeded: "length",
};

/**
 * `id` and `name` are the cleaned values, not always those the model sent. `json` grows with each
 * delta, and `isClosed` stays false if the block's stop event never comes.
 */
type Call = { id: string; name: string; json: string; isClosed: boolean };

/** `messages` are those that the reply answers. */
export function createReplyReader(messages: readonly ModelMessage[]) {
  // Both hold the same objects: the list keeps the order of opening for the outcome, and the map
  // finds the call that a later event belongs to.
  const calls: Call[] = [];
  const byIndex = new Map<number, Call>();
  const usage: Record<string, unknown> = {};
  let stopReason: string | null = null;
  let hasEnded = false;

  /**
   * A model of another provider may stand in, with names and ids that the Messages format refuses to take back,
   * or with the same ids in every reply: the conversation could never go on.
   */
  const openCall = ({ id, name, input }: ToolUseBlock): Call => {
    // Compares with the ids already given out in this reply and with those of earlier assistant
    // messages, so a second `call-1` gets a random id.
    const isUsable = /^[\w-]+$/.test(id) && !calls.some((call) => call.id === id) && !hasCall(messages, id);
    return {
      id: isUsable ? id : `call_${randomUUID()}`,
      name: name.replace(/[^\w-]/g, "_").slice(0, MAX_NAME_CHARS) || "unnamed",
      // Usually empty here, and written piece by piece.
      json: Object.keys(input ?? {}).length > 0 ? JSON.stringify(input) : "",
      isClosed: false,
    };
  };

  // Gives at most one part per event; events that only change the state give nothing.
  const read = (event: RawMessageStreamEvent | undefined): ModelStreamPart | undefined => {
    switch (event?.type) {
      case "message_start":
        Object.assign(usage, event.message?.usage);
        return undefined;
      case "message_delta":
        // Later counts replace earlier ones, but a null must not wipe out what `message_start`
        // reported.
        Object.assign(usage, withoutEmpty(event.usage));
        stopReason = event.delta.stop_reason ?? stopReason;
        return undefined;
      case "message_stop":
        hasEnded = true;
        return undefined;
      case "content_block_start": {
        const block = event.content_block;
        if (block.type === "text") return block.text ? { type: "text-delta", text: block.text } : undefined;
        // Blocks of other kinds are never entered in the map, so their later deltas and stop
        // events find no call and pass without effect.
        if (block.type !== "tool_use") return undefined;
        const call = openCall(block);
        calls.push(call);
        byIndex.set(event.index, call);
        return { type: "tool-input-start", toolCallId: call.id, toolName: call.name };
      }
      case "content_block_delta": {
        if (event.delta.type === "text_delta") return { type: "text-delta", text: event.delta.text };
        const call = byIndex.get(event.index);
        // A piece is seldom valid JSON by itself, so parsing waits for the stop event.
        if (call && event.delta.type === "input_json_delta") call.json += event.delta.partial_json;
        return undefined;
      }
      case "content_block_stop": {
        const call = byIndex.get(event.index);
        if (!call) return undefined;
        call.isClosed = true;
        // Broken JSON gives no `tool-call` part here, yet `finish` still lists the call, marked as
        // invalid.
        const input = parseInput(call.json);
        return input && { type: "tool-call", toolCallId: call.id, toolName: call.name, input };
      }
      default:
        return undefined;
    }
  };

  const finish = (): ModelOutcome => {
    // Only `message_stop` proves that the reply is whole; a stream can also end quietly without
    // it.
    if (!hasEnded) {
      throw new ModelCallError("The connection to the model broke before its reply was complete.", {
        isRetryable: true,
      });
    }
    const finishReason = FINISH_REASONS[stopReason ?? ""] ?? stopReason ?? undefined;
    const toolCalls = calls.map((call, index): ModelToolCall => {
      // A call without parameters has no text either: only at the ceiling does that mean that it was cut.
      const isCut = !call.isClosed || (finishReason === "length" && call.json === "" && index === calls.length - 1);
      // A cut call must not reach the parser, which would turn its empty text into a valid `{}`.
      // So with `max_tokens`, a last call without any text comes out invalid instead of running
      // without parameters.
      const input = isCut ? undefined : parseInput(call.json);
      const { id: toolCallId, name: toolName } = call;
      // An invalid call keeps its raw text as the input.
      return input ? { toolCallId, toolName, input } : { toolCallId, toolName, input: call.json, invalid: true };
    });
    return { toolCalls, finishReason, usage: readUsage(usage) };
  };

  return { read, finish, isComplete: () => hasEnded };
}

const hasCall = (messages: readonly ModelMessage[], id: string): boolean =>
  messages.some(
    ({ role, content }) =>
      role === "assistant" &&
      typeof content !== "string" &&
      content.some((part) => part.type === "tool-call" && part.toolCallId === id),
  );

function parseInput(json: string): Record<string, unknown> | undefined {
  try {
    // Empty text means a call without parameters and gives `{}`. Valid JSON that is no record is
    // turned down like broken JSON.
    const input: unknown = JSON.parse(json || "{}");
    return isRecord(input) ? { ...input } : undefined;
  } catch {
    return undefined;
  }
}

/** The provider counts cached tokens apart; the gateway adds what the call cost, in dollars or billionths of one. */
function readUsage(usage: Record<string, unknown>): ModelUsage {
  // A count that is missing or not a number becomes 0, so the sums below never turn into NaN.
  const number = (name: string) => (typeof usage[name] === "number" ? usage[name] : 0);
  const cacheWriteTokens = number("cache_creation_input_tokens");
  const cacheReadTokens = number("cache_read_input_tokens");
  // A positive `cost` wins; otherwise 2,500,000 ticks, for example, become 0.0025. If both are
  // missing, the result has no `cost` field at all.
  const cost = number("cost") > 0 ? number("cost") : number("cost_in_usd_ticks") / 1e9;
  return {
    inputTokens: number("input_tokens") + cacheWriteTokens + cacheReadTokens,
    outputTokens: number("output_tokens"),
    cacheWriteTokens,
    cacheReadTokens,
    ...(cost > 0 && { cost }),
  };
}

/**
 * Zero is kept, as it is a real count.
 */
const withoutEmpty = (fields: object | undefined) =>
  Object.fromEntries(Object.entries(fields ?? {}).filter(([, value]) => value !== null && value !== undefined));

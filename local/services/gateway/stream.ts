/** Sends a scripted or offline reply as a real model would: piece by piece, at a model's pace, with what it cost. */
import { randomBytes } from "node:crypto";
import type { ServerResponse } from "node:http";
import { setTimeout as sleep } from "node:timers/promises";
import type { Used } from "./billing";
import type { Step } from "./scripted-steps";

/** A fast model's pace: a few words at a time, some 600 characters a second. */
const PIECE_PAUSE_MS = 25;
/**
 * Keeps something flowing on the connection during long `wait` steps.
 */
const KEEPALIVE_MS = 10_000;

export type StreamOptions = {
  model: string;
  /** Names the model family without naming the model: 6 to 32 hexadecimal digits. */
  served: string;
  contextBudget: number;
  /**
   * Reported in the first event and also charged as `ai_context`.
   */
  inputTokens: number;
  /** What the model is thinking about, told only to callers who asked. */
  reasoning?: string;
  /** Takes up what the reply costs, also when it breaks off. */
  used: Used;
};

/** Plays the steps as one reply in the Anthropic Messages format, streamed as server-sent events. */
export async function streamReply(response: ServerResponse, steps: Step[], options: StreamOptions): Promise<void> {
  const [first] = steps;
  // Still before writeHead, so the failure can be a real HTTP status. `used` isn't touched then.
  if (first && "status" in first) return failCall(response, first.status, first.body);

  response.writeHead(200, {
    "content-type": "text/event-stream; charset=utf-8",
    "cache-control": "no-store",
    "x-tolvo-context-budget": String(options.contextBudget),
  });
  // The type stands both in the event line and in the data; the empty line ends the event.
  const send = (type: string, data: object = {}) =>
    response.write(`event: ${type}\ndata: ${JSON.stringify({ type, ...data })}\n\n`);
  const keepalive = setInterval(() => send("ping", { tolvo_keepalive: true }), KEEPALIVE_MS);
  try {
    await play(response, steps, options, send);
  } finally {
    // Needed on every way out, also when the reply breaks off, or the timer would go on writing to
    // a finished response.
    clearInterval(keepalive);
  }
}

async function play(
  response: ServerResponse,
  steps: Step[],
  { model, served, inputTokens, reasoning, used }: StreamOptions,
  send: (type: string, data?: object) => void,
): Promise<void> {
  // Charged before the first step, so a reply that is cut short still costs its input.
  used.ai_context = inputTokens;
  // `open` counts up first, so the first block gets index 0. Text and tool blocks share the one
  // count.
  let block = -1;
  let isTextOpen = false;
  let outputCharacters = 0;
  let stopReason = "end_turn";

  const open = (content_block: object) => send("content_block_start", { index: ++block, content_block });
  const add = (delta: object) => send("content_block_delta", { index: block, delta });
  // Does nothing when no text is open, so it can be called before every tool and again at the end.
  // Text steps in a row share one block.
  const closeText = () => {
    if (isTextOpen) send("content_block_stop", { index: block });
    isTextOpen = false;
  };

  send("message_start", {
    message: {
      id: newId("msg"),
      type: "message",
      role: "assistant",
      model,
      content: [],
      stop_reason: null,
      stop_sequence: null,
      usage: { input_tokens: inputTokens, output_tokens: 1 },
    },
  });
  send("ping", { tolvo_served: served });
  if (reasoning) send("ping", { tolvo_reasoning: reasoning });

  for (const step of steps) {
    // When the caller has hung up, the reply stops without closing events; `used` keeps what was
    // counted so far.
    if (response.destroyed) return;
    // The pause runs its full length even if the connection closes meanwhile; that is noticed
    // before the next step.
    if ("wait" in step) await sleep(step.wait);
    else if ("cut" in step) return void response.destroy();
    else if ("status" in step) {
      // The 200 has already been sent, so the failure can only be an event. No message_stop
      // follows it.
      send("error", { error: errorOf(step.status) });
      return void response.end();
    } else if ("text" in step) {
      if (!isTextOpen) open({ type: "text", text: "" });
      isTextOpen = true;
      for (const piece of piecesOf(step.text)) {
        if (response.destroyed) return;
        add({ type: "text_delta", text: piece });
        outputCharacters += piece.length;
        // Updated with every piece, so a reply that breaks off costs only what was written until
        // then.
        used.ai_output = tokensOf(outputCharacters);
        await sleep(PIECE_PAUSE_MS);
      }
    } else {
      closeText();
      open({ type: "tool_use", id: newId("toolu"), name: step.tool, input: {} });
      const input = JSON.stringify(step.input);
      // An input of 100 characters goes out as 40, 40 and 20; callers can parse it only once
      // joined. The `s` flag lets the dot match line separators too, which would otherwise be
      // lost.
      for (const piece of input.match(/.{1,40}/gs) ?? []) add({ type: "input_json_delta", partial_json: piece });
      send("content_block_stop", { index: block });
      outputCharacters += input.length;
      used.ai_output = tokensOf(outputCharacters);
      // Stays set even if text follows the tool call.
      stopReason = "tool_use";
    }
  }
  closeText();
  send("message_delta", {
    delta: { stop_reason: stopReason, stop_sequence: null },
    usage: { output_tokens: tokensOf(outputCharacters), cost: 0 },
  });
  send("message_stop");
  response.end();
}

/** Two to five words a piece, as tokens arrive from a real model; joined they give the text again. */
export function piecesOf(text: string): string[] {
  // Spaces stay with the word behind them, and those at the end form an entry of their own, so
  // nothing is lost in joining. An empty text gives no pieces.
  const words = text.match(/\s*\S+|\s+$/g) ?? [];
  const pieces: string[] = [];
  // `at` has already moved on when the next size is worked out: from 0 with size 2 it goes to 2,
  // and (14 + 2) % 4 = 0 gives size 2 again; at 4, (14 + 4) % 4 = 2 gives size 4. The same text is
  // therefore split the same way each time.
  for (let at = 0, size = 2; at < words.length; at += size, size = 2 + ((size * 7 + at) % 4)) {
    pieces.push(words.slice(at, at + size).join(""));
  }
  return pieces;
}

export function tokensOf(characters: number): number {
  // An estimate of four characters a token, rounded up and at least one: 9 characters make 3, none
  // make 1.
  return Math.max(1, Math.ceil(characters / 4));
}

export function failCall(response: ServerResponse, status: number, body?: unknown): void {
  response.writeHead(status, { "content-type": "application/json; charset=utf-8" });
  response.end(JSON.stringify(body ?? { type: "error", error: errorOf(status) }));
}

function errorOf(status: number): object {
  // A status without an entry borrows a general one: 404 is described like 400, and 503 like 500.
  const [type, message] = ERRORS[status] ?? (status < 500 ? ERRORS[400] : ERRORS[500]) ?? [];
  return { type, message, ...(status === 426 && { code: "client_update_required", minVersion: "99.0.0" }) };
}

const ERRORS: Record<number, [type: string, message: string]> = {
  400: ["invalid_request_error", "The request is not valid."],
  401: ["authentication_error", "The sign-in is not valid. Sign in again."],
  403: ["permission_error", "This matter does not allow model calls."],
  413: ["request_too_large", "Request exceeds the maximum size"],
  426: ["client_update_required", "This version is too old. Update Tolvo Law to go on."],
  429: ["rate_limit_error", "Too many requests. Try again in a moment."],
  500: ["api_error", "Internal server error"],
  529: ["overloaded_error", "Overloaded"],
};

function newId(prefix: string): string {
  return `${prefix}_${randomBytes(12).toString("hex")}`;
}

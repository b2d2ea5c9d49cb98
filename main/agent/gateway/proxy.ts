/** The step that every model request takes on its way to the gateway: our own headers in, the gateway's notes out. */

import { isKeepalivePing, pingReasoning, pingServedFamily, SseFrameSplitter } from "./ping-frames";
import {
  CLIENT_UPDATE_REQUIRED_STATUS,
  type ClientUpdateRequired,
  parseClientUpdateRequiredBody,
} from "./update-required";

export type ModelProxyOptions = {
  /** The gateway's model base: its address and `/v1`. */
  baseURL: string;
  /** Asked for every request; when it fails, the model call fails with its error. */
  getToken: () => string | Promise<string>;
  role?: string;
  /** "normal" or "turbo"; a function is asked for every request. */
  effort?: string | (() => string);
  matterId?: string;
  clientHeader?: string;
  /** The chat's id. */
  threadId?: string;
  /** Tags of the model families that must not review their own work. */
  reviewExclude?: () => string[];
  onClientUpdateRequired?: (answer: ClientUpdateRequired) => void;
  /** The size of the model's window, in tokens. */
  onContextBudget?: (tokens: number) => void;
  onUpstreamPing?: () => void;
  /** Its presence also asks the gateway for the model's reasoning. */
  onUpstreamReasoning?: (text: string) => void;
  onServedFamily?: (tag: string) => void;
};

export function createProxyFetch(options: ModelProxyOptions): typeof globalThis.fetch {
  return async (address, init) => {
    const headers = new Headers(init?.headers);
    headers.delete("x-api-key");
    headers.set("authorization", `Bearer ${await options.getToken()}`);
    for (const [name, value] of Object.entries(gatewayHeaders(options))) if (value) headers.set(name, value);

    const response = await fetch(address, { ...init, headers });
    await readAnswer(response, options);
    const isTapped = options.onUpstreamPing ?? options.onUpstreamReasoning ?? options.onServedFamily;
    return isTapped && response.ok && response.body ? tapped(response, response.body, options) : response;
  };
}

/** What one request asks for; a function that fails must not keep the user from an answer. */
export function effortNow(effort: ModelProxyOptions["effort"]): string {
  if (typeof effort !== "function") return effort ?? "normal";
  try {
    return effort() === "turbo" ? "turbo" : "normal";
  } catch {
    return "normal";
  }
}

function gatewayHeaders(options: ModelProxyOptions): Record<string, string | undefined> {
  return {
    "x-tolvo-role": options.role,
    "x-tolvo-effort": effortNow(options.effort),
    "x-tolvo-matter": options.matterId,
    "x-tolvo-client": options.clientHeader,
    "x-tolvo-thread": options.threadId,
    "x-tolvo-reasoning": options.onUpstreamReasoning && "1",
    "x-tolvo-review-exclude": [...new Set(options.reviewExclude?.())].join(","),
  };
}

async function readAnswer(response: Response, options: ModelProxyOptions): Promise<void> {
  if (response.status === CLIENT_UPDATE_REQUIRED_STATUS && options.onClientUpdateRequired) {
    const body = await response
      .clone()
      .text()
      .catch(() => "");
    const answer = parseClientUpdateRequiredBody(body);
    quietly(() => options.onClientUpdateRequired?.(answer));
  }
  const budget = Number(response.headers.get("x-tolvo-context-budget"));
  if (Number.isFinite(budget) && budget > 0) quietly(() => options.onContextBudget?.(budget));
}

/** The same answer; its bytes go on untouched while we read the gateway's notes among them. */
function tapped(response: Response, body: NonNullable<Response["body"]>, options: ModelProxyOptions): Response {
  const frames = new SseFrameSplitter();
  const decoder = new TextDecoder();
  const tap = new TransformStream<Uint8Array, Uint8Array>({
    transform(chunk, controller) {
      controller.enqueue(chunk);
      quietly(() => {
        for (const frame of frames.push(decoder.decode(chunk, { stream: true }))) readFrame(frame, options);
      });
    },
  });
  const { status, statusText, headers } = response;
  return new Response(body.pipeThrough(tap), { status, statusText, headers });
}

function readFrame(frame: string, options: ModelProxyOptions): void {
  if (!frame.includes("event: ping") || isKeepalivePing(frame)) return;
  const family = pingServedFamily(frame);
  if (family) {
    options.onServedFamily?.(family);
    return;
  }
  options.onUpstreamPing?.();
  const reasoning = options.onUpstreamReasoning && pingReasoning(frame);
  if (reasoning) options.onUpstreamReasoning?.(reasoning);
}

/** Whoever listens to the notes must not be able to break the reply. */
function quietly(work: () => void): void {
  try {
    work();
  } catch (error) {
    console.warn("[chat] a listener to the model's stream failed:", error);
  }
}

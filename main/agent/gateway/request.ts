/** One request to the gateway's model route, and what its answer says beside the reply. */
import { ModelCallError } from "../model";
import { toJson } from "./half-characters";
import type { PingListeners } from "./pings";
import {
  CLIENT_UPDATE_REQUIRED_STATUS,
  type ClientUpdateRequired,
  parseClientUpdateRequiredBody,
} from "./update-required";

export type ModelProxyOptions = PingListeners & {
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
};

/** Sent once: whoever calls the model decides about another try. */
export async function requestReply(
  options: ModelProxyOptions,
  request: { body: unknown; headers?: Record<string, string>; signal?: AbortSignal },
): Promise<Response> {
  const headers = new Headers({
    ...request.headers,
    "content-type": "application/json",
    "anthropic-version": "2023-06-01",
  });
  headers.set("authorization", `Bearer ${await options.getToken()}`);
  for (const [name, value] of Object.entries(gatewayHeaders(options))) if (value) headers.set(name, value);

  const response = await fetch(`${options.baseURL}/messages`, {
    method: "POST",
    headers,
    body: toJson(request.body),
    signal: request.signal,
  });
  const budget = Number(response.headers.get("x-tolvo-context-budget"));
  if (Number.isFinite(budget) && budget > 0) quietly(() => options.onContextBudget?.(budget));
  if (response.ok) return response;

  const body = await response.text().catch(() => "");
  if (response.status === CLIENT_UPDATE_REQUIRED_STATUS) {
    quietly(() => options.onClientUpdateRequired?.(parseClientUpdateRequiredBody(body)));
  }
  throw refusalOf(response, body);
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

/** Whoever listens to the gateway's notes must not be able to break the reply. */
export function quietly(work: () => void): void {
  try {
    work();
  } catch (error) {
    console.warn("[chat] a listener to the gateway's notes failed:", error);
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

function refusalOf({ status: statusCode, statusText, url }: Response, responseBody: string): ModelCallError {
  const { message, type } = readRefusal(responseBody);
  const text = message || statusText || `The model service answered ${statusCode}.`;
  return new ModelCallError(text, { statusCode, responseBody, type, url });
}

/** The gateway puts its sentence into `error`, or as the provider does into `error.message`. */
function readRefusal(body: string): { message?: string; type?: string } {
  try {
    const { error } = JSON.parse(body) ?? {};
    const [message, type] = [typeof error === "string" ? error : error?.message, error?.type];
    return { ...(typeof message === "string" && { message }), ...(typeof type === "string" && { type }) };
  } catch {
    return {};
  }
}

/**
 * Which real model answers a call, and which may review a draft: none of the families that the call excludes as its
 * writers.
 */
import { createHash } from "node:crypto";
import type { ServerResponse } from "node:http";
import { Readable } from "node:stream";
import { pipeline } from "node:stream/promises";
import { HttpError } from "../http";
import { noteTokens, type Used } from "./billing";
import type { ModelCall } from "./call";
import { failCall } from "./stream";

/** A real model behind the gateway, reached in the Anthropic Messages format. */
export type Provider = { url: string; key: string; model?: string; reviewer?: Reviewer };
/** A model of another family, which judges what the first has drafted. */
type Reviewer = { url: string; key: string; model: string };

const REVIEWS: ReadonlySet<string | undefined> = new Set(["deliverable_critic", "coverage_check"]);

export const REVIEW_UNAVAILABLE = {
  type: "error",
  code: "review_unavailable",
  error: { type: "invalid_request_error", message: "review_unavailable: no other model is there to review." },
};

/** Stands in for the beginning of a reply where a model doesn't take one. */
const GO_ON = {
  role: "user",
  content:
    "[System: Your reply was cut off here. Go on from its last word, without a remark and without repeating any of it.]",
};

const DEFAULT_URL = "https://api.anthropic.com";

/** Only variables of this application count: another program's key must never pay for a call made here. */
export function providerFrom(variables: Record<string, string | undefined>): Provider | undefined {
  const { TOLVO_MODEL_KEY: key, TOLVO_MODEL_URL: url, TOLVO_MODEL: model } = variables;
  // Tests start the services too, and must not call a model that costs money.
  if (!key || variables.VITEST || variables.TOLVO_SCRIPTED) return undefined;
  const drafter = { key, url: serverAt(url || DEFAULT_URL), ...(model && { model }) };
  const { TOLVO_REVIEW_MODEL: reviewModel, TOLVO_REVIEW_KEY: reviewKey, TOLVO_REVIEW_URL: reviewUrl } = variables;
  if (!reviewModel) return drafter;
  return {
    ...drafter,
    reviewer: { model: reviewModel, key: reviewKey || key, url: reviewUrl ? serverAt(reviewUrl) : drafter.url },
  };
}

const serverAt = (url: string) => url.replace(/\/+$/, "");

/** Who answers a call: a review goes to the reviewing model first, and never to a family that has drafted. */
function pickModel({ reviewer, ...drafter }: Provider, called: string, role: string | undefined, excluded: string[]) {
  const models = REVIEWS.has(role) && reviewer ? [reviewer, drafter] : [drafter];
  return models
    .map((provider) => ({ ...provider, model: provider.model ?? called }))
    .map((provider) => ({ ...provider, family: familyTag(provider.model) }))
    .find(({ family }) => !excluded.includes(family));
}

const familyTag = (model: string) => createHash("sha256").update(familyOf(model)).digest("hex").slice(0, 12);

export async function relayToProvider(options: {
  response: ServerResponse;
  call: ModelCall;
  provider: Provider;
  role: string | undefined;
  contextBudget: number;
  wantsReasoning: boolean;
  /** Model families that may not answer, because they wrote what is to be reviewed. */
  reviewExclude: string[];
  used: Used;
}): Promise<void> {
  const { response, wantsReasoning } = options;
  const provider = pickModel(options.provider, options.call.model, options.role, options.reviewExclude);
  if (!provider) return failCall(response, 400, REVIEW_UNAVAILABLE);
  const { model, family } = provider;
  const hangUp = new AbortController();
  response.once("close", () => hangUp.abort());

  const ask = (messages: ModelCall["messages"]) =>
    fetch(`${provider.url}/v1/messages`, {
      method: "POST",
      headers: { "content-type": "application/json", "anthropic-version": "2023-06-01", "x-api-key": provider.key },
      body: JSON.stringify({ ...options.call, model, messages }),
      signal: hangUp.signal,
    }).catch((error) => {
      if (hangUp.signal.aborted) throw error;
      throw new HttpError(502, `The model's server at ${provider.url} cannot be reached.`, "model_unreachable");
    });

  const { messages } = options.call;
  let answer = await ask(messages);
  if (answer.status === 400 && messages.at(-1)?.role === "assistant" && /prefill/i.test(await answer.clone().text())) {
    answer = await ask([...messages, GO_ON]);
  }
  if (answer.status === 401 || answer.status === 403) {
    const keyName = provider.key === options.provider.key ? "TOLVO_MODEL_KEY" : "TOLVO_REVIEW_KEY";
    const message = `The model's provider refuses the key in ${keyName} (HTTP ${answer.status}).`;
    console.error(`[gateway] ${message}`);
    return failCall(response, answer.status, { type: "error", error: { type: "authentication_error", message } });
  }
  response.writeHead(answer.status, {
    "content-type": answer.headers.get("content-type") ?? "application/json",
    "x-tolvo-context-budget": String(options.contextBudget),
  });
  if (!answer.body) return void response.end();
  if (!answer.ok) return pipeline(Readable.fromWeb(answer.body as never), response);

  response.write(pingFrame({ tolvo_served: family }));
  const frames = readFrames(options.used, wantsReasoning);
  await pipeline(Readable.fromWeb(answer.body as never), frames, response);
}

/** "claude-sonnet-5" and "claude-sonnet-4-5" are one family: versions do not make a second opinion. */
function familyOf(model: string): string {
  return model.replace(/[-.\d]+/g, "-");
}

/**
 * Passes the reply on and notes what it costs. With `tellsReasoning` it also repeats what the model says of its thinking
 * as pings, which reach callers whose client drops those blocks.
 */
function readFrames(used: Used, tellsReasoning: boolean) {
  return async function* (source: AsyncIterable<Buffer>): AsyncGenerator<string> {
    const decoder = new TextDecoder();
    let rest = "";
    for await (const chunk of source) {
      const frames = (rest + decoder.decode(chunk, { stream: true })).split(/\r?\n\r?\n/);
      rest = frames.pop() ?? "";
      for (const frame of frames) {
        yield `${frame}\n\n`;
        const [, type] = /"type":\s*"(thinking_delta|message_start|message_delta)"/.exec(frame) ?? [];
        const data = type && /^data:(.*)$/m.exec(frame)?.[1];
        if (!data) continue;
        if (type !== "thinking_delta") noteTokens(used, JSON.parse(data));
        else if (tellsReasoning) yield pingFrame({ tolvo_reasoning: JSON.parse(data).delta.thinking });
      }
    }
    if (rest) yield rest;
  };
}

function pingFrame(data: object): string {
  return `event: ping\ndata: ${JSON.stringify({ type: "ping", ...data })}\n\n`;
}

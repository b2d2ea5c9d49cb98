/** Asks language models and legal sources on behalf of the firm that pays for it. */
import { createCitationTransport } from "../../shared/legal/sources/citation-transport";
import type { CitationTransport } from "../../shared/legal/verifier/transport";
import { services } from "./backendSettings";

/** The roles under which the backend's own model calls are billed. */
export type ModelRole =
  "prompt_enhancer" | "web_search_planner" | "intake_read" | "intake_synthesis" | "manifest" | "quality_check";

/** As the provider knows it: the gateway passes the name on. */
const MODEL = "claude-sonnet-5";

function post(path: string, payload: unknown, headers: Record<string, string> = {}): Promise<Response> {
  const { gateway, gatewayKey } = services();
  return fetch(`${gateway}/v1${path}`, {
    method: "POST",
    headers: { "content-type": "application/json", authorization: `Bearer ${gatewayKey}`, ...headers },
    body: JSON.stringify(payload),
  });
}

/** `reason` is a sentence for the user, where the source gave one. */
export type ResearchAnswer = { ok: true; body: unknown } | { ok: false; status: number; reason?: string };

/** Asks one of the gateway's sources. That it has nothing, or can't be reached, is an answer. */
export async function askResearch(connector: string, payload: Record<string, unknown>): Promise<ResearchAnswer> {
  try {
    const response = await post(`/research/${connector}`, payload);
    if (response.ok) return { ok: true, body: await response.json() };
    const answer = (await response.json().catch(() => undefined)) as { error?: unknown } | undefined;
    const reason = typeof answer?.error === "string" ? answer.error : undefined;
    return { ok: false, status: response.status, ...(reason && { reason }) };
  } catch (error) {
    console.warn(`[gateway] ${connector} gave no answer:`, error);
    return { ok: false, status: 503 };
  }
}

/** The sources of the law, for checks of citations here as on a person's computer. */
export function citationTransport(): CitationTransport {
  return createCitationTransport({
    async post(route, _, payload) {
      const response = await post(route, payload);
      return { status: response.status, ok: response.ok, body: await response.text() };
    },
    getAccessToken: () => services().gatewayKey,
    reportError: (area, error) => console.warn(`[${area}]`, error),
  });
}

/** For whom a model works: its firm pays. The matter's own firm comes first. */
export type Payer = { organizationId?: string; matterId?: string; userId?: string };

/** Has a model do a small piece of writing. Undefined when there is no model for it: callers go on without. */
export async function askModel(call: {
  role: ModelRole;
  payer: Payer;
  system: string;
  prompt: string;
  /** What the prompt speaks of, in base64. */
  picture?: { mediaType: string; data: string };
  maxTokens: number;
}): Promise<string | undefined> {
  const { role, payer, system, prompt, picture, maxTokens } = call;
  const source = picture && { type: "base64", media_type: picture.mediaType, data: picture.data };
  const content = source
    ? [
        { type: "image", source },
        { type: "text", text: prompt },
      ]
    : prompt;
  const messages = [{ role: "user", content }];
  const request = { model: MODEL, system, messages, max_tokens: maxTokens, stream: true };
  const text = await post("/messages", request, {
    "x-tolvo-role": role,
    ...(payer.organizationId && { "x-tolvo-firm": payer.organizationId }),
    ...(payer.matterId && { "x-tolvo-matter": payer.matterId }),
    ...(payer.userId && { "x-tolvo-person": payer.userId }),
  })
    .then((response) => (response.ok ? response.text() : undefined))
    .catch((error) => void console.warn("[gateway] a model gave no answer:", error));
  if (text === undefined) return undefined;
  const frames = text.split(/\r?\n\r?\n/).map(parseFrame);
  // A reply that was cut off on its way is no reply.
  if (!frames.some((frame) => frame?.type === "message_stop")) return undefined;
  return (
    frames
      .map((frame) => frame?.delta?.text ?? "")
      .join("")
      .trim() || undefined
  );
}

type Frame = { type?: string; delta?: { text?: string } };

function parseFrame(frame: string): Frame | undefined {
  const data = /^data: (.*)$/m.exec(frame)?.[1];
  return data ? (JSON.parse(data) as Frame) : undefined;
}

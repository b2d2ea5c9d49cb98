/**
 * Gets one whole reply from a model outside any conversation, as for a review, and tries again when the provider is
 * busy.
 */
import { setTimeout as sleep } from "node:timers/promises";
import { ModelCallError, type ModelHandle } from "./model";
import { isTransientError } from "./run-rules/classify-model-error";

const DEFAULT_OUTPUT_TOKENS = 8000;
/** A provider that is busy for a moment must not cost a paper its review. */
const RETRY_DELAYS_MS = [2000, 8000];

type Request = { system: string; prompt: string; abortSignal?: AbortSignal; maxOutputTokens?: number };

/** The whole text of one reply. Reasoning spends from the same limit, so it has to be a generous one. */
export async function completeOnce(
  model: ModelHandle,
  request: Request,
  retryDelaysMs: readonly number[] = RETRY_DELAYS_MS,
): Promise<string> {
  for (const delayMs of retryDelaysMs) {
    try {
      return await readReply(model, request);
    } catch (error) {
      if (request.abortSignal?.aborted || !isTransientError(error)) throw error;
      await sleep(delayMs, undefined, { signal: request.abortSignal });
    }
  }
  return readReply(model, request);
}

async function readReply(model: ModelHandle, request: Request): Promise<string> {
  const { system, prompt, abortSignal, maxOutputTokens = DEFAULT_OUTPUT_TOKENS } = request;
  const messages = [
    { role: "system" as const, content: system },
    { role: "user" as const, content: prompt },
  ];
  let text = "";
  for await (const part of model.stream({ messages, maxOutputTokens, abortSignal })) {
    if (part.type === "text-delta") text += part.text;
    if (part.type === "error") throw part.error ?? new ModelCallError("stream error");
  }
  return text;
}

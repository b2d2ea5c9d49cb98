import { ModelCallError, type ModelHandle } from "./model";

const DEFAULT_OUTPUT_TOKENS = 8000;

/** The whole text of one reply. Reasoning spends from the same limit, so it has to be a generous one. */
export async function completeOnce(
  model: ModelHandle,
  request: { system: string; prompt: string; abortSignal?: AbortSignal; maxOutputTokens?: number },
): Promise<string> {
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

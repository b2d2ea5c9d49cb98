/** How much of the model's window a history takes. Every context decision rests on it. */
import type { EngineBlock } from "../conversation";
import { createRunningTotal } from "./running-total";

export const IMAGE_TOKENS_ESTIMATE = 1600;
const BLOCK_TOKENS = 10;
const MESSAGE_TOKENS = 4;
const UNSERIALISABLE_TOKENS = 100;

export const estimateStringTokens = (text: string): number => Math.ceil(text.length / 4);

export const estimateContextTokens = createRunningTotal(0, (total, { content }) => {
  const tokens = total + MESSAGE_TOKENS;
  if (typeof content === "string") return tokens + estimateStringTokens(content);
  return content.reduce((sum, block) => sum + estimateBlockTokens(block), tokens);
});

export const countImages = (block: EngineBlock): number => ("images" in block ? (block.images?.length ?? 0) : 0);

function estimateBlockTokens(block: EngineBlock): number {
  const text = block.type === "tool-result" ? estimateStringTokens(block.content) : estimateJsonTokens(block);
  return text + countImages(block) * IMAGE_TOKENS_ESTIMATE + BLOCK_TOKENS;
}

function estimateJsonTokens(block: EngineBlock): number {
  const json = blockJson(block);
  return json ? Math.ceil(json.length / 4) : UNSERIALISABLE_TOKENS;
}

/** A text or tool-call block as JSON, or nothing when it has no JSON form. */
export function blockJson(block: EngineBlock): string | undefined {
  try {
    return JSON.stringify(block);
  } catch {
    return undefined;
  }
}

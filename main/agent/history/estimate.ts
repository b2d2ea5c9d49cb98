/** The one estimate of how much of the model's window a history takes. Every context decision rests on it. */
import type { EngineBlock, EngineMessage, QueryConfig, QueryRun, QueryState } from "../conversation";

export const IMAGE_TOKENS_ESTIMATE = 1600;
const BLOCK_TOKENS = 10;
const MESSAGE_TOKENS = 4;
const UNSERIALISABLE_TOKENS = 100;

export const estimateStringTokens = (text: string): number => Math.ceil(text.length / 4);

export function estimateContextTokens(messages: readonly EngineMessage[]): number {
  let tokens = 0;
  for (const { content } of messages) {
    tokens += MESSAGE_TOKENS;
    if (typeof content === "string") tokens += estimateStringTokens(content);
    else for (const block of content) tokens += estimateBlockTokens(block);
  }
  return tokens;
}

export const countImages = (block: EngineBlock): number => ("images" in block ? (block.images?.length ?? 0) : 0);

export function needsCompaction(state: QueryState, config: QueryConfig): boolean {
  return estimateContextTokens(state.messages) > config.maxContextTokens * config.compactionThreshold;
}

/** How far results that the model has not read yet may fill the window, by the tokens it really counts. */
export function unreadCutTarget(config: QueryConfig, run: QueryRun): number {
  return Math.floor((config.maxContextTokens * config.compactionThreshold) / Math.max(1, run.inputCalibration));
}

function estimateBlockTokens(block: EngineBlock): number {
  const text = block.type === "tool-result" ? estimateStringTokens(block.content) : estimateJsonTokens(block);
  return text + countImages(block) * IMAGE_TOKENS_ESTIMATE + BLOCK_TOKENS;
}

function estimateJsonTokens(block: EngineBlock): number {
  const json = blockJson(block);
  return json ? Math.ceil(json.length / 4) : UNSERIALISABLE_TOKENS;
}

const measured = new WeakMap<EngineBlock, { length: number; bytes: number } | null>();

/**
 * Size of a text or tool-call block as JSON, or null when it has no JSON form. Kept for as long as the
 * block lives: a long history is measured several times in every step.
 */
export function blockJson(block: EngineBlock): { length: number; bytes: number } | null {
  let size = measured.get(block);
  if (size === undefined) {
    size = measureJson(block);
    measured.set(block, size);
  }
  return size;
}

function measureJson(block: EngineBlock) {
  try {
    const json = JSON.stringify(block);
    return { length: json.length, bytes: Buffer.byteLength(json) };
  } catch {
    return null;
  }
}

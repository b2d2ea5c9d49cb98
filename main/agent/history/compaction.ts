/**
 * Makes a history smaller without asking a model: results that were read become stubs, old page images go,
 * and results too large to be read at all are cut. Every stub tells the model what is missing and how to get it back.
 */
import type { EngineBlock, EngineMessage, QueryState, QueryUpdate, ToolResultBlock } from "../conversation";
import { changeInsideFence } from "../fence";
import type { Tool } from "../tool";
import { countOldImages, droppedImagesLine } from "./drop-page-images";
import { estimateContextTokens, estimateStringTokens } from "./estimate";

export const DEFAULT_MAX_RESULT_TOKENS = 500;
const PREVIEW_CHARS = 200;
const READ_STUB_EDGE_CHARS = 600;
const UNREAD_STUB_HEAD_CHARS = 3000;
const UNREAD_STUB_TAIL_CHARS = 2000;

type Tools = ReadonlyMap<string, Tool>;
type CompactionUpdate = Extract<QueryUpdate, { type: "compaction" }>;
export type CompactionOptions = {
  maxResultTokens?: number;
  keepRecentImageTurns?: number;
  /** Cuts results that the model has not read yet until the history fits this many tokens. */
  unreadTargetTokens?: number;
};

/** Rewrites the history for good, and says what that freed. */
export function compactState(state: QueryState, options: CompactionOptions = {}): CompactionUpdate {
  const { maxResultTokens = DEFAULT_MAX_RESULT_TOKENS, keepRecentImageTurns, unreadTargetTokens } = options;
  const before = estimateContextTokens(state.messages);
  const readTo = state.messages.findLastIndex((message) => message.role === "assistant") + 1;

  const stubbed = state.messages
    .slice(0, readTo)
    .map((message) => stubIrreproducibleResults(message, state.tools, maxResultTokens));
  const read = microCompact(stubbed, { maxResultTokens, keepRecentImageTurns });
  const fitting =
    unreadTargetTokens === undefined
      ? state.messages.slice(readTo)
      : cutUnreadResultsToFit(read.messages, state.messages.slice(readTo), state.tools, unreadTargetTokens);
  const unread = microCompact(fitting, { maxResultTokens: Number.POSITIVE_INFINITY, keepRecentImageTurns });

  state.messages = [...read.messages, ...unread.messages];
  const imagesDropped = read.imagesDropped + unread.imagesDropped;
  return {
    type: "compaction",
    strategy: "micro",
    tokensFreed: before - estimateContextTokens(state.messages),
    ...(imagesDropped > 0 && { imagesDropped }),
  };
}

/** Stubs large results that can be fetched again, and takes the images out of older ones. */
export function microCompact(
  messages: readonly EngineMessage[],
  options: Omit<CompactionOptions, "unreadTargetTokens"> = {},
): { messages: EngineMessage[]; imagesDropped: number } {
  const { maxResultTokens = DEFAULT_MAX_RESULT_TOKENS, keepRecentImageTurns } = options;
  const oldImagesOf = countOldImages(messages, keepRecentImageTurns);
  let imagesDropped = 0;
  const compacted = messages.map((message, index) =>
    mapResults(message, (result) => {
      const images = oldImagesOf(index, result);
      const tokens = estimateStringTokens(result.content);
      if (images === 0 && tokens <= maxResultTokens) return result;
      imagesDropped += images;
      const tool = result.toolName || "unknown";
      const text = tokens > maxResultTokens ? previewStub(tool, result.content, tokens) : result.content;
      if (images === 0) return { ...result, toolName: tool, content: text };
      const { images: _, ...kept } = result;
      return { ...kept, toolName: tool, content: `${text}\n${droppedImagesLine(tool, images)}`, imagesDropped: images };
    }),
  );
  return { messages: compacted, imagesDropped };
}

/** Keeps both ends of a large result whose call would have effects if it ran again. */
export function stubIrreproducibleResults(
  message: EngineMessage,
  tools: Tools,
  maxResultTokens: number,
): EngineMessage {
  return mapResults(message, (result) => {
    const tokens = estimateStringTokens(result.content);
    if (tokens <= maxResultTokens || isReproducibleByReading(tools, result.toolName)) return result;
    const header = `[Compacted] Tool: ${result.toolName || "unknown"} — you read this result earlier; it was compacted to free context (~${tokens} tokens originally). Only its start and end are kept below. The rest is GONE and cannot be re-read: getting it back means running the call again, effects and all — do that only if you genuinely need the missing part.\n`;
    // The whole stub stays under the threshold, so that the next compaction leaves it alone.
    const room = Math.floor((4 * maxResultTokens - header.length - 80) / 2);
    const edge = Math.max(0, Math.min(READ_STUB_EDGE_CHARS, room));
    return { ...result, content: header + headAndTail(result.content, edge, edge) };
  });
}

/** Cuts the longest unread results first, and no more of them than it takes. */
export function cutUnreadResultsToFit(
  read: readonly EngineMessage[],
  unread: readonly EngineMessage[],
  tools: Tools,
  targetTokens: number,
): EngineMessage[] {
  const candidates = unread
    .flatMap((message) => (typeof message.content === "string" ? [] : message.content))
    .filter((block) => block.type === "tool-result")
    .filter((block) => block.content.length > UNREAD_STUB_HEAD_CHARS + UNREAD_STUB_TAIL_CHARS)
    .sort((a, b) => b.content.length - a.content.length);

  let tokens = estimateContextTokens(read) + estimateContextTokens(unread);
  const cuts = new Map<EngineBlock, ToolResultBlock>();
  for (const block of candidates) {
    if (tokens <= targetTokens) break;
    const content = unreadStub(block, tools);
    tokens += estimateStringTokens(content) - estimateStringTokens(block.content);
    cuts.set(block, { ...block, content });
  }
  return unread.map((message) => mapResults(message, (result) => cuts.get(result) ?? result));
}

export function headAndTail(text: string, head: number, tail: number): string {
  if (text.length <= head + tail) return text;
  const cut = `[… ${text.length - head - tail} characters cut here …]`;
  return [text.slice(0, head), cut, text.slice(text.length - tail)].join("\n");
}

export function isReproducibleByReading(tools: Tools, toolName: string): boolean {
  return tools.get(toolName)?.isReadOnly === true;
}

function previewStub(tool: string, content: string, tokens: number): string {
  return [
    `[Compacted] Tool: ${tool}`,
    `Preview: ${changeInsideFence(content, (text) => `${text.slice(0, PREVIEW_CHARS)}...`)}`,
    `Original size: ~${tokens} tokens`,
    "(Full content available via re-read)",
  ].join("\n");
}

function unreadStub(result: ToolResultBlock, tools: Tools): string {
  const tool = result.toolName || "unknown";
  const recovery = isReproducibleByReading(tools, tool)
    ? `If you need the part that was cut, call ${tool} again for just that part (a narrower range or query).`
    : "The cut part is GONE and cannot be re-read. Do not re-run the call just to see it; re-run it only if you genuinely need the missing part, knowing it runs again, effects and all.";
  const header = `[Cut before you read it] This ${tool} result (~${estimateStringTokens(result.content)} tokens) was too large to keep in the context window, so only its start and end are kept below. ${recovery}`;
  return `${header}\n${headAndTail(result.content, UNREAD_STUB_HEAD_CHARS, UNREAD_STUB_TAIL_CHARS)}`;
}

/** The very same message when no result changed: what was measured on it stays valid. */
export function mapResults(
  message: EngineMessage,
  change: (result: ToolResultBlock) => ToolResultBlock,
): EngineMessage {
  const { role, content } = message;
  if (typeof content === "string") return message;
  const blocks = content.map((block) => (block.type === "tool-result" ? change(block) : block));
  return blocks.every((block, index) => block === content[index]) ? message : { role, content: blocks };
}

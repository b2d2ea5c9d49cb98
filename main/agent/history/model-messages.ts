/** Turns the history into the messages that the model reads. */
import { withoutUnseenLetters } from "../../../shared/text/unseen-letters";
import type { EngineBlock, EngineMessage, QueryConfig, QueryState, ToolResultBlock } from "../conversation";
import { fenceNote } from "../fence";
import type { ModelMessage, ModelTextPart, ModelToolCallPart, ModelToolResultPart } from "../model";

export function buildApiMessages(state: QueryState, config: QueryConfig): ModelMessage[] {
  const messages: ModelMessage[] = [{ role: "system", content: config.systemPrompt }];
  const isFenced = [...state.tools.values()].some((tool) => tool.untrustedOutput);
  if (isFenced) messages.push({ role: "system", content: fenceNote(state.untrustedFenceNonce) });
  for (const message of state.messages) {
    if (typeof message.content === "string") addText(messages, message.role, message.content);
    else if (message.role === "assistant") addReply(messages, message.content);
    else addResults(messages, message.content);
  }
  repairToolPairing(messages);
  if (config.enableAnthropicCache) {
    // The provider looks back a few blocks only: after a step with many calls it finds no earlier end by the last mark.
    const endBefore = messages[messages.findLastIndex(({ role }) => role === "assistant") - 1];
    for (const message of new Set([messages[0], endBefore, messages.at(-1)])) if (message) message.cacheMark = true;
  }
  return messages;
}

/**
 * Takes out calls without a result and results without a call, wherever they came from: with one of them
 * the provider refuses the whole conversation, now and at every later try.
 */
export function repairToolPairing(messages: ModelMessage[]): void {
  const answered = new Set(
    messages.flatMap((message) => (message.role === "tool" ? message.content.map((part) => part.toolCallId) : [])),
  );
  const called = new Set<string>();
  keepParts(messages, "assistant", (part) => {
    if (part.type !== "tool-call") return true;
    const isAnswered = answered.has(part.toolCallId);
    if (isAnswered) called.add(part.toolCallId);
    return isAnswered;
  });
  keepParts(messages, "tool", (part) => called.has(part.toolCallId));
}

type PartsOf<Role> = Extract<Extract<ModelMessage, { role: Role }>["content"], unknown[]>[number];

function keepParts<Role extends "assistant" | "tool">(
  messages: ModelMessage[],
  role: Role,
  isKept: (part: PartsOf<Role>) => boolean,
): void {
  for (let index = messages.length - 1; index >= 0; index--) {
    const message = messages[index];
    if (message?.role !== role || typeof message.content === "string") continue;
    const parts = (message.content as PartsOf<Role>[]).filter(isKept);
    if (parts.length === 0) messages.splice(index, 1);
    else if (parts.length < message.content.length) message.content = parts as typeof message.content;
  }
}

function addText(messages: ModelMessage[], role: EngineMessage["role"], written: string): void {
  const text = withoutUnseenLetters(written);
  if (text.trim() !== "") messages.push({ role, content: text });
}

function addReply(messages: ModelMessage[], blocks: readonly EngineBlock[]): void {
  const parts = blocks.flatMap((block): (ModelTextPart | ModelToolCallPart)[] => {
    if (block.type === "tool-call") return [block];
    return block.type === "text" && block.text.trim() !== "" ? [block] : [];
  });
  if (parts.length > 0) messages.push({ role: "assistant", content: parts });
}

/** The history keeps one message per result; the model expects the results of a step together. */
function addResults(messages: ModelMessage[], blocks: readonly EngineBlock[]): void {
  const results = blocks.filter((block) => block.type === "tool-result").map(resultPart);
  if (results.length > 0) {
    const last = messages.at(-1);
    if (last?.role === "tool") last.content.push(...results);
    else messages.push({ role: "tool", content: results });
  }
  addText(messages, "user", blocks.flatMap((block) => (block.type === "text" ? [block.text] : [])).join("\n"));
}

function resultPart({ toolCallId, toolName, content, images = [] }: ToolResultBlock): ModelToolResultPart {
  const media = images.map(({ mediaType, data }) => ({ type: "media" as const, mediaType, data }));
  const output = media.length > 0 ? [{ type: "text" as const, text: content }, ...media] : content;
  return { type: "tool-result", toolCallId, toolName: toolName || "unknown", output };
}

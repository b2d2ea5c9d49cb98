/** Our messages in the form of the Anthropic Messages interface. */
import type Anthropic from "@anthropic-ai/sdk";
import type { ModelMessage, ModelRequest, ModelToolResultPart } from "../model";

type Block = Anthropic.ContentBlockParam;
const CACHED = { type: "ephemeral" as const };

type WireMessage = { role: "user" | "assistant"; content: Block[] };

export function toWireRequest(
  modelId: string,
  { messages, tools, maxOutputTokens }: ModelRequest,
): Anthropic.MessageCreateParamsStreaming {
  const system = messages.flatMap((message) =>
    message.role === "system" && message.content ? markLast([textBlock(message.content)], message) : [],
  );
  const isCached = messages.some(({ cacheMark }) => cacheMark);
  return {
    model: modelId,
    max_tokens: maxOutputTokens,
    stream: true,
    messages: toWireMessages(messages),
    ...(system.length > 0 && { system: system as Anthropic.TextBlockParam[] }),
    ...(tools?.length && {
      tools: tools.map(({ name, description, inputSchema }, index) => ({
        name,
        description,
        input_schema: inputSchema as Anthropic.Tool.InputSchema,
        // Tools stand before everything else, and are the same in every matter.
        ...(isCached && index === tools.length - 1 && { cache_control: CACHED }),
      })),
    }),
  };
}

/** Results and the notes after them become one turn of the user: results have to stand right after their calls. */
function toWireMessages(messages: readonly ModelMessage[]): WireMessage[] {
  const wire: WireMessage[] = [];
  for (const message of messages) {
    if (message.role === "system") continue;
    const role = message.role === "assistant" ? "assistant" : "user";
    const content = markLast(toBlocks(message), message);
    const last = wire.at(-1);
    if (last?.role === role) last.content.push(...content);
    else wire.push({ role, content });
  }
  // A history that was cut may begin with a reply, which the interface refuses.
  if (wire[0]?.role === "assistant")
    wire.unshift({ role: "user", content: [textBlock("[System: Earlier messages are not shown.]")] });
  return wire;
}

function toBlocks(message: Exclude<ModelMessage, { role: "system" }>): Block[] {
  if (typeof message.content === "string") return [textBlock(message.content)];
  return message.content.map((part): Block => {
    if (part.type === "text") return textBlock(part.text);
    if (part.type === "tool-result") return toolResultBlock(part);
    return { type: "tool_use", id: part.toolCallId, name: part.toolName, input: part.input };
  });
}

function toolResultBlock({ toolCallId, output }: ModelToolResultPart): Block {
  const parts = typeof output === "string" ? [{ type: "text" as const, text: output }] : output;
  const content = parts
    // An empty text block is refused.
    .filter((part) => part.type !== "text" || part.text !== "")
    .map((part): Anthropic.TextBlockParam | Anthropic.ImageBlockParam =>
      part.type === "text"
        ? { type: "text", text: part.text }
        : {
            type: "image",
            source: {
              type: "base64",
              media_type: part.mediaType as Anthropic.Base64ImageSource["media_type"],
              data: part.data,
            },
          },
    );
  return { type: "tool_result", tool_use_id: toolCallId, content };
}

const textBlock = (text: string): Anthropic.TextBlockParam => ({ type: "text", text });

/** A cache mark covers everything up to the block that carries it. */
function markLast(blocks: Block[], { cacheMark }: ModelMessage): Block[] {
  if (!cacheMark) return blocks;
  return blocks.map((block, index) =>
    index === blocks.length - 1 ? ({ ...block, cache_control: CACHED } as Block) : block,
  );
}

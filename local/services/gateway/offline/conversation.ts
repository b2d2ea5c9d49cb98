import { isRecord } from "../../http";
import type { Block, Content, ModelCall } from "../call";

/** A tool call of the present turn with what came back; `result` is missing when the tool failed. */
export type Finding = { tool: string; input: Record<string, unknown>; result?: Record<string, unknown> };

export type Turn = {
  question: string;
  findings: Finding[];
  /** The application asks for more after the model has answered already. */
  isAnswered: boolean;
};

/** What was asked last, and what the tools have brought since. */
export function readTurn({ messages }: ModelCall): Turn {
  const asked = messages.findLastIndex((message) => message.role === "user" && isQuestion(textOf(message.content)));
  const since = messages.slice(asked + 1);
  const results = new Map<string | undefined, Block>();
  for (const { content } of since) {
    if (typeof content === "string") continue;
    for (const block of content) if (block.type === "tool_result") results.set(block.tool_use_id, block);
  }
  const findings = since.flatMap(({ role, content }) =>
    role !== "assistant" || typeof content === "string"
      ? []
      : content.flatMap((block): Finding[] => {
          if (block.type !== "tool_use" || !block.name || !isRecord(block.input)) return [];
          const result = readResult(results.get(block.id));
          return [{ tool: block.name, input: block.input, ...(result && { result }) }];
        }),
  );
  return {
    question: textOf(messages[asked]?.content ?? ""),
    findings,
    isAnswered: since.some((message) => message.role === "assistant" && !hasToolCall(message.content)),
  };
}

/** Notes that the application itself puts into the conversation stand in square brackets. */
function isQuestion(text: string): boolean {
  return text !== "" && !text.startsWith("[System");
}

function textOf(content: Content): string {
  if (typeof content === "string") return content.trim();
  return content
    .flatMap((block) => (block.type === "text" && block.text ? [block.text] : []))
    .join("\n")
    .trim();
}

function hasToolCall(content: Content): boolean {
  return typeof content !== "string" && content.some((block) => block.type === "tool_use");
}

/** Results are JSON, often between two lines that warn of outside text. */
function readResult(block: Block | undefined): Record<string, unknown> | undefined {
  if (!block || block.is_error) return undefined;
  const text = textOf(block.content ?? "");
  try {
    const result = JSON.parse(text.slice(text.indexOf("{"), text.lastIndexOf("}") + 1)) as unknown;
    return isRecord(result) ? result : undefined;
  } catch {
    return undefined;
  }
}

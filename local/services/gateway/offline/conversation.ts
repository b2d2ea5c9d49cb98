/** Finds in a conversation what the person asked last and what the tools have found since, for the offline model. */
import { isRecord } from "../../../../shared/is-record";
import type { Block, Content, ModelCall } from "../call";

/** A tool call of the present turn with what came back: a result, or the words with which the tool failed. */
export type Finding = {
  tool: string;
  input: Record<string, unknown>;
  result?: Record<string, unknown>;
  failure?: string;
};

export type Turn = {
  question: string;
  findings: Finding[];
  /** What the application says of the answer that the model has given already. */
  remark?: string;
};

/** What was asked last, and what the tools have brought since. */
export function readTurn({ messages }: ModelCall): Turn {
  const asked = messages.findLastIndex((message) => message.role === "user" && isQuestion(saidText(message.content)));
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
          return [{ tool: block.name, input: block.input, ...readResult(results.get(block.id)) }];
        }),
  );
  return {
    question: withoutReminders(saidText(messages[asked]?.content ?? "")),
    findings,
    ...(since.some((message) => message.role === "assistant" && !hasToolCall(message.content)) && {
      remark: saidText(since.at(-1)?.content ?? ""),
    }),
  };
}

/** The application's own notes begin with a mark in square brackets. */
const NOTE =
  /^\[(?:System|Delivery gate|Filing set review|Some checks did not run|Pre-delivery review|Reviewing attorney)/;

function isQuestion(text: string): boolean {
  return text !== "" && !NOTE.test(text);
}

function withoutReminders(text: string): string {
  return text.replace(/<system-reminder>[\s\S]*?<\/system-reminder>/g, "").trim();
}

function saidText(content: Content): string {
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
function readResult(block: Block | undefined): Pick<Finding, "result" | "failure"> {
  const text = saidText(block?.content ?? "");
  const failure = text.replace(/<<<[^>]*>>>/g, "").replace(/^Error:\s*/, "");
  if (block?.is_error || text.startsWith("Error:")) return { failure };
  try {
    const result = JSON.parse(text.slice(text.indexOf("{"), text.lastIndexOf("}") + 1)) as unknown;
    return isRecord(result) ? { result } : { failure };
  } catch {
    return { failure };
  }
}

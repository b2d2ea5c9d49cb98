/** What a message says, for the places that need its words without its looks. */
import type { FunctionReturnType } from "convex/server";
import type { api as backend } from "../../../backend/_generated/api";
import type { ContentBlock } from "../../../shared/chat";

export type ChatMessage = FunctionReturnType<typeof backend.chats.listMessagesPage>["page"][number];
type Content = ChatMessage["content"];

export function normalizeBlocks(content: Content | undefined): ContentBlock[] {
  if (Array.isArray(content)) return content;
  return content ? [{ type: "text", text: content }] : [];
}

/** Whether a question card waits in the message. A note that the user sent instead has closed it. */
export const hasOpenQuestion = ({ content }: Pick<ChatMessage, "content">): boolean =>
  normalizeBlocks(content).some(
    (block) => block.type === "tool_call" && block.toolName === "askUser" && block.status === "running",
  );

/** The words exactly as written, ready to be sent again. */
export const plainText = (content: Content): string =>
  typeof content === "string" ? content : textsOf(content).join("");

export const replyText = (content: Content): string => joined(textsOf(normalizeBlocks(content)));

/** The closing words: what stands after the last step. */
export function trailingText(content: Content): string {
  const blocks = normalizeBlocks(content);
  return joined(textsOf(blocks.slice(blocks.findLastIndex((block) => block.type !== "text") + 1)));
}

export const answerText = (content: Content): string => trailingText(content) || replyText(content);

/** What was said before each step, one entry a pause. */
export function progressLines(content: Content): string[] {
  const lines: string[] = [];
  let run: string[] = [];
  for (const block of normalizeBlocks(content)) {
    if (block.type === "text") run.push(block.text);
    else {
      lines.push(joined(run));
      run = [];
    }
  }
  return lines.filter(Boolean);
}

const textsOf = (blocks: ContentBlock[]): string[] =>
  blocks.flatMap((block) => (block.type === "text" ? [block.text] : []));
const joined = (texts: string[]): string => texts.join("\n\n").trim();

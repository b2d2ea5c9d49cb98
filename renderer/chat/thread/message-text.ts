/** What a message says, for the places that need its words without its looks. */
import type { FunctionReturnType } from "convex/server";
import type { api as backend } from "../../../backend/_generated/api";
import type { ContentBlock } from "../../../shared/chat";

export type ChatMessage = FunctionReturnType<typeof backend.chats.listMessagesPage>["page"][number];
type Content = ChatMessage["content"];

/** The reply that is being written. Notes into it and questions that wait may stand below. */
export function runningReply(messages: readonly ChatMessage[] | undefined): ChatMessage | undefined {
  const reply = messages?.findLast((message) => message.role === "assistant");
  return reply?.status === "streaming" ? reply : undefined;
}

/** The reply whose end is awaited: when it comes, notes of checks or a waiting question may stand below it already. */
export const watchedReply = (
  messages: readonly ChatMessage[] | undefined,
  before: Pick<ChatMessage, "_id"> | undefined,
): ChatMessage | undefined =>
  runningReply(messages) ?? messages?.find((message) => message._id === before?._id) ?? messages?.at(-1);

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

const ATTACHED_TAIL_RE = /\s*\[Attached files? for this question — read with your document tools: ([^\]]+)\]\s*$/;

/** Parts a question from the note about its attached files. */
export function splitAttachedTail(text: string): { body: string; files: string[] } {
  const note = ATTACHED_TAIL_RE.exec(text);
  // A comma may belong to a file's name; the next file always starts with its folder.
  const files = (note?.[1] ?? "")
    .split(/,\s+(?=sources\/)/)
    .map((file) => file.trim().replace(/^sources\//, ""))
    .filter(Boolean);
  return note && files.length > 0 ? { body: text.slice(0, note.index).trimEnd(), files } : { body: text, files: [] };
}

/** What was attached to the questions of a research chat, each file once. */
export function attachedFiles(messages: readonly Pick<ChatMessage, "role" | "content">[]): string[] {
  const questions = messages.filter(({ role }) => role === "user");
  return [...new Set(questions.flatMap(({ content }) => splitAttachedTail(plainText(content)).files))];
}

const textsOf = (blocks: ContentBlock[]): string[] =>
  blocks.flatMap((block) => (block.type === "text" ? [block.text] : []));
const joined = (texts: string[]): string => texts.join("\n\n").trim();

/** Which messages a chat shows: a reply that failed without a word goes when more follows. And what a retry asks. */
import { type ChatMessage, plainText } from "./message-text";

const isFailedReply = (message: ChatMessage) => message.role === "assistant" && message.status === "error";

/** The question that a failed reply left unanswered. */
export function textToRetry(messages: ChatMessage[]): string {
  const [question, reply] = messages.slice(-2);
  return question?.role === "user" && reply && isFailedReply(reply) ? plainText(question.content) : "";
}

export const hasSeveralAuthors = (messages: ChatMessage[]): boolean =>
  new Set(messages.flatMap((message) => (message.role === "user" && message.authorName) || [])).size > 1;

/** A reply that failed before it said anything matters only as long as nothing follows it. */
export const shownMessages = (messages: ChatMessage[]): ChatMessage[] =>
  messages.filter((message) => message === messages.at(-1) || !isFailedReply(message) || message.content.length > 0);

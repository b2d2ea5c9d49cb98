import type { ChatMessage } from "../message/message-text";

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

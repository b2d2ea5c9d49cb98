/** What a chat's messages mean for one another: the question that a retry asks again, and whether authors are named. */
import { byTeammate } from "../../../shared/chats/by-teammate";
import { type ChatMessage, plainText } from "../message/message-text";

const isFailedReply = (message: ChatMessage) => message.role === "assistant" && message.status === "error";

/** A question as the viewer asks it again: a colleague's stays theirs, for the assistant works with the viewer's rights. */
export function askedAgain({ content, authorUserId, authorName }: ChatMessage, viewerId: string | undefined): string {
  const text = plainText(content).trim();
  const isOthers = authorUserId !== undefined && authorUserId !== viewerId;
  return text && isOthers ? byTeammate(authorName ?? "A teammate", text) : text;
}

/** The question that a failed reply left unanswered. */
export function textToRetry(messages: ChatMessage[], viewerId: string | undefined): string {
  const [question, reply] = messages.slice(-2);
  return question?.role === "user" && reply && isFailedReply(reply) ? askedAgain(question, viewerId) : "";
}

/** The place from which on everything is the viewer's own: what colleagues said isn't theirs to drop. */
export const ownFrom = (messages: ChatMessage[], viewerId: string | undefined): number =>
  messages.findLastIndex(({ authorUserId }) => authorUserId !== undefined && authorUserId !== viewerId) + 1;

export const hasSeveralAuthors = (messages: ChatMessage[]): boolean =>
  new Set(messages.flatMap((message) => (message.role === "user" && message.authorName) || [])).size > 1;

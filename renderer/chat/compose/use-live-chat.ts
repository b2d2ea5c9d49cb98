import { useQuery } from "convex/react";
import { useMemo } from "react";
import { api as backend } from "../../../backend/_generated/api";
import type { ChatMessage } from "../message/message-text";
import { runningReply } from "../thread/running-reply";
import type { ChatId } from "../turn/turn-writers";

const TAIL = 12;

export type LiveChat = ReturnType<typeof useLiveChat>;

/** What the composer has to know of its chat: its last messages, and whose turn runs in it. */
export function useLiveChat(chatId: ChatId | undefined) {
  const tail = useQuery(backend.chats.tail, chatId ? { chatId, limit: TAIL } : "skip");
  const lock = useQuery(backend.threadDriverLock.getForChat, chatId ? { chatId } : "skip");
  const viewer = useQuery(backend.users.me, {});
  return useMemo(
    () => ({
      chatId,
      tail,
      viewerId: viewer?._id,
      isLoaded: tail !== undefined && lock !== undefined,
      streaming: runningReply(tail),
      /** The name of the colleague whose turn runs here. */
      heldBy: lock?.held && !lock.isMine ? (lock.heldByName ?? "A teammate") : undefined,
      isMine: lock?.held === true && lock.isMine,
      isBlank: !chatId || tail?.length === 0,
    }),
    [chatId, tail, lock, viewer],
  );
}

/** Whether the assistant has spoken since this message; one that left the tail counts as long ago. */
export function isAnswered(tail: ChatMessage[], messageId: string): boolean {
  const place = tail.findIndex((message) => message._id === messageId);
  return tail.slice(place + 1).some((message) => message.role === "assistant");
}

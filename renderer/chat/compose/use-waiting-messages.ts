import { ConvexError } from "convex/values";
import { useEffect, useRef, useState } from "react";
import { errName, extractError, reportCaught, useLatest } from "../../kit";
import type { ChatId, MessageId } from "../turn/turn-driver";
import type { useMatterSend } from "../turn/use-matter-send";
import { isAnswered, type LiveChat } from "./use-live-chat";

export type WaitingMessage = { chatId: ChatId; userMessageId: MessageId; content: string };

/** Messages that wait for a colleague's answer, one a chat; each is asked as soon as the chat is free. */
export function useWaitingMessages(options: {
  chat: LiveChat;
  send: ReturnType<typeof useMatterSend>["send"];
  onError: (message: string) => void;
}) {
  const { chat } = options;
  const [messages, setMessages] = useState<Record<string, WaitingMessage>>({});
  const [asking] = useState(() => new Set<string>());
  const latest = useLatest(options);
  const waiting = chat.chatId ? messages[chat.chatId] : undefined;

  useEffect(() => {
    if (!waiting || !chat.isLoaded || !chat.tail) return;
    const { chatId, content, userMessageId } = waiting;
    const drop = () => setMessages(({ [chatId]: _, ...others }) => others);
    // The colleague's turn may have taken it in and answered it.
    if (isAnswered(chat.tail, userMessageId)) return drop();
    if (chat.streaming || chat.heldBy || asking.has(chatId)) return;
    asking.add(chatId);
    const { send, onError } = latest.current;
    const question = { content, existingUserMessageId: userMessageId, effort: "normal" } as const;
    send({ ...question, activeChatId: chatId, onActiveChat: () => {} })
      .then(drop, (error: unknown) => {
        const data = error instanceof ConvexError ? (error.data as { code?: unknown } | undefined) : undefined;
        if (data?.code === "CONFLICT") return reportCaught("chat-queue", "conflict-retry", { chatId });
        reportCaught("chat-queue", errName(error), { chatId });
        onError(extractError(error) ?? "Could not send queued message");
        drop();
      })
      .finally(() => asking.delete(chatId));
  }, [chat, waiting, asking, latest]);

  const [add] = useState(() => (message: WaitingMessage) => {
    setMessages((all) => ({ ...all, [message.chatId]: message }));
  });
  useLeftWaiting(chat, add);
  return { messages, add };
}

/** Who queued a question and then closed the chat, or the window, finds it still waiting. */
function useLeftWaiting(chat: LiveChat, add: (message: WaitingMessage) => void): void {
  const seen = useRef<ChatId>(undefined);
  useEffect(() => {
    const { chatId, tail, viewerId, isLoaded } = chat;
    if (!chatId || !tail || !viewerId || !isLoaded || seen.current === chatId) return;
    seen.current = chatId;
    const left = tail.findLast((message) => message.queued && message.authorUserId === viewerId);
    if (left && typeof left.content === "string") add({ chatId, userMessageId: left._id, content: left.content });
  }, [chat, add]);
}

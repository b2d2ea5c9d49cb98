import { useEffect, useRef, useState } from "react";
import { errName, extractError, refusalCode, reportCaught, useLatest } from "../../kit";
import { type ChatId, type MessageId, STOPPED_REASONS } from "../turn/turn-driver";
import type { useMatterSend } from "../turn/use-matter-send";
import { isAnswered, type LiveChat } from "./use-live-chat";

export type WaitingMessage = { chatId: ChatId; userMessageId: MessageId; content: string };

/** Messages that wait for a colleague's answer; each is asked, in turn, as soon as its chat is free. */
export function useWaitingMessages(options: {
  chat: LiveChat;
  send: ReturnType<typeof useMatterSend>["send"];
  onError: (message: string) => void;
}) {
  const { chat } = options;
  const [messages, setMessages] = useState<readonly WaitingMessage[]>([]);
  const [asking] = useState(() => new Set<string>());
  const latest = useLatest(options);
  const waiting = messages.find(({ chatId }) => chatId === chat.chatId);

  useEffect(() => {
    if (!waiting || !chat.isLoaded || !chat.tail) return;
    const { chatId, content, userMessageId } = waiting;
    const drop = () => setMessages((all) => all.filter((message) => message.userMessageId !== userMessageId));
    // The colleague's turn may have taken it in and answered it.
    if (isAnswered(chat.tail, userMessageId)) return drop();
    if (chat.streaming || chat.heldBy || asking.has(chatId)) return;
    asking.add(chatId);
    const { send, onError } = latest.current;
    const question = { content, existingUserMessageId: userMessageId, effort: "normal" } as const;
    send({ ...question, activeChatId: chatId, onActiveChat: () => {} })
      .then(drop, (error: unknown) => {
        if (refusalCode(error) === "CONFLICT") return reportCaught("chat-queue", "conflict-retry", { chatId });
        reportCaught("chat-queue", errName(error), { chatId });
        onError(extractError(error) ?? "Could not send queued message");
        drop();
      })
      .finally(() => asking.delete(chatId));
  }, [chat, waiting, asking, latest]);

  const [add] = useState(() => (message: WaitingMessage) => {
    const isKnown = (all: readonly WaitingMessage[]) =>
      all.some((each) => each.userMessageId === message.userMessageId);
    setMessages((all) => (isKnown(all) ? all : [...all, message]));
  });
  useLeftWaiting(chat, add);
  return { waiting, add };
}

/** Who queued questions and then closed the chat, or the window, finds them still waiting. */
function useLeftWaiting(chat: LiveChat, add: (message: WaitingMessage) => void): void {
  const seen = useRef<ChatId>(undefined);
  useEffect(() => {
    const { chatId, tail, viewerId, isLoaded } = chat;
    if (!chatId || !tail || !viewerId || !isLoaded || seen.current === chatId) return;
    seen.current = chatId;
    // A note into a turn that its writer has stopped since starts nothing by itself.
    const last = tail.findLast((message) => message.role === "assistant");
    if (last?.authorUserId === viewerId && STOPPED_REASONS.includes(last.stopReason ?? "")) return;
    for (const { _id, content, queued, authorUserId } of tail) {
      if (!queued || authorUserId !== viewerId || typeof content !== "string") continue;
      add({ chatId, userMessageId: _id, content });
    }
  }, [chat, add]);
}

/** The open chat of somebody's desk, and how questions are asked in it or begin a new one. */
import { useMutation, useQuery } from "convex/react";
import { useRef, useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import { deskChatTitle } from "../../../shared/chats/chat-title";
import type { ChatId } from "../../chat/turn/turn-writers";
import { useTurns } from "../../chat/turn/use-turns";
import { errKind, extractError, reportCaught } from "../../kit";

type SendOptions = {
  /** Begins a chat also where one is open. */
  forceNew?: boolean;
  /** What a new chat is named after; by default its question. */
  titleSource?: string;
};

export function useDeskChat(options: {
  organizationId: Id<"organizations">;
  chatId: ChatId | undefined;
  onActiveChat: (chatId: ChatId) => void;
  onFailed: (why: string | undefined) => void;
}) {
  const { organizationId, chatId, onActiveChat, onFailed } = options;
  const createChat = useMutation(backend.chats.createDeskChat);
  const turns = useTurns();
  const newest = useQuery(backend.chats.tail, chatId ? { chatId, limit: 1 } : "skip")?.at(-1);
  const [underWay, setUnderWay] = useState<string>();
  // Two presses of one moment both see the same drawing.
  const sending = useRef(false);

  const send = async (text: string, { forceNew, titleSource }: SendOptions = {}): Promise<boolean> => {
    const message = text.trim();
    if (!message || sending.current) return false;
    sending.current = true;
    setUnderWay(titleSource?.trim() || message);
    onFailed(undefined);
    let target = forceNew ? undefined : chatId;
    try {
      if (!target) {
        const title = deskChatTitle(titleSource?.trim() || message);
        target = await createChat({ organizationId, title });
        onActiveChat(target);
      }
      await turns.start({ chatId: target, organizationId, message, effort: "normal" });
      return true;
    } catch (error) {
      reportCaught("desk-start", errKind(error), { chatId: target });
      onFailed(extractError(error) ?? "Could not start the chat");
      return false;
    } finally {
      sending.current = false;
      setUnderWay(undefined);
    }
  };
  return {
    send,
    isSending: underWay !== undefined,
    /** The words of the question that is being sent. */
    underWay,
    isStreaming: newest?.role === "assistant" && newest.status === "streaming",
    /** Changes with whatever the assistant may have written by now. */
    progress: [chatId, newest?._id, newest?.status].join(":"),
    stop: () => chatId && turns.stop(chatId, onFailed),
  };
}

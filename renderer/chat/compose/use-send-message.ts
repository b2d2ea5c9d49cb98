/**
 * What becomes of a message: a new turn, a note into the running one, or, while a colleague's answer is under way, one
 * that waits. Where the chat was deleted meanwhile it begins a new one. Messages go out one after the other, and none
 * is dropped on the way.
 */
import { useMutation } from "convex/react";
import { useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import { errName, extractError, refusalCode, reportCaught, reportOnly, useLatest } from "../../kit";
import { usePlatform } from "../../platform/platform";
import { cancelLocalTurn, hasLocalTurn, interjectLocalTurn } from "../turn/running-turns";
import type { ChatId, MessageId } from "../turn/turn-writers";
import { type MatterId, useMatterSend } from "../turn/use-matter-send";
import type { LiveChat } from "./use-live-chat";
import { queuedHere, useWaitingMessages } from "./use-waiting-messages";

type Message = {
  text: string;
  chatId?: ChatId;
  /** Written in the composer, so what was sent leaves the draft. */
  isDraft: boolean;
};
type Outbox = {
  messages: Message[];
  /** The chat that a first question has begun: what was said meanwhile belongs into it. */
  startedChat?: ChatId;
};

export type SendJob = ReturnType<typeof useSendJob>;

export function useSendJob(options: {
  matterId: MatterId;
  chat: LiveChat;
  /** Called with a chat that a question began, before the question counts as sent. */
  onActiveChat: (chatId: ChatId, question: Message) => void;
  /** Called with each message that went through, and the chat it was written in. */
  onSent: (message: Message) => void;
  onFailed: (message: Message) => void;
}) {
  const { chat, matterId } = options;
  const { agent } = usePlatform();
  const { send } = useMatterSend(matterId);
  const queue = useMutation(backend.chats.queueUserMessage);
  const latest = useLatest(options);
  const [isSending, setIsSending] = useState(false);
  const [error, setError] = useState<string>();
  /** The user's note into a running turn, by chat. */
  const [notes, setNotes] = useState<Record<string, MessageId>>({});
  const waiting = useWaitingMessages({ chat, isSending, send, onError: setError });
  const [outbox] = useState<Outbox>(() => ({ messages: [] }));

  /** Stores a message that no turn has taken in yet. */
  const putInChat = async (chatId: ChatId, content: string): Promise<MessageId> => {
    const { userMessageId } = await queue({ chatId, content });
    queuedHere.add(userMessageId);
    return userMessageId;
  };

  /** True when the running turn took the message in; else the id under which it is stored by now. */
  const interject = async (chatId: ChatId, text: string): Promise<true | MessageId> => {
    const userMessageId = await putInChat(chatId, text);
    const isTaken = await interjectLocalTurn(agent, chatId, text).catch(() => false);
    if (isTaken) setNotes((all) => ({ ...all, [chatId]: userMessageId }));
    return isTaken || userMessageId;
  };

  const deliver = async (message: Message): Promise<void> => {
    const { chatId } = message;
    try {
      await deliverInto(chatId, message);
    } catch (failure) {
      if (!chatId || refusalCode(failure) !== "NOT_FOUND") throw failure;
      // Somebody has deleted the chat: nobody will read what still runs in it, and the question begins another.
      cancelLocalTurn(chatId)?.catch(reportOnly("turn-cancel", { chatId }));
      await deliverInto(undefined, message);
    }
  };

  const deliverInto = async (chatId: ChatId | undefined, message: Message): Promise<void> => {
    const { text } = message;
    const live = latest.current.chat;
    const isShown = chatId !== undefined && chatId === live.chatId;
    // It is asked when the answer that runs now has landed.
    if (isShown && live.heldBy) return void (await putInChat(chatId, text));
    let existingUserMessageId: MessageId | undefined;
    try {
      // What this window has begun itself may not show in the chat yet.
      const isDriven = chatId !== undefined && hasLocalTurn(chatId);
      if (isDriven) {
        const taken = await interject(chatId, text);
        if (taken === true) return;
        existingUserMessageId = taken;
      }
      const onActiveChat = (started: ChatId) => {
        outbox.startedChat = started;
        latest.current.onActiveChat(started, message);
      };
      await send({ content: text, effort: "normal", activeChatId: chatId, onActiveChat, existingUserMessageId });
    } catch (failure) {
      const code = refusalCode(failure);
      if (!chatId || code === "NOT_FOUND") throw failure;
      if (existingUserMessageId) return; // It stands in the chat, and is asked as one that waits.
      if (code !== "CONFLICT") throw failure;
      await putInChat(chatId, text);
    }
  };

  const run = async (first: Message) => {
    outbox.messages.push(first);
    if (outbox.messages.length > 1) return; // The run that is under way takes it along.
    setIsSending(true);
    for (let message = outbox.messages[0]; message; message = outbox.messages[0]) {
      setError(undefined);
      try {
        await deliver(message.chatId ? message : { ...message, chatId: outbox.startedChat });
        latest.current.onSent(message);
      } catch (failure) {
        reportCaught("chat-send", errName(failure));
        latest.current.onFailed(message);
        setError(extractError(failure) ?? "Could not send message");
      }
      outbox.messages.shift();
    }
    outbox.startedChat = undefined;
    setIsSending(false);
  };

  return {
    isSending,
    error,
    showError: setError,
    /** A message that goes out when a colleague's answer has landed. */
    waitingHere: waiting,
    noteHere: chat.chatId ? notes[chat.chatId] : undefined,
    run: (text: string, isDraft: boolean) => void run({ text, chatId: chat.chatId, isDraft }),
  };
}

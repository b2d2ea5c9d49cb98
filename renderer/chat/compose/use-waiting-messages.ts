/** Questions asked while a colleague's answer runs: they wait, and are asked one by one when the chat is free. */
import { useEffect, useReducer, useState } from "react";
import { errName, extractError, refusalCode, reportCaught, useLatest } from "../../kit";
import type { ChatMessage } from "../message/message-text";
import type { useMatterSend } from "../turn/use-matter-send";
import type { LiveChat } from "./use-live-chat";

/** Messages that this window has put into a chat to wait. The answer belongs on the screen on which they were written. */
export const queuedHere = new Set<string>();
/** How long a window leaves it to the others to ask what they have written. */
const OTHERS_FIRST_MS = 10_000;
const LOOK_AGAIN_MS = 1000;

/**
 * The user's messages that wait for a colleague's answer; each is asked, in turn, as soon as the chat is free. They are
 * marked in the chat itself, so they are asked too when the window was closed meanwhile, and by one window only.
 */
export function useWaitingMessages(options: {
  chat: LiveChat;
  /** What is being sent now is marked as waiting too until a turn has it. */
  isSending: boolean;
  send: ReturnType<typeof useMatterSend>["send"];
  onError: (message: string) => void;
}): ChatMessage | undefined {
  const { chat, isSending } = options;
  const [asking] = useState(() => new Set<string>());
  const [refused] = useState(() => new Set<string>());
  const latest = useLatest(options);
  // Where a refusal comes late, the chat has come to rest already, and no change of it follows any more.
  const [refusals, lookAgain] = useReducer((refusals: number) => refusals + 1, 0);
  const waiting = chat.tail?.find(
    ({ _id, queued, authorUserId }) => queued && authorUserId === chat.viewerId && !refused.has(_id),
  );

  // biome-ignore lint/correctness/useExhaustiveDependencies: after a refusal there may be something left to ask
  useEffect(() => {
    if (!waiting || isSending || !chat.isLoaded || chat.streaming || chat.heldBy) return;
    const { _id: existingUserMessageId, content, chatId } = waiting;
    if (typeof content !== "string" || asking.has(chatId)) return;
    const ask = () => {
      asking.add(chatId);
      const { send, onError } = latest.current;
      send({ content, effort: "normal", existingUserMessageId, activeChatId: chatId, onActiveChat: () => {} })
        .catch((error: unknown) => {
          const code = refusalCode(error);
          if (code === "PRECONDITION_FAILED" || code === "CONFLICT") setTimeout(lookAgain, LOOK_AGAIN_MS);
          if (code === "PRECONDITION_FAILED") return; // Another window was first, or the turn that just ended took it in.
          if (code === "CONFLICT") return reportCaught("chat-queue", "conflict-retry", { chatId });
          refused.add(existingUserMessageId);
          reportCaught("chat-queue", errName(error), { chatId });
          onError(extractError(error) ?? "Could not send queued message");
        })
        .finally(() => asking.delete(chatId));
    };
    if (queuedHere.has(existingUserMessageId)) return ask();
    const timer = setTimeout(ask, OTHERS_FIRST_MS);
    return () => clearTimeout(timer);
  }, [chat, waiting, isSending, asking, refused, latest, refusals]);

  return waiting;
}

import { useEffect } from "react";
import { reportOnly } from "../../kit";
import { usePlatform } from "../../platform/platform";
import { hasOpenQuestion } from "../message/message-text";
import { hasLocalTurn, interjectLocalTurn } from "../turn/running-turns";
import type { LiveChat } from "./use-live-chat";

/** Messages that this window has handed on, also before it left the chat and came back. */
export const relayedHere = new Set<string>();

/** Hands what colleagues write during this user's turn on to the assistant, each message once. */
export function useRelay(chat: LiveChat): void {
  const { agent } = usePlatform();
  useEffect(() => {
    const { chatId, tail, streaming, viewerId } = chat;
    if (!chatId || !tail || !streaming || !viewerId || !chat.isMine || !hasLocalTurn(chatId)) return;
    // A question card is taken back when a message comes in, with all that was filled in.
    if (hasOpenQuestion(streaming)) return;
    const isFromColleague = (author: string | undefined) => author !== undefined && author !== viewerId;
    for (const message of tail.slice(tail.indexOf(streaming) + 1)) {
      const { _id, role, content, authorUserId, authorName, byGuest } = message;
      if (role !== "user" || !isFromColleague(authorUserId) || relayedHere.has(_id)) continue;
      // It would be answered with the other's rights. It is asked in a turn of its writer's own.
      if (byGuest || streaming.byGuest) continue;
      relayedHere.add(_id);
      if (typeof content !== "string" || !content.trim()) continue;
      interjectLocalTurn(agent, chatId, content, authorName ?? "A teammate")
        .catch((error: unknown) => {
          reportOnly("chat-relay", { chatId })(error);
          return false;
        })
        .then((isTaken) => {
          if (!isTaken) relayedHere.delete(_id);
        });
    }
  }, [agent, chat]);
}

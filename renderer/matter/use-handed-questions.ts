/** Questions for a matter that come from outside its composer: other screens, the palette, a page of the matter. */
import { useCallback, useEffect } from "react";
import type { ChatId } from "../chat/turn/turn-writers";
import { type MatterId, useMatterSend } from "../chat/turn/use-matter-send";
import { describeMutationError, notify, useLatest } from "../kit";
import {
  attachAskReturnChat,
  consumePendingAsk,
  PENDING_ASK_EVENT,
  peekPendingAsk,
  setAskReturn,
  setPendingAsk,
} from "../platform/matter/pending-ask";

const NOT_SENT = "Your question was not sent. Check your connection and try again.";

type Options = {
  matterId: MatterId;
  /** The matter and its chats are known. */
  isReady: boolean;
  /** The page of the matter that is shown, or its chat. */
  place: string | undefined;
  activeChatId?: ChatId;
  firstChatId?: ChatId;
  isComposerShown: boolean;
  onActiveChat: (chatId: ChatId) => void;
};

/**
 * Asks for a page of the matter; the chat that the question begins is named before it opens. Answers why there is none:
 * the question is still with the page.
 */
export type AskFromPage = (question: string, onBegun: (chatId: ChatId) => void) => Promise<string | undefined>;

export function useHandedQuestions(options: Options): AskFromPage {
  const { matterId, isReady } = options;
  const { send } = useMatterSend(matterId);
  const latest = useLatest(options);
  /** Whoever has gone to another page of the matter while the chat began stays there. */
  const openFrom = useCallback(
    (place: string | undefined, chatId: ChatId) => {
      if (latest.current.place === place) latest.current.onActiveChat(chatId);
    },
    [latest],
  );

  const sendHanded = useCallback(async () => {
    const ask = consumePendingAsk(matterId);
    if (!ask) return;
    const { text, returnTo } = ask;
    if (returnTo) setAskReturn({ matterId, ...returnTo });
    const { activeChatId, place } = latest.current;
    const open = (chatId: ChatId) => {
      attachAskReturnChat(matterId, chatId);
      openFrom(place, chatId);
    };
    try {
      await send({ content: text.trim(), effort: "normal", activeChatId, onActiveChat: open });
    } catch (error) {
      notify(describeMutationError("pending-ask-send", error, { matterId }, NOT_SENT), { tone: "bad" });
      setPendingAsk(matterId, text, { returnTo }); // Back to the composer: nothing that was asked is lost.
    }
  }, [matterId, send, latest, openFrom]);

  useEffect(() => {
    if (!isReady) return;
    const look = () => {
      const { activeChatId, firstChatId, isComposerShown, onActiveChat } = latest.current;
      const ask = peekPendingAsk(matterId);
      if (!ask || isComposerShown) return; // The composer takes it by itself.
      const chatId = activeChatId ?? firstChatId;
      if (ask.autoSend) void sendHanded();
      else if (chatId) onActiveChat(chatId);
    };
    const onEvent = (event: Event) => {
      if ((event as CustomEvent<unknown>).detail === matterId) look();
    };
    look();
    window.addEventListener(PENDING_ASK_EVENT, onEvent);
    return () => window.removeEventListener(PENDING_ASK_EVENT, onEvent);
  }, [matterId, isReady, latest, sendHanded]);

  return useCallback(
    async (question, onBegun) => {
      const { activeChatId, place } = latest.current;
      const open = (chatId: ChatId) => {
        onBegun(chatId);
        openFrom(place, chatId);
      };
      try {
        await send({ content: question, effort: "normal", activeChatId, onActiveChat: open });
        return undefined;
      } catch (error) {
        return describeMutationError("ask-from-page", error, { matterId }, NOT_SENT);
      }
    },
    [matterId, send, latest, openFrom],
  );
}

import { useEffect } from "react";
import { useLatest } from "../../kit";
import { readDraft, sendingDraftKey, storeDraft } from "./stored-drafts";
import type { Draft } from "./use-draft";
import type { LiveChat } from "./use-live-chat";

/**
 * A window can be reloaded, or crash, while a question is on its way. Its text is still in the draft then; once it
 * shows in the chat it leaves the draft, so that nobody asks it twice.
 */
export function useArrivedQuestion(chat: LiveChat, draft: Draft, isSending: boolean) {
  const latest = useLatest(draft);
  useEffect(() => {
    const { chatId, tail, viewerId } = chat;
    if (!chatId || !tail || !viewerId || isSending) return;
    const [after = "", text = ""] = splitOnce(readDraft(sendingDraftKey(chatId)));
    if (!text) return;
    const since = tail.slice(tail.findIndex((message) => message._id === after) + 1);
    if (
      !since.some(({ authorUserId, role, content }) => role === "user" && authorUserId === viewerId && content === text)
    )
      return;
    storeDraft(sendingDraftKey(chatId), "");
    latest.current.removeSent(chatId, text);
  }, [chat, isSending, latest]);

  return {
    goes(text: string) {
      if (chat.chatId) storeDraft(sendingDraftKey(chat.chatId), `${chat.tail?.at(-1)?._id ?? ""}\n${text}`);
    },
    isDecided(chatId: string | undefined) {
      if (chatId) storeDraft(sendingDraftKey(chatId), "");
    },
  };
}

function splitOnce(stored: string): string[] {
  const end = stored.indexOf("\n");
  return end < 0 ? [] : [stored.slice(0, end), stored.slice(end + 1)];
}

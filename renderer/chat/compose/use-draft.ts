import { useEffect, useLayoutEffect, useRef, useState } from "react";
import { useLatest } from "../../kit";
import { blankDraftKey, chatDraftKey, readDraft, storeDraft, withoutSent } from "./stored-drafts";

const UNDO_CLEAR_MS = 3000;

export type Draft = ReturnType<typeof useDraft>;

/** The text in the composer: one for each chat. */
export function useDraft(matterId: string, chatId: string | undefined, isBlankChat: boolean) {
  const [draft, setDraft] = useState(() => (chatId ? readDraft(chatDraftKey(chatId)) : ""));
  const latest = useLatest({ draft, chatId, isBlankChat });
  const cleared = useRef({ text: "", at: 0 });

  const change = (text: string) => {
    setDraft(text);
    latest.current = { ...latest.current, draft: text };
    if (chatId) storeDraft(chatDraftKey(chatId), text);
    if (isBlankChat || !text) storeDraft(blankDraftKey(matterId), text);
  };

  const shownChat = useRef(chatId);
  useLayoutEffect(() => {
    if (shownChat.current === chatId) return;
    shownChat.current = chatId;
    setDraft(chatId ? readDraft(chatDraftKey(chatId)) : "");
  }, [chatId]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: looked at once for each blank chat
  useEffect(() => {
    if (isBlankChat) setDraft((text) => text || readDraft(blankDraftKey(matterId)));
  }, [isBlankChat, matterId, chatId]);

  return {
    text: draft,
    change,
    clear() {
      if (draft.trim()) cleared.current = { text: draft, at: Date.now() };
      change("");
    },
    /** Brings back what was just cleared; false when there is nothing to bring back. */
    undoClear(): boolean {
      const { text, at } = cleared.current;
      if (draft.trim() || !text || Date.now() - at >= UNDO_CLEAR_MS) return false;
      cleared.current = { text: "", at: 0 };
      change(text);
      return true;
    },
    /** The question began a chat: what was typed after it moves there. */
    moveTo(startedChat: string, sent: string) {
      storeDraft(chatDraftKey(startedChat), withoutSent(latest.current.draft, sent));
      storeDraft(blankDraftKey(matterId), "");
    },
    /** Takes the sent text out of the draft it came from, whatever chat is shown by now. */
    removeSent(sentFrom: string | undefined, text: string) {
      const now = latest.current;
      if (sentFrom) {
        const key = chatDraftKey(sentFrom);
        storeDraft(key, withoutSent(readDraft(key), text));
      }
      storeDraft(blankDraftKey(matterId), withoutSent(readDraft(blankDraftKey(matterId)), text));
      // A question that began a chat was typed before that chat had an id.
      if (now.chatId === sentFrom || !sentFrom) setDraft((current) => withoutSent(current, text));
    },
  };
}

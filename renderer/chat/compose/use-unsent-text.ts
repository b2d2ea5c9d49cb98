/** Keeps the unsent text of each chat's message box, so that it is there again after a change of chat or a reload. */
import { useEffect, useLayoutEffect, useRef, useState } from "react";
import { flushSync } from "react-dom";
import { useLatest } from "../../kit";
import { blankDraftKey, chatDraftKey, readDraft, storeDraft, withoutSent } from "../../platform/unsent-text";
import { useClearUndo } from "./use-clear-undo";

export type Draft = ReturnType<typeof useDraft>;

export function useDraft(matterId: string, chatId: string | undefined, isBlankChat: boolean) {
  const [draft, setDraft] = useState(() => (chatId ? readDraft(chatDraftKey(chatId)) : ""));
  const latest = useLatest({ draft, chatId, isBlankChat });

  /** The chat that a question from here has begun, while it is being opened. */
  const begun = useRef<{ chatId: string; sent: string }>(undefined);
  const change = (text: string) => {
    setDraft(text);
    latest.current = { ...latest.current, draft: text };
    if (!chatId && begun.current) {
      const { sent, chatId } = begun.current;
      return storeDraft(chatDraftKey(chatId), withoutSent(text, sent));
    }
    if (chatId) storeDraft(chatDraftKey(chatId), text);
    if (isBlankChat || !text) storeDraft(blankDraftKey(matterId), text);
  };

  /** Before the next key arrives: it would bring back what the field still showed. */
  const showAtOnce = (next: (draft: string) => string) => flushSync(() => setDraft(next));

  const cleared = useClearUndo(draft, change, chatId);

  const shownChat = useRef(chatId);
  useLayoutEffect(() => {
    if (shownChat.current === chatId) return;
    shownChat.current = chatId;
    begun.current = undefined;
    setDraft(chatId ? readDraft(chatDraftKey(chatId)) : "");
  }, [chatId]);

  useEffect(() => {
    if (!isBlankChat) return;
    const written = readDraft(blankDraftKey(matterId));
    const ofChat = chatId ? readDraft(chatDraftKey(chatId)) : "";
    // Its chat may have been deleted while somebody wrote in it: nobody would find these words there again.
    if (!written && ofChat) storeDraft(blankDraftKey(matterId), ofChat);
    setDraft((text) => text || written);
  }, [isBlankChat, matterId, chatId]);

  /** Somebody else has begun the chat: what is being written here belongs to it, and not into the next blank one. */
  const blankChat = useRef<string>(undefined);
  useEffect(() => {
    if (!isBlankChat && chatId && blankChat.current === chatId) storeDraft(blankDraftKey(matterId), "");
    blankChat.current = isBlankChat ? chatId : undefined;
  }, [isBlankChat, matterId, chatId]);

  return {
    text: draft,
    change,
    clear: cleared.clear,
    undoClear: cleared.undo,
    /** The question began a chat: what was typed after it moves there. */
    moveTo(startedChat: string, sent: string) {
      begun.current = { chatId: startedChat, sent };
      storeDraft(chatDraftKey(startedChat), withoutSent(latest.current.draft, sent));
      storeDraft(blankDraftKey(matterId), "");
    },
    /** Puts a text that could not be sent before whatever its chat's draft holds. */
    putBack(chatOfText: string | undefined, text: string) {
      const join = (draft: string) => (draft.trim() ? `${text}\n\n${draft}` : text);
      const key = chatOfText ? chatDraftKey(chatOfText) : blankDraftKey(matterId);
      storeDraft(key, join(readDraft(key)));
      if (latest.current.chatId === chatOfText) showAtOnce(join);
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
      if (now.chatId === sentFrom || !sentFrom) showAtOnce((current) => withoutSent(current, text));
    },
  };
}

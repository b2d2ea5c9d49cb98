/** Keeps a question from being asked twice when its chat was left, or the window reloaded, while it was being sent. */
import { useEffect, useReducer } from "react";
import { useLatest, useShown } from "../../kit";
import { readDraft, sendingDraftKey, storeDraft } from "../../platform/unsent-text";
import type { LiveChat } from "./use-live-chat";
import type { Draft } from "./use-unsent-text";

const LOOK_MS = 500;

/** Chats to which this window is sending a question, whether they are still on screen or not. */
const sendingTo = new Set<string>();
/** Those whose question has arrived after its composer was left: another composer may still show the text. */
const arrivedIn = new Set<string>();

/**
 * A chat can be left, and a window reloaded, while a question is on its way. Its text is still in the draft then; once
 * it shows in the chat it leaves the draft, so that nobody asks it twice.
 */
export function useArrivedQuestion(chat: LiveChat, draft: Draft, isSending: boolean) {
  const { chatId } = chat;
  const latest = useLatest(draft);
  const isShown = useShown();
  // A composer that was left meanwhile may be the one that sends it, and says nothing here when it is done.
  const [looks, lookAgain] = useReducer((looks: number) => looks + 1, 0);
  // biome-ignore lint/correctness/useExhaustiveDependencies: each look may find what another composer has sent
  useEffect(() => {
    if (!chatId || isSending) return;
    const { after, text } = readSending(chatId);
    // By their age: messages that wait change their places.
    const isInChat = chat.tail?.some(
      ({ authorUserId, content, _creationTime }) =>
        authorUserId === chat.viewerId && content === text && _creationTime > after,
    );
    if (!arrivedIn.delete(chatId) && !isInChat) return;
    storeDraft(sendingDraftKey(chatId), "");
    if (text) latest.current.removeSent(chatId, text);
  }, [chat, chatId, isSending, latest, looks]);

  const isUnderWay = () =>
    chatId !== undefined &&
    (sendingTo.has(chatId) ||
      // For a moment the messages may be those of the last visit.
      arrivedIn.has(chatId) ||
      (!(chat.tail && chat.viewerId) && readSending(chatId).text !== undefined));
  const isWaiting = isUnderWay();
  useEffect(() => {
    if (!isWaiting) return;
    const timer = setInterval(lookAgain, LOOK_MS);
    return () => clearInterval(timer);
  }, [isWaiting]);

  return {
    /** Also while nobody can tell yet whether it has arrived. */
    isUnderWay,
    begin(text: string) {
      if (!chatId) return;
      sendingTo.add(chatId);
      const newest = Math.max(0, ...(chat.tail ?? []).map(({ _creationTime }) => _creationTime));
      storeDraft(sendingDraftKey(chatId), `${newest}\n${text}`);
    },
    end(sentTo: string | undefined, hasArrived: boolean) {
      if (!sentTo) return;
      sendingTo.delete(sentTo);
      // A composer that was opened since shows the text, and takes it out by itself.
      if (isShown.current || !hasArrived) storeDraft(sendingDraftKey(sentTo), "");
      else arrivedIn.add(sentTo);
    },
  };
}

function readSending(chatId: string): { after: number; text?: string } {
  const [, after, text] = /^(.*)\n([\s\S]*)$/.exec(readDraft(sendingDraftKey(chatId))) ?? [];
  return { after: Number(after), text };
}

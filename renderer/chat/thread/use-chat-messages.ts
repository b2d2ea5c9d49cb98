/*
 * Supplies a chat's messages page by page and lets the viewer start again from one of them. The
 * query's order is reversed for display. A restart runs in a fixed order: cancel the running turn,
 * restart on the backend, adjust the title, then send the text anew.
 */
import { useMutation, usePaginatedQuery, useQuery } from "convex/react";
import { useCallback, useMemo } from "react";
import { api as backend } from "../../../backend/_generated/api";
import { chatTitle, deskChatTitle, titleAfterEdit } from "../../../shared/chats/chat-title";
import { untilDone } from "../../../shared/until-done";
import { reportOnly, tellFailure, useLatest } from "../../kit";
import { usePlatform } from "../../platform/platform";
import { type ChatMessage, plainText } from "../message/message-text";
import type { ChatId } from "../turn/turn-writers";
import { askedAgain } from "./shown-messages";

const PAGE = 50;

/** The live messages of a chat, oldest first, with the way back to earlier ones; none while they load. */
export function useChatMessages(chatId: ChatId, onResend: ((text: string) => void) | undefined) {
  const { agent } = usePlatform();
  const viewer = useQuery(backend.users.me, {});
  const { results, status, loadMore } = usePaginatedQuery(
    backend.chats.listMessagesPage,
    { chatId },
    { initialNumItems: PAGE },
  );
  const chat = useQuery(backend.chats.getChat, { chatId });
  const restart = useMutation(backend.chats.restartFromMessage);
  const rename = useMutation(backend.chats.renameChat);
  // These three are read through .current after the awaits in restartFrom, by which time their
  // values may have changed.
  const resend = useLatest(onResend);
  const title = useLatest(chat?.title);
  const viewerId = useLatest(viewer?._id);

  const restartFrom = useCallback(
    async (message: ChatMessage, edited: string): Promise<boolean> => {
      const text = edited.trim();
      // A blank edit counts as handled: nothing is cancelled, restarted or sent.
      if (!text) return true;
      // Awaited so that the cancel request comes before the restart; if it fails, that is reported
      // and the restart is still tried.
      await agent.cancel(chatId).catch(reportOnly("agent-cancel", { chatId }));
      const isRestarted = await untilDone(() => restart({ messageId: message._id })).then(
        () => true,
        (error) => {
          tellFailure("chat-restart", { chatId })(error); // Another person's turn may run here.
          return false;
        },
      );
      if (!isRestarted) return false;
      const renewed = titleAfterEdit(
        title.current,
        plainText(message.content),
        text,
        message.matterId ? chatTitle : deskChatTitle,
      );
      // Not awaited, so a slow or failed rename doesn't hold up the message.
      if (renewed) void rename({ chatId, title: renewed }).catch(reportOnly("chat-rename", { chatId }));
      // Both sides are trimmed. Unchanged text may still be a colleague's and goes through
      // askedAgain; edited text is sent as the viewer's own.
      const isAsItStood = text === plainText(message.content).trim();
      resend.current?.(isAsItStood ? askedAgain(message, viewerId.current) : text);
      return true;
    },
    [agent, chatId, restart, rename, resend, title, viewerId],
  );

  const isLoading = status === "LoadingFirstPage";
  // Undefined means loading, an empty array a chat without messages. toReversed copies, so the
  // query's own array stays as it is.
  const messages = useMemo(() => (isLoading ? undefined : results.toReversed()), [results, isLoading]);
  return {
    messages,
    viewerId: viewer?._id,
    earlier: status === "CanLoadMore" ? "more" : status === "LoadingMore" ? "loading" : "none",
    loadEarlier: () => loadMore(PAGE),
    restartFrom,
    mayDelete: chat?.mayDelete ?? false,
  } as const;
}

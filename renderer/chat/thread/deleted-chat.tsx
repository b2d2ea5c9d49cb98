/** What is shown when a chat was deleted while it was open. */
import { useRef } from "react";
import type { ChatId } from "../turn/turn-writers";
import { ChatIntro } from "./chat-body";

/** True when the chat has gone while it was open. One that was left blank goes by itself, and nobody misses it. */
export function useDeletedHere(chatId: ChatId | undefined, chat: { _id: ChatId } | null | undefined): boolean {
  const seen = useRef<ChatId>(undefined);
  if (chat) seen.current = chat._id;
  return chat === null && seen.current === chatId;
}

export const DeletedChat = ({ mayAsk }: { mayAsk: boolean }) => (
  <ChatIntro lead="This chat was deleted.">
    {mayAsk && "What you ask now begins a new one. "}Saved drafts stay in the matter.
  </ChatIntro>
);

/*
 * Sends each chat that is left to discardIfBlank; whether it is blank is not checked here. One
 * effect handles a switch to another chat, the other the unmounting, and both read the last open
 * chat from one ref.
 */
import { useMutation } from "convex/react";
import { useEffect, useRef } from "react";
import { api as backend } from "../../../backend/_generated/api";
import type { ChatId } from "../../chat/turn/turn-writers";
import type { MatterId } from "../../chat/turn/use-matter-send";
import { reportOnly } from "../../kit";

/** Takes back chats that were opened and left without a word. */
export function useBlankChatDiscard(matterId: MatterId, chatId: ChatId | undefined): void {
  const discard = useMutation(backend.chats.discardIfBlank);
  const openChat = useRef(chatId);
  useEffect(() => {
    const left = openChat.current;
    openChat.current = chatId;
    if (left && left !== chatId) discard({ chatId: left }).catch(reportOnly("chat-discard-blank", { matterId }));
  }, [matterId, chatId, discard]);
  const leaving = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => {
    clearTimeout(leaving.current); // The screen was only built anew.
    return () => {
      // The timer lets an immediate remount cancel the discard through clearTimeout; without it,
      // the chat still on screen would be sent.
      leaving.current = setTimeout(() => {
        const left = openChat.current;
        if (left) discard({ chatId: left }).catch(reportOnly("chat-discard-blank", { matterId }));
      });
    };
  }, [matterId, discard]);
}

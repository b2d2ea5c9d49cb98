/*
 * Shows a chat's name as a button and swaps it for a text field while the name is edited. A single
 * state, typed, holds the text and also tells the two modes apart: undefined means the button.
 * Enter and leaving the field commit, while Escape drops the text. The new name is not kept here;
 * what is shown comes from the chat query.
 */
import { useQuery } from "convex/react";
import { Pencil } from "lucide-react";
import { useEffect, useRef, useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import { tellFailure } from "../../kit";
import { chatName } from "../../platform/matter/chat-name";
import type { ChatId } from "../turn/turn-writers";
import { useRenameChat } from "../turn/use-rename-chat";

/** The chat's name, which becomes a field when pressed. */
export function ChatTitle({ chatId, isFixed = false }: { chatId: ChatId; isFixed?: boolean }) {
  const chat = useQuery(backend.chats.getChat, { chatId });
  const rename = useRenameChat();
  const [typed, setTyped] = useState<string>();
  const button = useRef<HTMLButtonElement>(null);
  const isTyping = typed !== undefined;
  // The cleanup runs once the field has given way to the button, when the ref is set again. Focus
  // moves to the button if the page body holds it, so a user who clicked into another control
  // stays there.
  useEffect(() => {
    if (!isTyping) return;
    return () => {
      if (document.activeElement === document.body) button.current?.focus(); // The field took it along.
    };
  }, [isTyping]);
  // Stands below the hooks because React needs them to run in the same order on every render, also
  // while the chat is still loading.
  if (!chat) return null;
  const shown = chatName(chat);
  if (isFixed) {
    return (
      <span dir="auto" className="truncate" title={shown}>
        {shown}
      </span>
    );
  }
  const commit = () => {
    // A blank name keeps the old one, and an unchanged one is not sent: “ Lease ” for a chat
    // titled “Lease” is trimmed and causes no call.
    const title = typed?.trim();
    setTyped(undefined);
    if (title && title !== (chat.title ?? "")) rename({ chatId, title }).catch(tellFailure("chat-rename", { chatId }));
  };
  if (!isTyping) {
    return (
      <button
        ref={button}
        type="button"
        data-tip="Rename chat"
        onClick={() => setTyped(chat.title ?? "")}
        className="flex min-w-0 items-center gap-1.5 font-semibold"
      >
        <span dir="auto" className="truncate">
          {shown}
        </span>
        <Pencil aria-hidden="true" size={12} className="flex-none" />
      </button>
    );
  }
  return (
    <input
      // biome-ignore lint/a11y/noAutofocus: the user has just pressed the name to change it
      autoFocus
      aria-label="Name of the chat"
      placeholder="Ask name…"
      value={typed}
      onChange={(event) => setTyped(event.target.value)}
      onBlur={commit}
      onKeyDown={(press) => {
        if (press.key !== "Enter" && press.key !== "Escape") return;
        // Else Return would press the button that takes the field's place, and open it again.
        press.preventDefault();
        if (press.key === "Enter") commit();
        else setTyped(undefined);
      }}
      className="-my-0.5 -ml-[9px] h-6 w-80 max-w-full min-w-0 rounded-control border border-line-field bg-surface px-2 font-semibold outline-none focus:border-focus"
    />
  );
}

/** The matter's chats, favourites first; archives them, and deletes them after a question. */
import { useState } from "react";
import type { ChatId } from "../../chat/turn/turn-writers";
import { ConfirmModal, ContextMenu, ListBand, RowMenuItem, Rows } from "../../kit";
import { useSay } from "../../platform/firm";
import { ChatLine } from "./chat-line";
import type { ChatRow } from "./chat-rules";
import type { MatterChats } from "./use-matter-chats";

type ChatGroupsProps = {
  /**
   * Source of the per-chat details and of all writes; the component itself keeps only which menu
   * or question is open.
   */
  book: MatterChats;
  favorites: readonly ChatRow[];
  /**
   * The caller splits the chats beforehand. An empty group is left out together with its band.
   */
  recent: readonly ChatRow[];
  /** Without favourites the others need no name. */
  namesRecent: boolean;
  onOpen: (chatId: ChatId) => void;
};

/**
 * Both groups are drawn by the same helper and share one menu and one delete question, which stand
 * outside the rows.
 */
export function ChatGroups({ book, favorites, recent, namesRecent, onOpen }: ChatGroupsProps) {
  // One value for the whole list, so opening a menu on another chat replaces the first. It carries
  // both the place on screen and the chat that the actions apply to.
  const [menu, setMenu] = useState<{ x: number; y: number; chatId: ChatId }>();
  // Kept apart from the menu, because the menu closes as soon as Delete is pressed while the
  // question still has to know its chat.
  const [doomed, setDoomed] = useState<ChatId>();
  // Looks up work, summary and typist by chat id for each row. The label names the group for the
  // list itself; the visible band is drawn separately.
  const lines = (label: string, chats: readonly ChatRow[]) => (
    <Rows label={label}>
      {chats.map((chat) => (
        <ChatLine
          key={chat._id}
          chat={chat}
          work={book.workOf(chat._id)}
          summary={book.summaryOf(chat._id)}
          typist={book.typingIn(chat._id)}
          isMenuOpen={menu?.chatId === chat._id}
          onOpen={() => onOpen(chat._id)}
          onStar={() => book.toggleFavorite(chat)}
          onRename={(title) => book.rename(chat._id, title)}
          isFixed={!book.mayAsk}
          onMenu={(place) => setMenu({ ...place, chatId: chat._id })}
        />
      ))}
    </Rows>
  );
  return (
    <>
      {favorites.length > 0 && (
        <>
          <ListBand label="Favorites" />
          <div className="border-t border-line">{lines("Favorites", favorites)}</div>
        </>
      )}
      {recent.length > 0 && (
        <>
          {(namesRecent || favorites.length > 0) && <ListBand label="Recent" />}
          <div className="border-t border-line first:border-t-0">{lines("Recent", recent)}</div>
        </>
      )}
      {menu && (
        <ContextMenu {...menu} onClose={() => setMenu(undefined)}>
          <RowMenuItem
            label="Archive chat"
            onClick={() => {
              // Archiving asks nothing first, unlike deleting.
              book.setArchived(menu.chatId, true);
              setMenu(undefined);
            }}
          />
          <RowMenuItem
            label="Delete chat"
            tone="danger"
            onClick={() => {
              // Only opens the question; the chat is removed when DeleteChatModal is confirmed.
              setDoomed(menu.chatId);
              setMenu(undefined);
            }}
          />
        </ContextMenu>
      )}
      {doomed && <DeleteChatModal onDelete={() => book.remove(doomed)} onClose={() => setDoomed(undefined)} />}
    </>
  );
}

/** Asks before a chat goes for good. */
export const DeleteChatModal = (props: { onDelete: () => Promise<unknown>; onClose: () => void }) => {
  const say = useSay();
  return (
    <ConfirmModal
      open
      tone="danger"
      title="Delete this chat?"
      body={
        <>
          This permanently removes the chat and its full conversation for everyone on the matter.{" "}
          <strong>Consider Archive instead</strong> — it tucks the chat away but keeps every message recoverable.
        </>
      }
      confirmLabel="Delete chat"
      busyLabel="Deleting…"
      onConfirm={async () => {
        // The deletion is awaited inside the try, so that a rejected promise lands in the catch as
        // well as a direct throw.
        try {
          await props.onDelete();
        } catch {
          // Thrown again in words for the user instead of being swallowed; otherwise onConfirm
          // would resolve as though the chat had been deleted.
          throw new Error(say("Only the chat's creator or a firm admin can delete it."));
        }
      }}
      onClose={props.onClose}
    />
  );
};

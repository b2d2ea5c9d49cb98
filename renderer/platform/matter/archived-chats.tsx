/** The archived chats under a list of chats, folded until somebody looks for one. */
import { useState } from "react";
import type { Id } from "../../../backend/_generated/dataModel";
import { ListRow, Paper, PlainButton, Rows, relativeTime } from "../../kit";
import { chatName } from "./chat-name";

type ChatId = Id<"chats">;

/**
 * Draws nothing while the chats load or when there are none, so it can stand under a list without
 * a condition. Rows keep the order in which they are given, and a restored one goes only when the
 * caller passes a list without it.
 */
export function ArchivedChats(props: {
  /** Undefined while they load. */
  chats: readonly { _id: ChatId; title?: string; archivedAt?: number }[] | undefined;
  onOpen: (chatId: ChatId) => void;
  onRestore: (chatId: ChatId) => void;
}) {
  const { chats = [] } = props;
  // Stands before the early return because hooks have to run in every drawing; so the list also
  // stays open or folded as it was if it is empty for a while.
  const [isOpen, setIsOpen] = useState(false);
  if (chats.length === 0) return null;
  // A fragment keeps the button and the list as direct children of the caller's container; where
  // that is a wrapping flex row, `basis-full` gives the open list a line of its own.
  return (
    <>
      <PlainButton size="sm" aria-expanded={isOpen} onClick={() => setIsOpen(!isOpen)}>
        {isOpen ? "Hide archived" : `Archived (${chats.length})`}
      </PlainButton>
      {isOpen && (
        <Paper className="basis-full">
          <Rows label="Archived chats">
            {chats.map(({ _id, title, archivedAt = 0 }) => (
              <ListRow key={_id}>
                <button
                  type="button"
                  dir="auto"
                  title={title}
                  onClick={() => props.onOpen(_id)}
                  className="opens min-w-0 flex-1 truncate text-left text-soft"
                >
                  {chatName({ title })}
                </button>
                <PlainButton
                  size="sm"
                  className="relative z-1"
                  data-tip="Restore this chat to the list"
                  onClick={() => props.onRestore(_id)}
                >
                  Restore
                </PlainButton>
                <span className="flex-none text-small text-muted">{relativeTime(archivedAt)}</span>
              </ListRow>
            ))}
          </Rows>
        </Paper>
      )}
    </>
  );
}

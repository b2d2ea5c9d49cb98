/** The chats of somebody's desk, the newest first. */
import { useMutation } from "convex/react";
import type { FunctionReturnType } from "convex/server";
import { Ellipsis, MessageSquare } from "lucide-react";
import { memo, useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import { counted } from "../../../shared/text/counted";
import { plainLetters } from "../../../shared/text/plain-letters";
import { useRenameChat } from "../../chat/turn/use-rename-chat";
import {
  BandCard,
  Bones,
  ConfirmModal,
  ContextMenu,
  EmptyState,
  FieldNote,
  GroupLabel,
  guardAction,
  ListRow,
  LongList,
  MenuSeparator,
  menuPoint,
  notify,
  PageHead,
  RailMenuItem,
  RenameField,
  RowActions,
  SecondaryButton,
  ToolSearch,
} from "../../kit";
import { useSay } from "../../platform/firm";
import { ArchivedChats } from "../../platform/matter/archived-chats";
import { chatName } from "../../platform/matter/chat-name";
import { useLocalDay } from "../today/use-local-day";
import { RESEARCH_GROUP_LABELS, type ResearchGroup, researchGroupOf, researchStampOf } from "./chat-groups";

export type DeskChat = FunctionReturnType<typeof backend.chats.listDeskChats>[number];

/**
 * LongList places its lines by these heights, so they must match what is drawn: min-h-14 on the
 * row is 56 px at a root size of 16 px. Change the class and the number together.
 */
const [LABEL_PX, ROW_PX] = [29, 56];

type ResearchHomeProps = {
  /** Undefined while they load. */
  chats: readonly DeskChat[] | undefined;
  /**
   * Handed on to ArchivedChats as it is; neither the search nor the count above the list includes
   * these.
   */
  archived: readonly DeskChat[] | undefined;
  /**
   * memo compares the props by identity, so this and the other callbacks must stay the same
   * functions between draws of the parent. A new arrow function each time would redraw the whole
   * list with every draw.
   */
  onOpenChat: (chatId: DeskChat["_id"]) => void;
  onNewChat: () => void;
  onMove: (chat: DeskChat) => void;
};

/** Drawn only when the chats change, not with every letter that is typed below them. */
export const ResearchHome = memo(function ResearchHome(props: ResearchHomeProps) {
  const { chats, onOpenChat, onNewChat, onMove } = props;
  const [search, setSearch] = useState("");
  const actions = useChatActions();
  // The chat that the menu was opened for, and where to draw it. One menu serves all rows, so
  // opening it on another row replaces this value.
  const [menu, setMenu] = useState<{ chat: DeskChat; x: number; y: number }>();
  const say = useSay();
  // Renaming and deleting keep only the id, so the row under the rename field is drawn from the
  // current chats and not from a copy taken when the menu opened.
  const [renaming, setRenaming] = useState<DeskChat["_id"]>();
  const [deleting, setDeleting] = useState<DeskChat["_id"]>();
  // The query and the texts go through the same plainLetters, so they are compared in one form. An
  // empty query is contained in every text and so keeps all chats.
  const query = plainLetters(search.trim());
  // Stays undefined while the chats load. The card then shows the bones, and neither a count nor
  // the line for an empty list.
  const found = chats?.filter(({ title = "", preview = "" }) =>
    [title, preview].some((text) => plainLetters(text).includes(query)),
  );
  useLocalDay();
  // Read once for each draw, so that the groups and the stamps of all rows are worked out from the
  // same moment.
  const now = Date.now();
  const lines = withLabels(found ?? [], now);
  // Closes the menu first and then acts. The act still has its chat, because the arrow function
  // holds the menu value of the draw in which it was made.
  const choose = (act: () => void) => () => {
    setMenu(undefined);
    act();
  };
  return (
    <div className="mx-auto grid thread-width grid-cols-[minmax(0,1fr)] gap-4 pt-1 pb-8">
      <PageHead
        title="Research"
        facts={say("Every question in your practice — answered.")}
        actions={
          <>
            <ToolSearch ariaLabel="Search chats" placeholder="Search chats…" value={search} onChange={setSearch} />
            <SecondaryButton size="sm" onClick={onNewChat}>
              + New chat
            </SecondaryButton>
          </>
        }
      />
      {actions.problem && <FieldNote error={actions.problem} />}
      <BandCard title="Chats" caption={found && counted(found.length, "chat")}>
        {!found && <Bones widths={[52, 38, 60]} className="gap-8! border-t border-line px-4 py-6" />}
        {found?.length === 0 && (
          <div className="border-t border-line">
            <EmptyState
              sub={query ? `No chats match “${search.trim()}”.` : "No chats yet — start one with New chat."}
            />
          </div>
        )}
        <LongList
          count={lines.length}
          rowHeight={(place) => (typeof lines[place] === "string" ? LABEL_PX : ROW_PX)}
          keyOf={(place) => keyOf(lines[place])}
        >
          {(place) => {
            const chat = lines[place];
            // A string is the name of a group and becomes its label. A place without a line gives
            // undefined, which draws nothing.
            if (!chat || typeof chat === "string") return chat && <GroupLabel label={RESEARCH_GROUP_LABELS[chat]} />;
            return (
              <ListRow lines={2} className="flex min-h-14!">
                <MessageSquare aria-hidden="true" size={16} className="flex-none text-muted" />
                {renaming === chat._id ? (
                  <RenameField
                    label="Name of the chat"
                    placeholder="Chat name…"
                    title={chat.title ?? ""}
                    onName={(title) => actions.rename(chat._id, title)}
                    onEnd={() => setRenaming(undefined)}
                  />
                ) : (
                  <ChatName chat={chat} onOpen={() => onOpenChat(chat._id)} />
                )}
                <time dateTime={new Date(chat.updatedAt).toISOString()} className="flex-none text-small text-muted">
                  {researchStampOf(chat.updatedAt, now)}
                </time>
                <RowActions className="-mr-2">
                  <button
                    type="button"
                    aria-label={`Actions for ${chatName(chat)}`}
                    aria-haspopup="menu"
                    aria-expanded={menu?.chat._id === chat._id || undefined}
                    data-tip="Chat actions"
                    onClick={(press) => setMenu({ chat, ...menuPoint(press) })}
                    className="grid size-7 place-items-center rounded-control text-soft hover:bg-sunken hover:text-ink"
                  >
                    <Ellipsis aria-hidden="true" className="icon icon-sm" />
                  </button>
                </RowActions>
              </ListRow>
            );
          }}
        </LongList>
      </BandCard>
      <div className="flex flex-wrap items-start gap-2">
        <ArchivedChats chats={props.archived} onOpen={onOpenChat} onRestore={actions.restore} />
      </div>
      {menu && (
        <ContextMenu x={menu.x} y={menu.y} minWidth={180} onClose={() => setMenu(undefined)}>
          <RailMenuItem onClick={choose(() => setRenaming(menu.chat._id))}>Rename</RailMenuItem>
          <MenuSeparator />
          <RailMenuItem onClick={choose(() => onMove(menu.chat))}>Move to matter</RailMenuItem>
          <MenuSeparator />
          <RailMenuItem onClick={choose(() => actions.archive(menu.chat._id))}>Archive</RailMenuItem>
          <RailMenuItem danger onClick={choose(() => setDeleting(menu.chat._id))}>
            Delete
          </RailMenuItem>
        </ContextMenu>
      )}
      <ConfirmModal
        open={deleting !== undefined}
        title="Delete this chat?"
        body={
          <>
            This permanently removes the chat and its whole conversation. <strong>Consider Archive instead</strong> — it
            tucks the chat away but keeps everything recoverable.
          </>
        }
        confirmLabel="Delete chat"
        busyLabel="Deleting…"
        tone="danger"
        onConfirm={() => deleting && actions.remove(deleting)}
        onClose={() => setDeleting(undefined)}
      />
    </div>
  );
});

/**
 * Name and preview are each cut to one line, so the row keeps the fixed height that the list
 * counts on. The whole name is in the title, and dir="auto" lets each text choose its own
 * direction.
 */
function ChatName({ chat, onOpen }: { chat: DeskChat; onOpen: () => void }) {
  const name = chatName(chat);
  return (
    <div className="min-w-0 flex-1">
      <button
        type="button"
        dir="auto"
        title={name}
        onClick={onOpen}
        className="opens block max-w-full truncate text-left font-medium"
      >
        {name}
      </button>
      {chat.preview && (
        <p dir="auto" className="truncate text-left text-small text-muted">
          {chat.preview}
        </p>
      )}
    </div>
  );
}

/**
 * A label is a string and a chat an object, so typeof is enough to tell them apart, in the row
 * height, in the key and in drawing.
 */
type Line = ResearchGroup | DeskChat;

/** The chats, with the name of each group before its first one. */
function withLabels(chats: readonly DeskChat[], now: number): Line[] {
  // The order of the groups is fixed here, and within a group the chats keep the order in which
  // they came. Two chats a and b of today and one older c give "today", a, b, "earlier", c: five
  // lines, with no label for the empty week.
  return (["today", "week", "earlier"] as const).flatMap((group): Line[] => {
    const members = chats.filter(({ updatedAt }) => researchGroupOf(updatedAt, now) === group);
    return members.length > 0 ? [group, ...members] : [];
  });
}

/**
 * Chats go by their id and labels by the name of their group, which occurs at most once in the
 * list. The empty string is for a place that has no line.
 */
const keyOf = (line: Line | undefined): string => (typeof line === "object" ? line._id : (line ?? ""));

/**
 * Rename, archive and restore share one problem text, so the page shows the latest failure only.
 * Deleting is kept apart, since its dialog takes the promise.
 */
function useChatActions() {
  const rename = useRenameChat();
  const setArchived = useMutation(backend.chats.setChatArchived);
  const remove = useMutation(backend.chats.deleteChat);
  const [problem, setProblem] = useState<string>();
  type ChatId = DeskChat["_id"];
  // Runs a request without handing its promise back: callers don't wait, and a failure comes out
  // through problem. The area and the chat's id go along to guardAction with it.
  const change = (area: string, chatId: ChatId, request: () => Promise<unknown>) =>
    void guardAction(request, {
      area,
      ids: { chatId },
      // A new action takes away the message of the one before, so an old error doesn't stay beside
      // a later success.
      onStart: () => setProblem(undefined),
      onError: setProblem,
    });
  // Needed both by the list of archived chats and by the undo of archive below. As it goes through
  // change, a failed undo is shown like any other failure.
  const restore = (chatId: ChatId) =>
    change("desk-session-archive", chatId, () => setArchived({ chatId, archived: false }));
  return {
    problem,
    rename: (chatId: ChatId, title: string) => change("desk-session-rename", chatId, () => rename({ chatId, title })),
    archive: (chatId: ChatId) =>
      change("desk-session-archive", chatId, async () => {
        // Awaited before the notice, so "Chat archived." and its undo appear only once the change
        // has gone through. If it throws, notify is skipped and the problem is shown instead.
        await setArchived({ chatId, archived: true });
        notify("Chat archived.", { undo: () => restore(chatId) });
      }),
    restore,
    // Returns the promise, unlike the others, so that ConfirmModal gets it from onConfirm and can
    // follow the deletion to its end. Wrapped in change it would return nothing.
    remove: (chatId: ChatId) => remove({ chatId }),
  };
}

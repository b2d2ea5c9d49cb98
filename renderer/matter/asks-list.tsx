/** The chats of a matter: open one, begin another, see where the assistant works. */
import { useMutation, useQuery } from "convex/react";
import type { FunctionReturnType } from "convex/server";
import { Star } from "lucide-react";
import { useDeferredValue, useState } from "react";
import { api as backend } from "../../backend/_generated/api";
import type { ChatId } from "../chat/turn/turn-writers";
import type { MatterId } from "../chat/turn/use-matter-send";
import { Bones, EmptyState, GroupHead, PlainButton, PrimaryButton, relativeTime, reportOnly, ToolSearch } from "../kit";

import { mayAsk } from "../platform/matter-record";

/**
 * Taken from the query's own return type, so a change in the backend shows up here when types are
 * checked.
 */
type ChatRow = FunctionReturnType<typeof backend.chats.listChats>[number];

type AsksListProps = {
  matterId: MatterId;
  onActiveChat: (chatId: ChatId) => void;
  onCreatedThread?: (chatId: ChatId) => void;
  /** Part of a page that has a first step of its own. */
  embedded?: boolean;
  /**
   * Used only when embedded: there the list doesn't unfold in place but hands over to the caller,
   * and without this callback no such button appears.
   */
  onAllChats?: () => void;
};

/** How many chats stand under the favourites until somebody wants them all. */
const RECENT = { page: 5, embedded: 10 };

/**
 * Three queries load independently. Only the chats decide between placeholders and rows; the work
 * states add to rows that may already be on screen. Within favourites and within the rest, chats
 * keep the order in which the query returns them.
 */
export function AsksList({ matterId, onActiveChat, embedded, onAllChats, ...props }: AsksListProps) {
  // Unless the caller wants something else, a new chat is opened just like an existing one.
  const { onCreatedThread = onActiveChat } = props;
  const chats = useQuery(backend.chats.listChats, { matterId });
  const states = useQuery(backend.chats.workbenchStatus, { matterId });
  const access = useQuery(backend.projects.myAccess, { matterId });
  const createChat = useMutation(backend.chats.createChat);
  const [search, setSearch] = useState("");
  const [showsAll, setShowsAll] = useState(false);
  const canBegin = mayAsk(access);
  // The failure handler is the second argument of `then`, so it reports a failed createChat but
  // not an error thrown by onCreatedThread.
  const begin = () => void createChat({ matterId }).then(onCreatedThread, reportOnly("chat-create", { matterId }));

  // Deferred so that typing stays fluent while a long list is filtered a little later. An empty
  // needle is contained in every title and so keeps all chats.
  const needle = useDeferredValue(search).trim().toLowerCase();
  // A missing title counts as an empty string, which only the empty needle matches. While chats
  // load this stays undefined, and so does `shown`, which brings up the placeholders.
  const found = chats?.filter((chat) => (chat.title ?? "").toLowerCase().includes(needle));
  // Favourites are taken out because they are listed first and never cut; left in, they would
  // appear twice.
  const recent = found?.filter((chat) => !chat.favorite) ?? [];
  const most = embedded ? RECENT.embedded : RECENT.page;
  // A search lifts the limit, since a match further down would otherwise stay hidden. It doesn't
  // depend on showsAll, so the button remains to fold the list up again. Exactly 5 other chats on
  // the page fit and need no button.
  const hasMore = !needle && recent.length > most;
  // On the page, 3 favourites and 12 other chats give 3 + 5 = 8 rows, and all 15 once unfolded.
  const shown = found && [
    ...found.filter((chat) => chat.favorite),
    ...(hasMore && !showsAll ? recent.slice(0, most) : recent),
  ];
  // The search field depends on the number of all chats, not of those found; otherwise it would
  // vanish while somebody narrows the list.
  return (
    <section className="grid gap-2">
      <GroupHead label="Chats" count={chats?.length}>
        {chats && chats.length > 5 && (
          <ToolSearch ariaLabel="Search chats" placeholder="Search chats…" value={search} onChange={setSearch} />
        )}
        {canBegin && !embedded && (
          <PrimaryButton plus size="sm" onClick={begin}>
            New chat
          </PrimaryButton>
        )}
        {canBegin && embedded && (
          <PlainButton size="xs" onClick={begin}>
            + New chat
          </PlainButton>
        )}
      </GroupHead>
      <div className="overflow-hidden rounded-card border border-line bg-surface">
        {!shown ? (
          <Bones className="p-4" />
        ) : shown.length > 0 ? (
          shown.map((chat) => {
            // A chat without an entry among the states, or seen before they load, simply gets no
            // status line and keeps its star.
            const work = states?.find((state) => state.chatId === chat._id);
            return <ChatLine key={chat._id} chat={chat} work={work} onOpen={() => onActiveChat(chat._id)} />;
          })
        ) : needle ? (
          <p className="px-4 py-3 wrap-anywhere text-muted">No chat matches “{search.trim()}”.</p>
        ) : (
          <EmptyState
            title={canBegin ? "No chats on this matter yet." : "No chats yet — the firm’s chats will appear here."}
          />
        )}
      </div>
      {hasMore && !embedded && (
        <PlainButton size="sm" look="soft" className="justify-self-start" onClick={() => setShowsAll(!showsAll)}>
          {showsAll ? "Show less" : `All Chats (${chats?.length})`}
        </PlainButton>
      )}
      {hasMore && embedded && onAllChats && (
        <PlainButton size="sm" look="soft" className="justify-self-start" onClick={onAllChats}>
          All chats →
        </PlainButton>
      )}
    </section>
  );
}

type Work = FunctionReturnType<typeof backend.chats.workbenchStatus>[number];

/**
 * While the assistant works, a pulsing dot takes the star's place, so the favourite can't be
 * changed until it ends. The star and the opening area are siblings because HTML doesn't allow a
 * button inside a button.
 */
function ChatLine({ chat, work, onOpen }: { chat: ChatRow; work?: Work; onOpen: () => void }) {
  // No local copy of the flag is kept: the star changes, and the row moves, when the live query
  // returns the chat anew.
  const toggle = useMutation(backend.chats.toggleFavorite);
  const status = statusLine(work);
  return (
    <div className="relative flex min-h-11 items-center gap-3 border-line pr-4 pl-2.5 transition-colors duration-(--fast) not-first:border-t hover:bg-hover">
      {work?.state === "working" ? (
        <span role="img" aria-label="Tolvo is working" className="mx-2 size-2 animate-wait rounded-full bg-accent" />
      ) : (
        <button
          type="button"
          aria-label={chat.favorite ? "Unfavorite chat" : "Favorite chat"}
          onClick={() => toggle({ chatId: chat._id }).catch(reportOnly("chat-favorite", { chatId: chat._id }))}
          className="relative z-1 grid size-6 flex-none place-items-center rounded-control text-faint hover:text-accent"
        >
          <Star aria-hidden="true" size={16} className={chat.favorite ? "fill-accent text-accent" : ""} />
        </button>
      )}
      <button type="button" onClick={onOpen} title={chat.title} className="opens min-w-0 flex-1 py-2.5 text-left">
        <span className="flex items-baseline gap-2">
          <span dir="auto" className="max-w-3/4 flex-none truncate text-left font-semibold">
            {chat.title || "Untitled chat"}
          </span>
          <span dir="auto" className="truncate text-small text-muted">
            {chat.createdByName}
          </span>
        </span>
        {status && <span className="block text-small text-accent-ink">{status}</span>}
      </button>
      <time dateTime={new Date(chat.updatedAt).toISOString()} className="flex-none text-small text-muted">
        {relativeTime(chat.updatedAt)}
      </time>
    </div>
  );
}

/**
 * Only "stopped" and "working" have words. For any other state, or none, undefined leaves the
 * second line out.
 */
function statusLine(work: Work | undefined): string | undefined {
  if (work?.state === "stopped") return "Stopped with items open";
  if (work?.state !== "working") return undefined;
  // The part is named from the second on: part 2 gives "Working — part 2", while part 1 or no part
  // gives "Working…".
  return work.part && work.part > 1 ? `Working — part ${work.part}` : "Working…";
}

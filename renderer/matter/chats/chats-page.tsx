/*
 * Draws a matter's chat list and starts a first chat where there is none. The data comes in
 * through useMatterChats, is filtered by name and cut to length by groupChats, and is then handed
 * to ChatGroups together with the same book of lookups and actions. Archived chats come from a
 * query of their own and sit below the list. Until the chats have loaded the groups are undefined
 * and placeholder bones stand in their place.
 */
import { useQuery } from "convex/react";
import { useDeferredValue, useEffect, useRef, useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import { counted } from "../../../shared/text/counted";
import { Bones, EmptyState, Paper, PlainButton, PrimaryButton, reportOnly, ToolSearch, tellFailure } from "../../kit";
import { useSay } from "../../platform/firm";
import { ArchivedChats } from "../../platform/matter/archived-chats";
import type { SectionPageProps } from "../../platform/matter/matter-view";
import { useSharedWith } from "../../platform/matter/shared-with";
import { MatterPage } from "../matter-page";
import { ChatGroups } from "./chat-groups";
import { groupChats, RECENT } from "./chat-rules";
import { type MatterChats, useMatterChats } from "./use-matter-chats";

type ChatsPageProps = Pick<SectionPageProps, "matterId" | "onActiveChat" | "onCreatedThread">;

/** All chats of the matter. The first one is begun with the first visit. */
export function ChatsPage({ matterId, onActiveChat, onCreatedThread }: ChatsPageProps) {
  const book = useMatterChats(matterId);
  const sharedWith = useSharedWith(matterId);
  const { chats, mayAsk } = book;
  const archived = useQuery(backend.chats.listArchivedChats, { matterId });
  const [search, setSearch] = useState("");
  const [showsAll, setShowsAll] = useState(false);
  // The list filters by this deferred copy, so typing stays quick in a long list. The search box
  // and the favorites count use the undeferred text and can be a render ahead.
  const needle = useDeferredValue(search);
  const isStarting = useFirstChat(matterId, book, onActiveChat);
  // No title is passed here, unlike the automatic first chat. The failure handler is the second
  // argument of then, so it hears only of a failed create, not of an error thrown in
  // onCreatedThread.
  const begin = () => void book.create().then(onCreatedThread, tellFailure("chat-create", { matterId }));

  const groups = chats && groupChats(chats, { search: needle, most: showsAll ? chats.length : RECENT.page });
  // showsAll counts on its own, so the button stays once the list is unfolded and can fold it
  // again. During a search it is hidden.
  const canFold = !needle.trim() && (groups?.hasMore || showsAll);
  const stars = chats?.filter((chat) => chat.favorite).length ?? 0;
  // With 12 chats, 2 of them starred, this gives two entries; once something is typed in the
  // search, only the first. While loading it is undefined and the eyebrow is "Workbench" alone.
  const facts = chats && [
    counted(chats.length, "chat"),
    ...(stars > 0 && !search.trim() ? [counted(stars, "favorite")] : []),
  ];
  // The order of the cases inside Paper matters: an empty matter has to be caught before the last
  // case, which would otherwise speak of a search that found nothing.
  return (
    <MatterPage
      eyebrow={["Workbench", ...(facts ?? [])].join(" · ")}
      title="Tolvo Chats"
      facts={`Every conversation with Tolvo on this matter, and what came out of each — ${sharedWith}.`}
      actions={
        <>
          {chats && chats.length > 0 && (
            <ToolSearch
              ariaLabel="Search chats by name"
              placeholder="Search by name…"
              value={search}
              onChange={setSearch}
            />
          )}
          {mayAsk && (
            <PrimaryButton plus onClick={begin}>
              New chat
            </PrimaryButton>
          )}
        </>
      }
    >
      <Paper>
        {!groups ? (
          <Bones widths={[52, 38, 60]} className="gap-8! px-4 py-6" />
        ) : chats.length === 0 ? (
          <NoChats mayAsk={mayAsk} isStarting={isStarting} onBegin={begin} />
        ) : groups.favorites.length + groups.recent.length > 0 ? (
          <ChatGroups {...groups} book={book} namesRecent onOpen={onActiveChat} />
        ) : (
          <EmptyState sub={`No chat’s name matches “${needle.trim()}”.`} />
        )}
      </Paper>
      <div className="flex flex-wrap items-start gap-2">
        {canFold && (
          <PlainButton size="sm" look="soft" onClick={() => setShowsAll(!showsAll)}>
            {showsAll ? "Show less" : `All Chats (${chats?.length})`}
          </PlainButton>
        )}
        <ArchivedChats chats={archived} onOpen={onActiveChat} onRestore={(chatId) => book.setArchived(chatId, false)} />
      </div>
    </MatterPage>
  );
}

/**
 * Begins the matter's first chat, once; true until it is there or could not be begun. Where all chats are archived none is
 * begun, for it would stand between the user and those.
 */
function useFirstChat(
  matterId: ChatsPageProps["matterId"],
  { chats, hasAccess, mayAsk, create }: MatterChats,
  onOpen: ChatsPageProps["onActiveChat"],
): boolean {
  const hasTried = useRef(false);
  const [hasFailed, setHasFailed] = useState(false);
  const archived = useQuery(backend.chats.listArchivedChats, { matterId });
  // A list that is still loading is undefined, not of length 0, so nothing is begun before both
  // lists have arrived and are known to be empty.
  const isWanted = hasAccess && mayAsk && chats?.length === 0 && archived?.length === 0;
  // biome-ignore lint/correctness/useExhaustiveDependencies: once in the life of the page
  useEffect(() => {
    if (!isWanted || hasTried.current) return;
    // Set before the request goes out, so a second run of the effect cannot begin another chat
    // while the first is on its way.
    hasTried.current = true;
    // Nobody pressed a button for this chat, so a failure is passed to reportOnly, and hasFailed
    // brings back the button to start one by hand.
    create("Opening Chat").then(onOpen, (error) => {
      reportOnly("chat-create", { matterId })(error);
      setHasFailed(true);
    });
  }, [isWanted]);
  return isWanted && !hasFailed;
}

/**
 * The right to ask is checked first, so a reader without it gets no button. While the first chat
 * is being started the button is held back too, or a press would create a second one.
 */
export function NoChats(props: { mayAsk: boolean; isStarting?: boolean; title?: string; onBegin: () => void }) {
  const say = useSay();
  if (!props.mayAsk) return <EmptyState sub={say("No chats yet — the firm’s chats will appear here.")} />;
  if (props.isStarting) return <EmptyState sub="Starting your first chat…" />;
  return (
    <EmptyState title={props.title}>
      <PrimaryButton size="sm" onClick={props.onBegin}>
        Start the first chat
      </PrimaryButton>
    </EmptyState>
  );
}

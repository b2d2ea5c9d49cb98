/*
 * Lays out the landing page of a matter: its chats on one side, three cards for waiting work,
 * drafts and files on the other, and a dock below. The dock holds the question box when mayAsk is
 * true and a note for watchers otherwise. Each card loads its own data from the matter's id, so
 * one can still show its placeholder while another is filled. Opening a chat or paper goes through
 * callbacks from the parent, while moves to another section go through goSection.
 */
import { counted } from "../../../shared/text/counted";
import { ComposerDock } from "../../chat/compose/dock";
import { GuestWatchNote } from "../../chat/thread/chat-center";
import { Bones, Door, PlainButton } from "../../kit";
import type { MatterRecord } from "../../platform/matter/matter-record";
import { goSection, type SectionPageProps } from "../../platform/matter/matter-view";
import { usePlatform } from "../../platform/platform";
import { ChatGroups } from "../chats/chat-groups";
import { groupChats, RECENT } from "../chats/chat-rules";
import { NoChats } from "../chats/chats-page";
import { useMatterChats } from "../chats/use-matter-chats";
import type { AskFromPage } from "../use-handed-questions";
import { AskBox } from "./ask-box";
import { DraftsDoor, FilesDoor, ReviewDoor, ToSection } from "./overview-cards";

type MatterOverviewProps = Pick<SectionPageProps, "onActiveChat" | "onOpenDocument"> & {
  matter: MatterRecord;
  mayAsk: boolean;
  onNewThread: () => void;
  onAskTolvo: AskFromPage;
};

/** The first look at a matter: its chats, what waits, the newest papers, and the box that asks. */
export function MatterOverview({ matter, mayAsk, onAskTolvo, onOpenDocument, ...chats }: MatterOverviewProps) {
  const platform = usePlatform();
  const matterId = matter._id;
  // Shared by the two cards that list papers; ReviewDoor takes only the id because its rows lead
  // to a section and open no document.
  const papers = { matterId, onOpenDocument };
  return (
    <main className="flex min-h-0 flex-1 flex-col">
      <div data-page-scroll className="@container page-scroll min-h-0 flex-1">
        <div className="page-frame grid [--frame:100rem] grid-cols-[minmax(0,1fr)] gap-x-7 gap-y-5 pt-5 pb-10 @3xl:grid-cols-[minmax(0,2fr)_minmax(0,1fr)]">
          <ChatsDoor matterId={matterId} mayAsk={mayAsk} {...chats} />
          <div className="grid grid-cols-[minmax(0,1fr)] content-start gap-5">
            <ReviewDoor matterId={matterId} />
            <DraftsDoor {...papers} />
            <FilesDoor {...papers} />
          </div>
        </div>
      </div>
      <ComposerDock>
        {mayAsk ? (
          <AskBox
            matterId={matterId}
            matterName={matter.name}
            onAsk={onAskTolvo}
            onAddFiles={() => goSection(platform, "documents")}
          />
        ) : (
          <GuestWatchNote />
        )}
      </ComposerDock>
    </main>
  );
}

/**
 * Has three states: placeholder bars while chats is undefined, an invitation when the list is
 * empty, and the grouped list with a footer otherwise.
 */
function ChatsDoor(
  props: Pick<MatterOverviewProps, "mayAsk" | "onActiveChat" | "onNewThread"> & Pick<SectionPageProps, "matterId">,
) {
  const { mayAsk, onActiveChat, onNewThread } = props;
  const platform = usePlatform();
  // The whole book goes on to ChatGroups as well, so the list and the counts here come from one
  // source.
  const book = useMatterChats(props.matterId);
  const { chats } = book;
  // Counted over all chats, not over the groups drawn below. With five chats and two favorites the
  // footer joins two counts; with no favorites the second part is left out.
  const stars = chats?.filter((chat) => chat.favorite).length ?? 0;
  // Tests for undefined as well as for length, which lets the footer and the list below use chats
  // without checking again.
  const hasChats = chats !== undefined && chats.length > 0;
  return (
    <Door
      fills
      label="Chats"
      count={chats?.length}
      actions={
        <>
          {mayAsk && (
            <PlainButton size="xs" onClick={onNewThread}>
              + New chat
            </PlainButton>
          )}
          <ToSection section="chats">All chats</ToSection>
        </>
      }
      foot={
        hasChats && (
          <>
            <span>
              {[counted(chats.length, "chat"), ...(stars > 0 ? [counted(stars, "favorite")] : [])].join(" · ")}
            </span>
            <PlainButton size="sm" className="text-action!" onClick={() => goSection(platform, "chats")}>
              All chats →
            </PlainButton>
          </>
        )
      }
    >
      {!chats ? (
        <Bones widths={[45, 70, 38, 62, 50]} className="p-4" />
      ) : hasChats ? (
        <div className="pb-4">
          <ChatGroups
            {...groupChats(chats, { search: "", most: RECENT.embedded })}
            book={book}
            namesRecent={false}
            onOpen={onActiveChat}
          />
        </div>
      ) : (
        <div className="grid flex-1 place-items-center">
          <NoChats mayAsk={mayAsk} title="No chats on this matter yet." onBegin={onNewThread} />
        </div>
      )}
    </Door>
  );
}

/** An entry of the ledger away from its matter: in a card of Today, and opened from there. */
import { ChevronRight, Clock } from "lucide-react";
import type { ReactNode } from "react";
import {
  BaseModal,
  fullStamp,
  ListRow,
  PrimaryButton,
  relativeTime,
  SecondaryButton,
  Stamp,
  useModalExit,
} from "../../kit";
import { useSay } from "../firm";
import { activityKind, activityObject, describeAction, splitAroundObject } from "./activity-words";
import { DetailFacts } from "./detail-facts";
import type { EntryMetadata } from "./entry-metadata";

/**
 * Unlike a row of the ledger, this entry names its matter and client and carries its chat's id as
 * a field. All of these are optional, and the details offer only the ways that the ids present
 * allow.
 */
export type HomeEntry = {
  id: string;
  action: string;
  timestamp: number;
  metadata?: EntryMetadata;
  who: string;
  matterId?: string;
  matterName?: string;
  clientName?: string;
  documentId?: string;
  chatId?: string;
};

/**
 * Gives "Client › Matter", or the matter alone when no client is known. Without a matter's name
 * the result is empty even if the client is known, and both callers then leave the place out.
 */
const placeOf = ({ clientName, matterName }: HomeEntry) =>
  matterName && (clientName ? `${clientName} › ${matterName}` : matterName);

/**
 * Holds no state: a click hands the whole entry to the parent, which decides how to show it. The
 * object's name is only bold here, not a link, because it sits inside the button that opens the
 * entry.
 */
export function ActivityRow({ entry, onOpen }: { entry: HomeEntry; onOpen: (entry: HomeEntry) => void }) {
  const say = useSay();
  const { action, metadata, timestamp } = entry;
  const actor = entry.who;
  const sentence = describeAction(action, metadata, say);
  const { before, object, after } = splitAroundObject(sentence, activityObject(action, metadata));
  const place = placeOf(entry);
  return (
    <ListRow lines={2}>
      <Clock aria-hidden="true" className="icon icon-sm hidden flex-none text-muted @lg:block" />
      <div className="min-w-0 flex-1">
        <button
          type="button"
          title={`${actor} ${sentence}`}
          onClick={() => onOpen(entry)}
          className="opens block max-w-full text-left"
        >
          {/* What happened stands behind the names, and would be cut off a single line. */}
          <span className="line-clamp-2 wrap-anywhere">
            <b className="font-semibold">{actor}</b> {before}
            {object && <b className="font-semibold">{object}</b>}
            {after}
          </span>
        </button>
        {place && (
          <p title={place} className="truncate text-small text-muted">
            {place}
          </p>
        )}
      </div>
      <Stamp>{activityKind(action, say)}</Stamp>
      <span className="w-14 flex-none text-right text-small text-muted">{relativeTime(timestamp)}</span>
      <ChevronRight aria-hidden="true" className="icon icon-sm flex-none text-muted" />
    </ListRow>
  );
}

/**
 * An entry whose matter is certain. The open handlers ask for this type, so the compiler refuses
 * to let them be called before the matter's id has been checked.
 */
type MatterEntry = HomeEntry & { matterId: string };

/** One entry with all it keeps, and the ways to what it is about. */
export function ActivityDetailModal(props: {
  entry: HomeEntry;
  onClose: () => void;
  onOpenMatter: (entry: MatterEntry) => void;
  onOpenDocument: (entry: MatterEntry & { documentId: string }) => void;
  onOpenChat?: (entry: MatterEntry & { chatId: string }) => void;
}) {
  const say = useSay();
  const { entry, onOpenChat } = props;
  const { id, action, timestamp, metadata, who, matterId, documentId, chatId } = entry;
  // Every way of closing goes through beginExit instead of calling onClose directly, so that the
  // modal's exit state is set first.
  const { isExiting, beginExit } = useModalExit(props.onClose);
  // Builds a click handler and runs nothing yet. On the click the modal starts to leave before the
  // target is opened, so it does not stay up over the page the user goes to.
  const leave = (open: () => void) => () => {
    beginExit();
    open();
  };
  const place = placeOf(entry);
  return (
    <BaseModal
      eyebrow={`Activity · ${activityKind(action, say)}`}
      title={`${who} ${describeAction(action, metadata, say)}`}
      description={place ? `${place} · ${fullStamp(timestamp)}` : fullStamp(timestamp)}
      isExiting={isExiting}
      onRequestClose={beginExit}
      maxWidth="max-w-lg"
      footer={footer()}
    >
      <DetailFacts entry={{ id, action, timestamp, metadata, actorName: who }} className="gap-y-1.5!" />
    </BaseModal>
  );

  // Declared after the return, which works because function declarations are hoisted; it reads the
  // constants above, which are set by the time it is called.
  function footer(): ReactNode {
    // Without a matter's id nothing can be opened, even if a document or chat is known, so closing
    // is the only choice.
    if (!matterId) return <PrimaryButton onClick={beginExit}>Close</PrimaryButton>;
    // The checked id is written over the entry's own, since checking the separate constant does
    // not narrow the type of the entry itself.
    const openMatter = leave(() => props.onOpenMatter({ ...entry, matterId }));
    // A chat goes before a document: an entry with both offers the chat alone. If the parent
    // passes no chat handler, the same entry offers its document instead.
    const thing =
      chatId && onOpenChat
        ? { label: "Open chat", open: () => onOpenChat({ ...entry, matterId, chatId }) }
        : documentId
          ? { label: "Open document", open: () => props.onOpenDocument({ ...entry, matterId, documentId }) }
          : undefined;
    // Opening the matter is the main button only when there is nothing more precise to open;
    // otherwise it steps back to second place.
    if (!thing) return <PrimaryButton onClick={openMatter}>Open in matter</PrimaryButton>;
    return (
      <>
        <SecondaryButton onClick={openMatter}>Open in matter</SecondaryButton>
        <PrimaryButton onClick={leave(thing.open)}>{thing.label}</PrimaryButton>
      </>
    );
  }
}

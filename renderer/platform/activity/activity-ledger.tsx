/** What happened with a client or on a matter, day by day; a row unfolds to all that its entry keeps. */
import { ChevronRight } from "lucide-react";
import { type ComponentProps, Fragment, useState } from "react";
import { CAPS, clockStamp, ListRow, LoadMore, Paper, PlainButton, Rows } from "../../kit";
import { useSay } from "../firm";
import { activityKind, activityObject, dayLabel, describeAction, splitAroundObject } from "./activity-words";
import { DetailFacts } from "./detail-facts";
import type { EntryMetadata } from "./entry-metadata";

/**
 * One record as the ledger receives it. The name of what it is about and the chat's id are not
 * fields here; both are looked up in the loosely typed metadata. Only the document's id stands on
 * its own.
 */
type LedgerEntry = {
  _id: string;
  action: string;
  timestamp: number;
  metadata?: EntryMetadata;
  actor: { name: string };
  documentId?: string;
};

/**
 * All but the entries is optional. Without a handler for opening documents or chats, the matching
 * buttons are left out and the name in the sentence is plain bold text.
 */
type LedgerProps = {
  /** The newest first. */
  entries: readonly LedgerEntry[];
  onOpenDocument?: (documentId: string) => void;
  onOpenChat?: (chatId: string) => void;
  /** The entry that the user came for, which may arrive later than the others. */
  highlightId?: string;
  /** Where the log goes on below these. */
  more?: ComponentProps<typeof LoadMore> | undefined;
};

/**
 * The props not named here, which are the two open handlers, are collected in "open" and passed on
 * to each row as they are.
 */
export function ActivityLedger({ entries, highlightId, more, ...open }: LedgerProps) {
  // A single id is kept, so at most one row is unfolded: opening another folds the first, and
  // toggling the open one clears the id. An id, unlike a position, still points at the same entry
  // after the list grows.
  const [openId, setOpenId] = useState<string>();
  // The labels are worked out beforehand so that each row can be compared with the one above.
  // Today, Today, Yesterday gives headings at places 0 and 2; place 0 has nothing before it and so
  // gets one too. Since only neighbours are compared, entries out of time order would repeat a
  // heading.
  const days = entries.map(({ timestamp }) => dayLabel(timestamp));
  return (
    <Paper>
      <Rows label="Activity">
        {entries.map((entry, place) => (
          <Fragment key={entry._id}>
            {days[place] !== days[place - 1] && (
              <h2 className="flex min-h-8 items-center border-t border-line bg-canvas px-4 text-ui font-medium text-soft">
                {days[place]}
              </h2>
            )}
            <LedgerRow
              entry={entry}
              isOpen={entry._id === openId}
              onToggle={() => setOpenId(entry._id === openId ? undefined : entry._id)}
              target={entry._id === highlightId}
              {...open}
            />
          </Fragment>
        ))}
      </Rows>
      {more && <LoadMore {...more} />}
    </Paper>
  );
}

/**
 * Keeps no state of its own: the ledger decides whether it is open, and the actor's button only
 * asks for a toggle.
 */
function LedgerRow(
  props: Omit<LedgerProps, "entries" | "highlightId" | "more"> & {
    entry: LedgerEntry;
    isOpen: boolean;
    onToggle: () => void;
    target: boolean;
  },
) {
  const say = useSay();
  const { entry, isOpen, onOpenDocument } = props;
  const { _id, action, timestamp, metadata, documentId } = entry;
  const actor = entry.actor.name;
  const sentence = describeAction(action, metadata, say);
  // Cut in three so that the name alone can be a button while the sentence around it stays text.
  // If the sentence does not contain the name, "object" is undefined and "before" holds the whole
  // sentence.
  const { before, object, after } = splitAroundObject(sentence, activityObject(action, metadata));
  return (
    <>
      <ListRow target={props.target} className="grid grid-cols-[4.25rem_minmax(0,1fr)_auto_1rem]">
        <span className="text-small whitespace-nowrap text-muted">{clockStamp(timestamp)}</span>
        <p className="min-w-0 text-soft wrap-anywhere">
          <button
            type="button"
            aria-expanded={isOpen}
            aria-label={`${actor} ${sentence}`}
            onClick={props.onToggle}
            className="opens text-left font-semibold text-ink"
          >
            {actor}
          </button>{" "}
          {before}
          {object && documentId && onOpenDocument ? (
            <button
              type="button"
              onClick={() => onOpenDocument(documentId)}
              className="relative z-1 border-b border-line-field text-left text-ink hover:border-action hover:text-action"
            >
              {object}
            </button>
          ) : (
            object && <strong className="font-semibold text-ink">{object}</strong>
          )}
          {after}
        </p>
        <span className={CAPS}>{activityKind(action, say)}</span>
        <ChevronRight
          aria-hidden="true"
          className={`icon icon-sm text-muted transition-transform duration-(--fast) ${isOpen ? "rotate-90" : ""}`}
        />
      </ListRow>
      {isOpen && (
        <div className="flex flex-wrap items-end gap-3 bg-canvas py-3 pr-4 pl-4 @2xl:pl-24">
          <DetailFacts
            entry={{ id: _id, action, timestamp, metadata, actorName: entry.actor.name }}
            className="flex-[1_1_20rem] gap-y-1! text-ui"
          />
          <OpenButtons {...props} />
        </div>
      )}
    </>
  );
}

/**
 * Each button needs both an id and a handler, so a page that cannot open chats simply passes none.
 */
function OpenButtons({
  entry,
  onOpenDocument,
  onOpenChat,
}: Pick<LedgerProps, "onOpenDocument" | "onOpenChat"> & { entry: LedgerEntry }) {
  const { documentId, metadata } = entry;
  // Metadata values are of unknown type, hence the string check before this one is handed to the
  // chat handler.
  const chatId = metadata?.chatId;
  return (
    <span className="ml-auto flex flex-wrap gap-2">
      {documentId && onOpenDocument && (
        <PlainButton size="sm" look="soft" onClick={() => onOpenDocument(documentId)}>
          Open document →
        </PlainButton>
      )}
      {typeof chatId === "string" && onOpenChat && (
        <PlainButton size="sm" look="soft" onClick={() => onOpenChat(chatId)}>
          Open chat →
        </PlainButton>
      )}
    </span>
  );
}

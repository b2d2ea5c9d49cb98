/** A table of matters, as a client's page and the links of a matter show them. */
import { ChevronRight } from "lucide-react";
import { Fragment, type ReactNode } from "react";
import { CAPS, ListHead, ListRow, LongList, Paper, RowName, relativeTime, Stamp, type StampTone } from "../kit";
import { PRACTICE_LABEL } from "./editions";
import { type MatterRecord, statusWord } from "./matter-record";

export type MatterStatus = MatterRecord["status"];

export type LedgerMatterRow = {
  /**
   * Handed to LongList through keyOf as the row's identity; opening a row goes by matterId
   * instead.
   */
  key: string;
  matterId: string;
  matterName: string;
  /** Under the name. */
  subline?: ReactNode;
  /** How it belongs to what the page is about. */
  connection?: ReactNode;
  /**
   * Looked up in PRACTICE_LABEL; a type without a label is shown as it stands, and an absent one
   * as a dash.
   */
  matterType?: string;
  /**
   * Still picks the stamp's tone where statusLabel replaces the word.
   */
  matterStatus: MatterStatus;
  /** In place of the status. */
  statusLabel?: string;
  observed: boolean;
  /**
   * Only undefined gives the dash; a 0 would still go to relativeTime.
   */
  updatedAt?: number;
  /** What can be done with it here. */
  trailing?: ReactNode;
};

/** The firm looks on in such a matter. */
export const ObservedStamp = () => (
  <span data-tip="The firm monitors this case — neither counsel nor party" className="relative z-1 inline-flex">
    <Stamp>Observed</Stamp>
  </span>
);

/**
 * A status without an entry, such as archived, gives an undefined tone, which leaves the look to
 * Stamp.
 */
export const MATTER_STATUS_TONE: Partial<Record<MatterStatus, StampTone>> = {
  active: "green",
  on_hold: "gold",
  deleted: "plain",
};

/**
 * Each flag both picks the grid template and adds the matching cells, so the two cannot be set
 * apart.
 */
type Columns = { connection?: boolean; actions?: boolean };

/** Name, connection, practice, status, activity, actions, arrow; where it is narrow the name, status and actions stay. */
const COLUMNS = {
  plain: "grid grid-cols-[minmax(0,1fr)_90px_28px] @2xl:grid-cols-[minmax(0,1fr)_170px_90px_100px_28px]",
  connection: "grid grid-cols-[minmax(0,1fr)_90px_28px] @2xl:grid-cols-[minmax(0,1fr)_200px_170px_90px_100px_28px]",
  actions: "grid grid-cols-[minmax(0,1fr)_90px_120px_28px] @2xl:grid-cols-[minmax(0,1fr)_170px_90px_100px_150px_28px]",
  both: "grid grid-cols-[minmax(0,1fr)_90px_120px_28px] @2xl:grid-cols-[minmax(0,1fr)_200px_170px_90px_100px_150px_28px]",
} as const;
const WIDE = "hidden min-w-0 @2xl:block";

/**
 * Draws the head and the rows on one template so that their columns line up. The connection has a
 * column of its own when wide; when narrow that column is hidden and the same text stands before
 * the subline under the name.
 */
export function MattersLedger(props: {
  rows: readonly LedgerMatterRow[];
  navigate: (to: string) => void;
  columns?: Columns;
  /** Inside a paper of its own page: without a frame, and scrolling by itself. */
  flush?: boolean;
}) {
  const { rows, navigate, columns = {}, flush = false } = props;
  const { connection: hasConnection, actions: hasActions } = columns;
  // Both flags give "both", actions alone gives "actions", and neither gives "plain". The head has
  // no cells for the actions and the arrow, so their tracks at the end stay empty there.
  const place = COLUMNS[hasConnection ? (hasActions ? "both" : "connection") : hasActions ? "actions" : "plain"];
  // The closing exclamation mark makes the padding important, so it wins over padding that the
  // row's other classes set.
  const layout = flush ? `${place} pl-10.5!` : place;
  // A Fragment adds no element and takes no class, so the height limit sits on the div around the
  // list, which also keeps the head from scrolling away.
  const Frame = flush ? Fragment : Paper;
  return (
    <Frame>
      <ListHead className={layout}>
        <span className={CAPS}>Matter</span>
        {hasConnection && <span className={`${WIDE} ${CAPS}`}>Connection</span>}
        <span className={`${WIDE} ${CAPS}`}>Practice</span>
        <span className={CAPS}>Status</span>
        <span className={`${WIDE} text-right ${CAPS}`}>Activity</span>
      </ListHead>
      <div className={flush ? "max-h-105 overflow-y-auto" : undefined}>
        <LongList count={rows.length} rowHeight={60} keyOf={(index) => rows[index]?.key ?? ""}>
          {(index) => {
            const row = rows[index];
            // An index past the end of the rows draws nothing, just as keyOf answers it with an
            // empty key.
            if (!row) return null;
            const { matterType, matterStatus, updatedAt } = row;
            return (
              <ListRow lines={2} className={layout}>
                <RowName
                  name={row.matterName}
                  onOpen={() => navigate(`/matters/${row.matterId}`)}
                  facts={
                    <>
                      {row.connection && <span className="mr-1.5 @2xl:hidden">{row.connection}</span>}
                      {row.subline}
                    </>
                  }
                />
                {hasConnection && <span className={`${WIDE} truncate text-ui text-soft`}>{row.connection}</span>}
                <span className={`${WIDE} truncate text-ui text-soft`}>
                  {matterType ? (PRACTICE_LABEL[matterType] ?? matterType) : "—"}
                </span>
                <span className="grid justify-items-start gap-1">
                  <Stamp tone={MATTER_STATUS_TONE[matterStatus]}>{row.statusLabel ?? statusWord(matterStatus)}</Stamp>
                  {row.observed && <ObservedStamp />}
                </span>
                <span className={`${WIDE} text-right text-small text-muted`}>
                  {updatedAt === undefined ? "—" : relativeTime(updatedAt)}
                </span>
                {hasActions && <span className="relative z-1 flex min-w-0 justify-end gap-1">{row.trailing}</span>}
                <ChevronRight
                  aria-hidden="true"
                  className="icon icon-sm justify-self-end text-muted opacity-0 transition-opacity duration-(--fast) group-hover/row:opacity-100"
                />
              </ListRow>
            );
          }}
        </LongList>
      </div>
    </Frame>
  );
}

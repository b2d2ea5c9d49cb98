/** The list of clients with its sortable columns, and which of them a narrow window leaves out. */
import { ChevronRight, RotateCcw } from "lucide-react";
import { memo, useMemo } from "react";
import type { Id } from "../../../backend/_generated/dataModel";
import { type ColumnSort, ListHead, ListRow, LongList, RowName, SortHeader, Stamp } from "../../kit";
import { LeadSquare } from "../squares";
import { StarButton } from "../star";
import { CLIENT_STATUS_TONE } from "../status-stamp";
import { type ClientRow, type ClientSortKey, clientFacts, relTime } from "./client-rows";
import { ClientMatterRows } from "./unfolded-matters";

/**
 * Turns the client rows into lines of one long list, in which an unfolded client is followed by a
 * line for its matters. The head and the rows share the grid templates and the classes that hide
 * cells, so their columns line up at each width. Which clients are unfolded, how they are sorted
 * and what a click does all belong to the caller, who passes them in.
 */
type PartyId = Id<"parties">;
export type ClientActions = {
  onOpen: (partyId: PartyId) => void;
  onOpenMatter: (matterId: string) => void;
  /**
   * Called by the same button for showing and for hiding, so the caller has to flip the client's
   * place in `unfolded`.
   */
  onUnfold: (partyId: PartyId) => void;
  /**
   * `isNow` is the state before the click: true means that the client is a favorite and the star
   * is to be taken away.
   */
  onToggleFavorite: (partyId: PartyId, isNow: boolean) => void;
  onReopen: (partyId: PartyId) => void;
};

// The side columns go before the name does.
const COLUMNS = {
  current:
    "grid grid-cols-[24px_24px_minmax(0,1fr)_90px] @2xl:grid-cols-[24px_24px_minmax(0,1fr)_70px_90px_100px] @4xl:grid-cols-[24px_24px_minmax(0,1fr)_70px_60px_90px_100px]",
  closed:
    "grid grid-cols-[24px_24px_minmax(0,1fr)_80px_28px] @2xl:grid-cols-[24px_24px_minmax(0,1fr)_70px_80px_100px_28px] @4xl:grid-cols-[24px_24px_minmax(0,1fr)_70px_60px_80px_100px_28px]",
} as const;
const FROM_MEDIUM = "hidden @2xl:flex";
const FROM_WIDE = "hidden pl-3 @4xl:flex";

export function ClientListHead(props: {
  isClosed: boolean;
  sort: ColumnSort<ClientSortKey>;
  onSort: (key: ClientSortKey) => void;
}) {
  // What remains in `sorting` is the sort and its handler, which each sortable header receives.
  // For closed clients the template has one more track at the end, 28px for the reopen button,
  // which the head leaves empty.
  const { isClosed, ...sorting } = props;
  return (
    <ListHead className={`border-t border-line ${COLUMNS[isClosed ? "closed" : "current"]}`}>
      <span />
      <span />
      <SortHeader label="Client" column="name" {...sorting} />
      <SortHeader label="Matters" column="matters" align="right" className={FROM_MEDIUM} {...sorting} />
      <SortHeader label="Lead" column="lead" className={FROM_WIDE} {...sorting} />
      <SortHeader label="Status" column="status" {...sorting} />
      <SortHeader label="Activity" column="activity" align="right" className={FROM_MEDIUM} {...sorting} />
    </ListHead>
  );
}

const ROW_HEIGHT = 60;

type ClientListProps = ClientActions & { rows: readonly ClientRow[]; isClosed: boolean; unfolded: ReadonlySet<string> };

export function ClientList({ rows, isClosed, unfolded, ...actions }: ClientListProps) {
  // Each unfolded client takes a second place, for its matters.
  const lines = useMemo(
    () =>
      rows.flatMap((row) =>
        unfolded.has(row._id)
          ? [
              { row, key: row._id as string, isMatters: false },
              { row, key: `${row._id}/matters`, isMatters: true },
            ]
          : { row, key: row._id as string, isMatters: false },
      ),
    [rows, unfolded],
  );
  // Measuring each row costs time at every change of a long list.
  const hasMatters = lines.length > rows.length;
  // With 40 clients of which 2 are unfolded there are 42 lines, so the height is given as a
  // function; with none unfolded it is the plain number 60. An unfolded id that is not among the
  // rows adds no line and changes nothing here.
  return (
    <LongList
      count={lines.length}
      rowHeight={hasMatters ? () => ROW_HEIGHT : ROW_HEIGHT}
      keyOf={(index) => lines[index]?.key ?? ""}
    >
      {(index) => {
        const line = lines[index];
        if (!line) return null;
        const { row, isMatters } = line;
        if (isMatters) return <ClientMatterRows partyId={row._id} onOpenMatter={actions.onOpenMatter} />;
        // The actions are spread into single props because `memo` compares prop by prop, and an
        // object gathered anew at each render would never be equal. It spares the rows only while
        // the caller keeps the same functions and the same `row` objects.
        return <ClientRowItem row={row} isClosed={isClosed} isUnfolded={unfolded.has(row._id)} {...actions} />;
      }}
    </LongList>
  );
}

type ClientRowProps = ClientActions & { row: ClientRow; isClosed: boolean; isUnfolded: boolean };

/** Drawn again only when its client changes: a key typed into the search must not wait for the rows. */
const ClientRowItem = memo(function ClientRowItem({ row, isClosed, isUnfolded, ...actions }: ClientRowProps) {
  // The cells stand in the order of the head. Matters read as active of all, so 2 active out of 5
  // show as 2/5, and a client without any gets a dash. In the closed list the stamp says closed
  // whatever `row.status` holds, and the reopen button fills the last track.
  return (
    <ListRow lines={2} className={COLUMNS[isClosed ? "closed" : "current"]} transitionName={`client-${row._id}`}>
      <StarButton
        name={row.name}
        isOn={row.favorite}
        onToggle={() => actions.onToggleFavorite(row._id, row.favorite)}
      />
      <button
        type="button"
        aria-label={`Toggle matters for ${row.name}`}
        aria-expanded={isUnfolded}
        data-tip={isUnfolded ? "Hide matters" : "Show matters"}
        onClick={() => actions.onUnfold(row._id)}
        className="relative z-1 grid size-6 place-items-center rounded-control text-muted hover:text-ink"
      >
        <ChevronRight
          aria-hidden="true"
          className={`icon icon-sm transition-transform duration-(--fast) ${isUnfolded ? "rotate-90" : ""}`}
        />
      </button>
      <RowName name={row.name} onOpen={() => actions.onOpen(row._id)} facts={clientFacts(row)} />
      <span className={`${FROM_MEDIUM} justify-end text-ui text-soft`}>
        {row.matters > 0 ? `${row.activeMatters}/${row.matters}` : "—"}
      </span>
      <span className={FROM_WIDE}>{row.lead ? <LeadSquare {...row.lead} /> : "—"}</span>
      <span className="flex">
        {isClosed ? <Stamp>closed</Stamp> : <Stamp tone={CLIENT_STATUS_TONE[row.status]}>{row.status}</Stamp>}
      </span>
      <span className={`${FROM_MEDIUM} justify-end text-small whitespace-nowrap text-muted`}>
        {relTime(row.lastActivity)}
      </span>
      {isClosed && <BringBackButton label="Reopen" name={row.name} onClick={() => actions.onReopen(row._id)} />}
    </ListRow>
  );
});

/** Takes a client out of the closed or deleted ones. */
export const BringBackButton = (props: { label: "Reopen" | "Restore"; name: string; onClick: () => void }) => (
  <button
    type="button"
    aria-label={`${props.label} ${props.name}`}
    data-tip={`${props.label} client`}
    onClick={props.onClick}
    className="relative z-1 grid size-7 flex-none place-items-center rounded-control text-muted hover:bg-sunken hover:text-ink"
  >
    <RotateCcw aria-hidden="true" className="icon icon-sm" />
  </button>
);

/*
 * Draws matters as boxes of rows that arrive already filtered and sorted. MatterList decides which
 * boxes there are, each box gets its own head and a LongList, and LongList asks for rows by index.
 * Head, rows and loading bars share one grid, so a column changed in one of them has to change in
 * all. Sorting and the row actions belong to the parent and are only handed through.
 */
import { type ComponentProps, memo } from "react";
import {
  type ColumnSort,
  EmptyState,
  GroupHead,
  ListHead,
  ListRow,
  LongList,
  Paper,
  RowName,
  relativeTime,
  SortHeader,
  Stamp,
} from "../../kit";
import { useSay } from "../../platform/firm";
import { ObservedStamp } from "../../platform/matter/matters-ledger";
import { LeadSquare } from "../squares";
import { StarButton } from "../star";
import { DASH, groupByPractice, type MatterDirectoryRow, type MatterSortKey } from "./matter-rows";

type Sorting = { sort: ColumnSort<MatterSortKey>; onSort: (key: MatterSortKey) => void };
/**
 * The second argument of onToggleFavorite is the state before the click, not the wanted one; the
 * receiver turns it round.
 */
type RowActions = { onOpen: (matterId: string) => void; onToggleFavorite: (matterId: string, isNow: boolean) => void };

type MatterListProps = Sorting &
  RowActions & { rows: MatterDirectoryRow[]; isGrouped: boolean; empty: ComponentProps<typeof EmptyState> };

/** Matters in boxes: the favourites first, or one box for each practice. */
export function MatterList({ rows, isGrouped, empty, sort, onSort, ...actions }: MatterListProps) {
  // Without this case both boxes below would be left out and the page would show nothing at all.
  if (rows.length === 0) {
    return (
      <Paper>
        <EmptyState {...empty} />
      </Paper>
    );
  }
  // An index past the end of the list gives an empty key and no row instead of an error. The row
  // actions are spread unchanged, because MatterRowItem compares them by identity.
  const box = (boxed: MatterDirectoryRow[]) => (
    <Paper>
      <MatterListHead sort={sort} onSort={onSort} />
      <LongList count={boxed.length} rowHeight={60} keyOf={(index) => boxed[index]?.id ?? ""}>
        {(index) => boxed[index] && <MatterRowItem row={boxed[index]} {...actions} />}
      </LongList>
    </Paper>
  );
  // Grouped, a favourite stays in the box of its practice and gets no box of its own. Within a
  // group the rows keep the order in which they came.
  if (isGrouped) {
    return groupByPractice(rows).map(([practice, group]) => (
      <section key={practice} className="grid gap-2">
        <GroupHead label={practice} count={group.length} />
        {box(group)}
      </section>
    ));
  }
  // Filtering keeps the order, so both boxes are still sorted as the parent sorted the whole list.
  const favorites = rows.filter((row) => row.favorite);
  const others = rows.filter((row) => !row.favorite);
  return (
    <>
      {favorites.length > 0 && (
        <section className="grid gap-2">
          <GroupHead label="Favorites" />
          {box(favorites)}
        </section>
      )}
      {others.length > 0 && box(others)}
    </>
  );
}

/**
 * Uses the real head with live sorting, so the head looks the same when the rows arrive. The four
 * widths also serve as keys and must therefore differ.
 */
export function MatterListLoading(sorting: Sorting) {
  return (
    <Paper>
      <MatterListHead {...sorting} />
      <div role="status" aria-label="Loading matters">
        {[52, 38, 60, 44].map((width) => (
          <ListRow key={width} lines={2} className={COLUMNS}>
            <span />
            <span className="h-3 animate-wait rounded-mark bg-sunken" style={{ width: `${width}%` }} />
          </ListRow>
        ))}
      </div>
    </Paper>
  );
}

// The side columns go before the name does.
const COLUMNS =
  "grid grid-cols-[24px_minmax(0,1fr)_100px] @2xl:grid-cols-[24px_minmax(0,1fr)_170px_100px] @4xl:grid-cols-[24px_minmax(0,1fr)_170px_90px_100px]";
const FROM_MEDIUM = "hidden @2xl:flex";
const FROM_WIDE = "hidden @4xl:flex";

/**
 * The empty first cell stands above the stars; without it each heading would move one column to
 * the left.
 */
function MatterListHead(sorting: Sorting) {
  const say = useSay();
  return (
    <ListHead className={COLUMNS}>
      <span />
      <SortHeader label="Matter" column="name" {...sorting} />
      <SortHeader label={say("Practice")} column="practice" className={FROM_MEDIUM} {...sorting} />
      <SortHeader label="Owner" column="owner" align="right" className={FROM_WIDE} {...sorting} />
      <SortHeader label="Activity" column="activity" align="right" {...sorting} />
    </ListHead>
  );
}

/**
 * For the memo to spare a drawing, the row object and both functions must be the same ones as
 * before; a function made anew at each drawing would defeat it.
 */
type MatterRowProps = RowActions & { row: MatterDirectoryRow };

/** Drawn again only when its matter changes: a key typed into the filter must not wait for the rows. */
const MatterRowItem = memo(function MatterRowItem({ row, onOpen, onToggleFavorite }: MatterRowProps) {
  // A legal department shares its own company's matters.
  const client = row.client !== row.sharedBy && row.client;
  // With client and sharedBy both “Acme”, client is false and the facts read “shared by Acme”.
  // With neither, the joined text is empty and DASH takes its place.
  return (
    <ListRow lines={2} className={COLUMNS} transitionName={`matter-${row.id}`}>
      <StarButton name={row.name} isOn={row.favorite} onToggle={() => onToggleFavorite(row.id, row.favorite)} />
      <RowName
        name={row.name}
        onOpen={() => onOpen(row.id)}
        marks={row.observed && <ObservedStamp />}
        facts={[client, row.sharedBy && `shared by ${row.sharedBy}`].filter(Boolean).join(" · ") || DASH}
      />
      <span className={FROM_MEDIUM}>{row.practice ? <Stamp>{row.practice}</Stamp> : DASH}</span>
      <span className={`${FROM_WIDE} justify-end`}>
        {row.leadInitials ? <LeadSquare initials={row.leadInitials} name={row.leadName} /> : DASH}
      </span>
      <span className="text-right text-small whitespace-nowrap text-muted">{relativeTime(row.activityAt)}</span>
    </ListRow>
  );
});

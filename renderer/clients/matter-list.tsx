/*
 * Lays out matters as boxed tables, each with its own sortable head and a windowed list of rows.
 * `MatterList` decides how the rows are divided, by practice or by favourite, and passes each part
 * to the same box builder. Sorting is not done here: rows keep the order they arrive in, and the
 * heads report the chosen column through `onSort`. Head, rows and loading placeholder share one
 * grid definition, which keeps their columns in line.
 */
import { Star } from "lucide-react";
import { memo, type ReactNode } from "react";
import { type ColumnSort, EmptyState, GroupHead, LongList, SortHeader, Stamp } from "../kit";
import { DASH, groupByPractice, type MatterDirectoryRow, type MatterSortKey } from "./matter-rows";

type Sorting = { sort: ColumnSort<MatterSortKey>; onSort: (key: MatterSortKey) => void };
/**
 * `isNow` is whether the matter is a favourite at the time of the click, not what it should
 * become; the receiver has to flip it.
 */
type RowActions = { onOpen: (matterId: string) => void; onToggleFavorite: (matterId: string, isNow: boolean) => void };

type MatterListProps = Sorting &
  RowActions & { rows: MatterDirectoryRow[]; isGrouped: boolean; empty: { title: string; sub: string } };

/** Matters in boxes: the favourites first, or one box for each practice. */
export function MatterList({ rows, isGrouped, empty, sort, onSort, ...actions }: MatterListProps) {
  // Without this, an ungrouped list would draw a head over an empty box, and a grouped one would
  // have no sections to draw.
  if (rows.length === 0) {
    return (
      <ListShell>
        <EmptyState {...empty} />
      </ListShell>
    );
  }
  // `rowHeight` has to agree with the 60px minimum in `ROW`, since the list is told the height
  // instead of the row itself.
  const box = (boxed: MatterDirectoryRow[]) => (
    <ListShell>
      <ListHead sort={sort} onSort={onSort} />
      <LongList count={boxed.length} rowHeight={60} keyOf={(index) => boxed[index]?.id ?? ""}>
        {(index) => boxed[index] && <MatterRowItem row={boxed[index]} {...actions} />}
      </LongList>
    </ListShell>
  );
  // Grouping takes precedence: in this view favourites stay within their practice and get no box
  // of their own.
  if (isGrouped) {
    return groupByPractice(rows).map(([practice, group]) => (
      <section key={practice} className="grid gap-2">
        <GroupHead label={practice} count={group.length} />
        {box(group)}
      </section>
    ));
  }
  // The two filters are complements, so each matter is drawn once. That matters beyond looks,
  // because a row's `viewTransitionName` is built from its id and such names must be unique on the
  // page. If every matter is a favourite, the second box still appears with its head alone.
  const favorites = rows.filter((row) => row.favorite);
  return (
    <>
      {favorites.length > 0 && (
        <section className="grid gap-2">
          <GroupHead label="Favorites" />
          {box(favorites)}
        </section>
      )}
      {box(rows.filter((row) => !row.favorite))}
    </>
  );
}

/**
 * Keeps the real head in place while rows load, so the columns don't jump afterwards. The widths
 * double as React keys and must therefore differ from each other.
 */
export function MatterListLoading(sorting: Sorting) {
  return (
    <ListShell>
      <ListHead {...sorting} />
      <div role="status" aria-label="Loading matters">
        {[52, 38, 60, 44].map((width) => (
          <div key={width} className={`${ROW} border-t border-line`}>
            <span />
            <span className="h-3 animate-wait rounded-mark bg-sunken" style={{ width: `${width}%` }} />
          </div>
        ))}
      </div>
    </ListShell>
  );
}

export const ListShell = ({ children }: { children: ReactNode }) => (
  <div className="@container overflow-hidden rounded-card border border-line bg-surface">{children}</div>
);

// The side columns go before the name does.
const ROW =
  "grid min-h-[60px] grid-cols-[24px_minmax(0,1fr)_100px] items-center gap-3 pr-5 pl-3.5 @2xl:grid-cols-[24px_minmax(0,1fr)_170px_100px] @4xl:grid-cols-[24px_minmax(0,1fr)_170px_90px_100px]";
/**
 * These two must switch at the same widths as the templates in `ROW`. A hidden cell takes no grid
 * column, so a narrow box has three cells for three columns, a medium one adds the practice for
 * four, and a wide one adds the owner for five. Moving one breakpoint alone would push cells into
 * the wrong columns.
 */
const FROM_MEDIUM = "hidden @2xl:flex";
const FROM_WIDE = "hidden @4xl:flex";

/**
 * The empty span fills the star's column so that the labels sit over their own cells. `min-h-9!`
 * needs its exclamation mark to win over the 60px minimum that `ROW` brings.
 */
function ListHead(sorting: Sorting) {
  return (
    <div className={`${ROW} min-h-9! bg-sunken/60`}>
      <span />
      <SortHeader label="Matter" column="name" {...sorting} />
      <SortHeader label="Practice" column="practice" className={FROM_MEDIUM} {...sorting} />
      <SortHeader label="Owner" column="owner" align="right" className={FROM_WIDE} {...sorting} />
      <SortHeader label="Activity" column="activity" align="right" {...sorting} />
    </div>
  );
}

/**
 * The memo compares props by reference, so the handlers have to stay the same functions between
 * renders. A fresh arrow function from the parent would redraw each mounted row.
 */
type MatterRowProps = RowActions & { row: MatterDirectoryRow };

/** Drawn again only when its matter changes: a key typed into the filter must not wait for the rows. */
const MatterRowItem = memo(function MatterRowItem({ row, onOpen, onToggleFavorite }: MatterRowProps) {
  // Also forms the start of the button's accessible name, followed by the matter's name, so that
  // the many star buttons can be told apart.
  const starLabel = row.favorite ? "Remove from favorites" : "Add to favorites";
  return (
    <div
      style={{ viewTransitionName: `matter-${row.id}` }}
      className={`${ROW} relative border-t border-line transition-colors duration-(--fast) hover:bg-hover`}
    >
      <button
        type="button"
        aria-label={`${starLabel}: ${row.name}`}
        aria-pressed={row.favorite}
        data-tip={starLabel}
        onClick={() => onToggleFavorite(row.id, row.favorite)}
        className="relative z-1 grid size-6 place-items-center rounded-control"
      >
        <StarGlyph filled={row.favorite} />
      </button>
      <div className="min-w-0">
        <div className="flex items-center gap-2">
          <button
            type="button"
            onClick={() => onOpen(row.id)}
            dir="auto"
            title={row.name}
            className="opens truncate text-left font-medium"
          >
            {row.name}
          </button>
          {row.observed && <Stamp>Observed</Stamp>}
        </div>
        <p dir="auto" className="truncate text-left text-small text-muted">
          {row.client ?? DASH}
        </p>
      </div>
      <span className={FROM_MEDIUM}>{row.practice ? <Stamp>{row.practice}</Stamp> : DASH}</span>
      <span className={`${FROM_WIDE} justify-end`}>
        {row.leadInitials ? (
          <span
            data-tip={row.leadName}
            className="relative z-1 grid size-6 place-items-center rounded-control bg-action text-[10px] font-semibold text-on-action"
          >
            {row.leadInitials}
          </span>
        ) : (
          DASH
        )}
      </span>
      <span className="text-right text-small whitespace-nowrap text-muted">{row.activity}</span>
    </div>
  );
});

/**
 * Hidden from assistive technology because the button around it already carries the label and the
 * pressed state.
 */
const StarGlyph = ({ filled }: { filled: boolean }) => (
  <Star aria-hidden="true" className={`icon size-4! ${filled ? "fill-accent! text-accent" : "text-faint"}`} />
);

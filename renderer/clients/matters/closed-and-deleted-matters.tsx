/*
 * Draws the closed or the deleted matters as a windowed list, using data and actions supplied by
 * `useClosedAndDeletedMatters`. The `view` selects the empty text, the facts under each name and
 * the buttons: opening is offered for closed matters alone, while bringing back exists in both
 * views.
 */
import { Bones, EmptyState, ListRow, LongList, Paper, RowName, SecondaryButton } from "../../kit";
import { shelfFacts } from "./days-left";
import type { ShelfView, useClosedAndDeletedMatters } from "./use-closed-and-deleted-matters";

type MattersProps = ReturnType<typeof useClosedAndDeletedMatters> & {
  view: ShelfView;
  onOpen: (matterId: string) => void;
};

/**
 * Keyed by the `ShelfView` values, so a new view needs an entry here before its empty state can be
 * drawn.
 */
const EMPTY = {
  archived: { title: "No closed files", sub: "Close a file from Matter Settings to shelve it here." },
  deleted: { title: "Nothing recently deleted", sub: "Deleted matters stay recoverable here for 30 days." },
};

/** Closed matters, to be reopened, and deleted ones, to be restored within 30 days. */
export function ClosedAndDeletedMatters({ view, matters, isBusy, bringBack, onOpen }: MattersProps) {
  // The three conditions exclude each other: not loaded, loaded but empty, and loaded with rows.
  return (
    <Paper>
      {!matters && <Bones widths={[48, 36]} className="p-4" />}
      {matters?.length === 0 && <EmptyState {...EMPTY[view]} />}
      {matters && matters.length > 0 && (
        <LongList count={matters.length} rowHeight={60} keyOf={(index) => matters[index]?._id ?? ""}>
          {(index) => {
            // An index may have no matter behind it, in which case the row renders nothing.
            const matter = matters[index];
            return (
              matter && (
                <ListRow lines={2}>
                  <RowName name={matter.name} facts={shelfFacts(view, matter)} />
                  {view === "archived" && (
                    <SecondaryButton size="sm" disabled={isBusy} onClick={() => onOpen(matter._id)}>
                      Open
                    </SecondaryButton>
                  )}
                  <SecondaryButton size="sm" disabled={isBusy} onClick={() => bringBack(matter._id)}>
                    {view === "archived" ? "Reopen" : "Restore"}
                  </SecondaryButton>
                </ListRow>
              )
            );
          }}
        </LongList>
      )}
    </Paper>
  );
}

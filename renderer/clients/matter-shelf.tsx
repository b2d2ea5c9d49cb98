/*
 * Lists matters that were closed or deleted, with buttons to bring them back. The matters, the
 * busy flag and `bringBack` are passed in from `useMatterShelf`, and `view` picks the wording and
 * the buttons. A closed matter can be opened or reopened, a deleted one just restored.
 */
import { Bones, EmptyState, relativeTime, SecondaryButton } from "../kit";
import { ListShell } from "./matter-list";
import { daysLeft } from "./matter-rows";
import type { ShelfView, useMatterShelf } from "./use-matter-book";

type MatterShelfProps = ReturnType<typeof useMatterShelf> & { view: ShelfView; onOpen: (matterId: string) => void };
/**
 * Derived from the hook's result with the not-yet-loaded case removed.
 */
type ShelfMatter = NonNullable<MatterShelfProps["matters"]>[number];

const EMPTY = {
  archived: { title: "No closed files", sub: "Close a file from Matter Settings to shelve it here." },
  deleted: { title: "Nothing recently deleted", sub: "Deleted matters stay recoverable here for 30 days." },
};

/** Matters that were put away, and can come back. */
export function MatterShelf({ view, matters, isBusy, bringBack, onOpen }: MatterShelfProps) {
  // Undefined `matters` means still loading and shows the placeholder; an empty array shows the
  // text for the view. `isBusy` disables the buttons on all rows, not just the one clicked.
  return (
    <ListShell>
      {!matters && <Bones widths={[48, 36]} className="p-4" />}
      {matters?.length === 0 && <EmptyState {...EMPTY[view]} />}
      {matters?.map((matter) => (
        <div key={matter._id} className="flex min-h-[60px] items-center gap-2 border-line px-3.5 not-first:border-t">
          <div className="min-w-0 flex-1">
            <p dir="auto" className="truncate text-left font-medium" title={matter.name}>
              {matter.name}
            </p>
            <p className="text-small text-muted">{shelfFacts(view, matter)}</p>
          </div>
          {view === "archived" && (
            <SecondaryButton size="sm" disabled={isBusy} onClick={() => onOpen(matter._id)}>
              Open
            </SecondaryButton>
          )}
          <SecondaryButton size="sm" disabled={isBusy} onClick={() => bringBack(matter._id)}>
            {view === "archived" ? "Reopen" : "Restore"}
          </SecondaryButton>
        </div>
      ))}
    </ListShell>
  );
}

/**
 * `updatedAt` stands in when the closing or deletion time is missing. The days left are added for
 * a deleted matter with a `recoverableUntil`; otherwise the text ends after "Deleted …".
 */
function shelfFacts(view: ShelfView, matter: ShelfMatter): string {
  if (view === "archived") return `Closed ${relativeTime(matter.archivedAt ?? matter.updatedAt)}`;
  const since = `Deleted ${relativeTime(matter.deletedAt ?? matter.updatedAt)}`;
  return matter.recoverableUntil ? `${since} · ${daysLeft(matter.recoverableUntil)}d left to restore` : since;
}

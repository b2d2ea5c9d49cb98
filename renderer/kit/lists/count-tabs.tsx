/*
 * Draws one row of equally wide buttons, each with a label over its count. It keeps no state: a
 * press hands the id to the caller, and the mark moves once a new `activeId` comes back.
 */
import type { ReactNode } from "react";

/**
 * Ids must differ within a row, as they serve as React keys. `tone` colours the count, not the
 * label.
 */
type CountTab<Id> = { id: Id; label: string; count: ReactNode; tone?: "bad" };

/** Counts that filter the list below them. */
export const CountTabs = <Id extends string>(props: {
  tabs: readonly CountTab<Id>[];
  activeId: Id;
  /**
   * Also called for the tab that is already active, with the same id.
   */
  onSelect: (id: Id) => void;
}) => (
  <div className="@container grid auto-cols-[minmax(0,1fr)] grid-flow-col gap-px overflow-clip rounded-card border border-line bg-line">
    {props.tabs.map(({ id, label, count, tone }) => (
      <button
        key={id}
        type="button"
        aria-pressed={id === props.activeId}
        onClick={() => props.onSelect(id)}
        className={`relative flex min-w-0 flex-col justify-between rounded-none! bg-surface px-2 py-2 text-left -outline-offset-2! @md:px-3 @3xl:px-4 ${
          id === props.activeId
            ? "after:absolute after:inset-x-0 after:bottom-0 after:h-0.5 after:bg-accent"
            : "hover:bg-hover"
        }`}
      >
        <span
          className={`block max-w-full text-small wrap-break-word ${id === props.activeId ? "font-semibold text-accent-ink" : "text-muted"}`}
        >
          {label}
        </span>
        <span className={`block text-head font-semibold ${tone === "bad" ? "text-danger" : ""}`}>{count}</span>
      </button>
    ))}
  </div>
);

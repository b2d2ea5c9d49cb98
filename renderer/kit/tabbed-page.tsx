/*
 * Lays out a page's head above its content and leaves the choice of section to the caller:
 * `activeId` comes in, `onSelect` goes out, and nothing is remembered here.
 */
import type { ReactNode } from "react";
import { SectionTabBar } from "./page";

/**
 * `soon` is not read here; it travels with the tab to `SectionTabBar`. The `id` should be unique
 * within a page, since it alone tells the caller which tab was selected.
 */
export type PageTab<Id extends string = string> = { id: Id; label: string; soon?: boolean };

/** A page of several sections: its title, one line of facts, and the tabs, which wrap below when narrow. */
export function TabbedPage<Id extends string>(props: {
  title: ReactNode;
  facts?: ReactNode;
  tabs?: readonly PageTab<Id>[];
  activeId?: Id;
  onSelect?: (id: Id) => void;
  children?: ReactNode;
}) {
  return (
    <div className="page-frame grid grid-cols-[minmax(0,1fr)] content-start pt-1 pb-16">
      <header className="page-head flex flex-wrap items-end justify-between gap-x-6 gap-y-3 pb-4">
        <div className="min-w-0">
          <h1 className="flex min-h-8 items-center text-title font-semibold">{props.title}</h1>
          {props.facts && <p className="line-clamp-2 text-ui wrap-anywhere text-muted">{props.facts}</p>}
        </div>
        {props.tabs && (
          <SectionTabBar
            label="Sections"
            tabs={props.tabs}
            activeId={props.activeId ?? ""}
            onSelect={(id) => props.onSelect?.(id as Id)}
          />
        )}
      </header>
      {props.children}
    </div>
  );
}

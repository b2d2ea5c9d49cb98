import type { ReactNode } from "react";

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
    <div className="mx-auto grid max-w-page grid-cols-[minmax(0,1fr)] content-start px-6 pt-1 pb-16">
      <header className="flex flex-wrap items-end justify-between gap-x-6 gap-y-2 pb-4">
        <div className="min-w-0">
          <h1 className="flex min-h-8 items-center text-title font-semibold">{props.title}</h1>
          {props.facts && <p className="text-ui text-muted">{props.facts}</p>}
        </div>
        {props.tabs && <PageTabs {...props} tabs={props.tabs} />}
      </header>
      {props.children}
    </div>
  );
}

function PageTabs<Id extends string>(props: {
  tabs: readonly PageTab<Id>[];
  activeId?: Id;
  onSelect?: (id: Id) => void;
}) {
  return (
    <nav aria-label="Sections" className="flex flex-wrap gap-1">
      {props.tabs.map(({ id, label, soon }) => (
        <button
          key={id}
          type="button"
          disabled={soon}
          aria-current={id === props.activeId ? "page" : undefined}
          onClick={() => props.onSelect?.(id)}
          className="inline-flex h-8 items-center gap-2 rounded-control px-3 text-ui font-medium whitespace-nowrap text-soft outline-none transition-colors duration-(--fast) not-disabled:hover:bg-sunken not-disabled:hover:text-ink not-disabled:focus-visible:bg-sunken not-disabled:focus-visible:underline disabled:cursor-default disabled:text-muted aria-[current=page]:bg-action! aria-[current=page]:text-on-action!"
        >
          {label}
          {soon && <span className="font-mono text-stamp font-medium uppercase">soon</span>}
        </button>
      ))}
    </nav>
  );
}

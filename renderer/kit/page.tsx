/**
 * The frame of every page: its width, title and actions, its groups, and what stands there while it is empty or
 * loading.
 */
import { CircleCheck, CircleX, Info, TriangleAlert } from "lucide-react";
import type { AnchorHTMLAttributes, ComponentType, ReactNode } from "react";
import { CAPS } from "./caps";

const PAGE = {
  /** For lists, which take the room they get. */
  list: "",
  /** For lists under a row of tabs, with which they share their left edge. */
  wide: "[--frame:100rem]",
  /** For forms and what is read: one centred column. */
  reading: "[--frame:50rem]",
} as const;

type PageHeadProps = {
  /** What the page belongs to, above the title. */
  eyebrow?: ReactNode;
  glyph?: ReactNode;
  title?: ReactNode;
  /** A count or a status, beside the title. */
  mark?: ReactNode;
  /** One line under the title. */
  facts?: ReactNode;
  /** What can be done with the whole page. */
  actions?: ReactNode;
};

/** A page of the main column. Its title stands in the same place whatever is beside it. */
export function Page({
  width = "list",
  head,
  children,
  ...title
}: PageHeadProps & {
  width?: keyof typeof PAGE;
  /** Stands in the title's place for a while, such as a band to drop files on. */
  head?: ReactNode;
  children?: ReactNode;
}) {
  return (
    <div className={`page-frame grid grid-cols-[minmax(0,1fr)] content-start gap-4 pt-1 pb-16 ${PAGE[width]}`}>
      {head ?? <PageHead {...title} />}
      {children}
    </div>
  );
}

/**
 * What a page is called, and what can be done with the whole of it. Beside an open document it keeps to its lines, so that
 * what stands below doesn't move when one opens.
 */
export const PageHead = (props: PageHeadProps) => (
  <header className="page-head flex flex-wrap items-end gap-x-3 gap-y-2">
    <div className="min-w-0 group-data-beside/page:flex-[1_1_9rem]">
      {props.eyebrow && <p className="text-small text-muted">§ {props.eyebrow}</p>}
      <div className="flex min-h-8 flex-wrap items-center gap-x-3 group-data-beside/page:flex-nowrap">
        {props.glyph}
        <h1
          dir="auto"
          title={typeof props.title === "string" ? props.title : undefined}
          className="min-w-0 text-left text-title font-semibold wrap-anywhere group-data-beside/page:truncate"
        >
          {props.title}
        </h1>
        {props.mark && <span className="pt-1 text-ui text-muted group-data-beside/page:hidden">{props.mark}</span>}
      </div>
      {props.facts && <p className="text-ui text-muted group-data-beside/page:truncate">{props.facts}</p>}
    </div>
    {/* As high as the search beside them. */}
    {props.actions && <div className="ml-auto flex flex-wrap items-center gap-2 [&>button]:h-8">{props.actions}</div>}
  </header>
);

/** What stands where a list has nothing to show. */
export function EmptyState(props: {
  icon?: ReactNode;
  title?: ReactNode;
  sub?: ReactNode;
  variant?: "block" | "inline";
  children?: ReactNode;
}) {
  if (props.variant === "inline") return <p className="px-4 py-3 text-muted">{props.children ?? props.sub}</p>;
  return (
    <div className="grid justify-items-center gap-1 px-6 py-7 text-center wrap-anywhere">
      {props.icon && (
        <div className="mb-2 grid size-10 place-items-center rounded-control bg-sunken text-muted">{props.icon}</div>
      )}
      {props.title && <p className="font-semibold">{props.title}</p>}
      {props.sub && <p className="max-w-[40ch] text-balance text-muted">{props.sub}</p>}
      {props.children && <div className="mt-3">{props.children}</div>}
    </div>
  );
}

export type SectionTab = {
  id: string;
  label: ReactNode;
  /** Named already, but not there yet. */
  soon?: boolean;
};

const TAB = {
  filled: {
    bar: "flex-wrap gap-1",
    // In the window's usual width all settings stand beside their title.
    tab: "h-8 rounded-control px-3 @max-6xl:px-2.5",
    active: "bg-action text-on-action focus-visible:bg-action-press focus-visible:underline",
    idle: "text-soft hover:bg-sunken hover:text-ink focus-visible:bg-sunken focus-visible:text-ink focus-visible:underline",
  },
  /** Parts of a section, on a hairline; gold marks the one that shows. */
  line: {
    bar: "page-head flex-wrap gap-x-5.5 border-b border-line",
    tab: "-mb-px h-9 rounded-none! border-b-2 focus-visible:underline",
    active: "border-accent text-ink",
    idle: "border-transparent text-soft hover:text-ink focus-visible:text-ink",
  },
} as const;

/** The strip that leads to the sections of a page; it wraps when narrow. */
export function SectionTabBar(props: {
  /** Tells it from other navigation on the same screen. */
  label?: string;
  tabs: readonly SectionTab[];
  activeId: string;
  onSelect?: (id: string) => void;
  hrefFor?: (id: string) => string;
  LinkComponent?: ComponentType<AnchorHTMLAttributes<HTMLAnchorElement> & { href: string }>;
  look?: keyof typeof TAB;
  className?: string;
}) {
  const { hrefFor, LinkComponent } = props;
  const looks = TAB[props.look ?? "filled"];
  return (
    <nav aria-label={props.label} className={`flex ${looks.bar} ${props.className ?? ""}`}>
      {props.tabs.map(({ id, label, soon }) => {
        const isActive = id === props.activeId;
        const form = `inline-flex items-center whitespace-nowrap text-ui font-medium no-underline outline-none transition-colors duration-(--fast) ${looks.tab}`;
        if (soon) {
          return (
            <span key={id} className={`gap-2 border-transparent text-muted ${form}`}>
              {label} <span className={CAPS}>soon</span>
            </span>
          );
        }
        const look = `${form} ${isActive ? looks.active : looks.idle}`;
        const current = isActive ? "page" : undefined;
        return hrefFor && LinkComponent ? (
          <LinkComponent key={id} href={hrefFor(id)} aria-current={current} className={look}>
            {label}
          </LinkComponent>
        ) : (
          <button
            key={id}
            type="button"
            onClick={() => isActive || props.onSelect?.(id)}
            aria-current={current}
            className={look}
          >
            {label}
          </button>
        );
      })}
    </nav>
  );
}

const STAMP = {
  slate: "bg-tone-slate-soft text-tone-slate px-1.5",
  navy: "bg-tone-navy-soft text-tone-navy px-1.5",
  green: "bg-success-soft text-success px-1.5",
  gold: "bg-accent-soft text-accent-ink px-1.5",
  bronze: "bg-tone-slate-soft text-accent-ink px-1.5",
  violet: "bg-tone-violet-soft text-tone-violet px-1.5",
  teal: "bg-tone-teal-soft text-tone-teal px-1.5",
  sage: "bg-tone-sage-soft text-tone-sage px-1.5",
  clay: "bg-tone-clay-soft text-tone-clay px-1.5",
  plain: "text-muted",
  red: "bg-danger-soft text-danger px-1.5",
  bad: "text-danger",
} as const;

export type StampTone = keyof typeof STAMP;

/** A status in small capitals: with a ground for what a thing is, "plain" or "bad" for what happens to it. */
export function Stamp({ tone = "slate", children }: { tone?: StampTone; children: ReactNode }) {
  return (
    <span
      className={`inline-flex h-[18px] flex-none items-center whitespace-nowrap rounded-mark font-mono text-stamp leading-none font-medium tracking-[0.03em] uppercase ${STAMP[tone]}`}
    >
      {children}
    </span>
  );
}

const NOTICE = {
  plain: { look: "border-line-strong bg-surface", Glyph: Info, glyph: "text-muted" },
  good: { look: "border-line-strong bg-surface", Glyph: CircleCheck, glyph: "text-success" },
  warn: { look: "border-warning-line bg-warning-soft", Glyph: TriangleAlert, glyph: "text-warning" },
  bad: { look: "border-danger-line bg-danger-soft", Glyph: CircleX, glyph: "text-danger" },
} as const;

/** Something that happened, where it happened: what is wrong or new, and what can be done about it. */
export function Notice(props: {
  tone?: keyof typeof NOTICE;
  title?: ReactNode;
  glyph?: ReactNode;
  action?: ReactNode;
  children?: ReactNode;
  className?: string;
}) {
  const { look, Glyph, glyph } = NOTICE[props.tone ?? "plain"];
  return (
    <div
      role={props.tone === "bad" ? "alert" : "status"}
      className={`flex gap-2.5 rounded-card border px-3 py-2.5 text-ui text-soft ${look} ${props.className ?? ""}`}
    >
      <span className="grid h-5 w-[18px] flex-none place-items-center">
        {props.glyph ?? <Glyph aria-hidden="true" className={`icon ${glyph}`} />}
      </span>
      <div className="min-w-0 flex-1 wrap-anywhere">
        {props.title && <strong className="font-semibold text-ink">{props.title} </strong>}
        {props.children}
      </div>
      {props.action && <div className="self-center">{props.action}</div>}
    </div>
  );
}

/** Grey bars in the shape of what is loading; the widths are in per cent. */
export function Bones({ widths = [40, 90, 70], className = "" }: { widths?: number[]; className?: string }) {
  return (
    <div role="status" aria-label="Loading" className={`grid gap-3 ${className}`}>
      {widths.map((width, place) => (
        <span
          // biome-ignore lint/suspicious/noArrayIndexKey: the bars never change places
          key={place}
          className="block h-3 animate-wait rounded-mark bg-line"
          style={{ width: `${width}%` }}
        />
      ))}
    </div>
  );
}

/** The name of a group on a page: "§ Label · count", a hairline, and what can be done. */
export function GroupHead(props: { label: ReactNode; count?: ReactNode; children?: ReactNode }) {
  return (
    <div className="flex min-h-6 items-center gap-2.5 whitespace-nowrap text-ui font-semibold">
      <h2>
        <span className="mr-0.5 font-normal text-muted">§ </span>
        {props.label}
        {props.count !== undefined && <span className="font-normal text-muted"> · {props.count}</span>}
      </h2>
      <span aria-hidden="true" className="h-px flex-1 bg-line" />
      {props.children}
    </div>
  );
}

/** A heading inside a form. */
export function Group({ children }: { children: ReactNode }) {
  return (
    <div className="mt-3 flex items-center gap-2.5 text-ui font-semibold first:mt-0">
      <h3>
        <span className="mr-0.5 font-normal text-muted">§ </span>
        {children}
      </h3>
      <span aria-hidden="true" className="h-px flex-1 bg-line" />
    </div>
  );
}

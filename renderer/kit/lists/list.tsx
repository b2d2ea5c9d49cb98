import { ChevronRight, Folder } from "lucide-react";
import { Children, isValidElement, type KeyboardEvent, type ReactNode, useEffect, useRef } from "react";
import { PlainButton } from "../buttons";
import { CAPS } from "../caps";
import { CheckBox } from "../fields/fields";
import type { Ticks } from "./ticks";

/** Rows that are few enough to be drawn at once; many go into a `LongList`. */
export const Rows = ({ label, children }: { label?: string; children: ReactNode }) => (
  // The first row's line lies on the edge above it.
  <ul aria-label={label} onKeyDown={moveByArrow} className="-mt-px">
    {Children.map(children, (row) => isValidElement(row) && <li key={row.key}>{row}</li>)}
  </ul>
);

const EDGE = {
  /** The row that is open beside the list. */
  current: "bg-accent-soft before:bg-accent",
  soon: "before:bg-accent hover:bg-hover",
  late: "before:bg-danger hover:bg-hover",
  none: "hover:bg-hover",
} as const;

/**
 * A row of a list. `className` lays out its columns, and the same class goes to the `ListHead`:
 * `grid grid-cols-[24px_minmax(0,1fr)_100px] @2xl:grid-cols-[…]`, by the width of the paper.
 * The row opens by its `RowName`; whatever else can be pressed in it needs `relative z-1` (`RowActions` has it).
 */
export function ListRow(props: {
  className?: string;
  /** Two lines of text make a higher row. */
  lines?: 1 | 2;
  edge?: keyof typeof EDGE;
  ticked?: boolean;
  /** Lets the row travel when the list is arranged anew (`swapView`). */
  transitionName?: string;
  /** Scrolls here and flashes, for the row that the user came for. */
  target?: boolean;
  children: ReactNode;
}) {
  const { edge = "none", lines = 1, target = false } = props;
  const row = useRef<HTMLDivElement>(null);
  useEffect(() => {
    if (!target) return;
    row.current?.scrollIntoView({ block: "center" });
    // Whoever came by keyboard goes on from here.
    row.current?.focus({ preventScroll: true });
  }, [target]);
  useEffect(() => {
    row.current?.addEventListener("click", openFromMark);
    return () => row.current?.removeEventListener("click", openFromMark);
  }, []);
  const bar = "before:absolute before:inset-y-0 before:left-0 before:w-[3px]";
  return (
    <div
      ref={row}
      tabIndex={target ? -1 : undefined}
      style={{ viewTransitionName: props.transitionName }}
      className={`group/row relative items-center gap-3 border-t border-line px-4 transition-colors duration-(--fast) ${
        lines === 2 ? "min-h-15 py-2" : "min-h-11 py-1.5"
      } ${props.ticked ? "bg-action-soft" : EDGE[edge]} ${edge === "none" ? "" : bar} ${
        target ? "animate-flash" : ""
      } ${props.className ?? "flex"}`}
    >
      {props.children}
    </div>
  );
}

/** A mark that tells more under the pointer lies above the row's name, and would swallow the click that opens it. */
function openFromMark({ target, currentTarget }: MouseEvent): void {
  if (!(target instanceof Element && currentTarget instanceof Element)) return;
  if (target.closest("[data-tip], button, a, input, label")?.matches("span[data-tip]:not(:has(button))")) {
    currentTarget.querySelector<HTMLElement>(".opens")?.click();
  }
}

/** The name of a row's thing, which opens it, and what is known about it below. */
export function RowName(props: {
  name: string;
  onOpen?: () => void;
  /** Of a row that unfolds something below it. */
  isOpen?: boolean;
  /** Beside the name: stamps, a role. */
  marks?: ReactNode;
  facts?: ReactNode;
  className?: string;
}) {
  // `dir` cuts a name at its end, whatever way it runs; `text-left` keeps it in its column.
  const look = "min-w-0 truncate text-left font-medium";
  return (
    <div className={`min-w-0 flex-1 ${props.className ?? ""}`}>
      <div className="flex min-w-0 items-center gap-2">
        {props.onOpen ? (
          <button
            type="button"
            dir="auto"
            title={props.name}
            aria-expanded={props.isOpen}
            onClick={props.onOpen}
            className={`opens ${look}`}
          >
            {props.name}
          </button>
        ) : (
          <span dir="auto" title={props.name} className={look}>
            {props.name}
          </span>
        )}
        {props.marks}
      </div>
      {props.facts && (
        <p dir="auto" className="truncate text-left text-small text-muted">
          {props.facts}
        </p>
      )}
    </div>
  );
}

const SHOWN_IN_ROW =
  "items-center gap-1 opacity-0 transition-opacity duration-(--fast) group-focus-within/row:opacity-100 group-hover/row:opacity-100 has-aria-expanded:opacity-100";

/** What can be done with one row. Its place is kept, so that nothing beside it moves when it shows. */
export const RowActions = (props: {
  className?: string;
  /** Takes no place, and lies over the end of a long name while it shows. */
  isTight?: boolean;
  children: ReactNode;
}) =>
  props.isTight ? (
    <span className="relative z-1 -ml-3 h-7 w-0 flex-none">
      <span className={`absolute inset-y-0 right-0 flex bg-surface group-hover/row:bg-hover ${SHOWN_IN_ROW}`}>
        {props.children}
      </span>
    </span>
  ) : (
    <span className={`relative z-1 inline-flex flex-none ${SHOWN_IN_ROW} ${props.className ?? ""}`}>
      {props.children}
    </span>
  );

/** Names the rows under it, inside a list. */
export const ListBand = ({ label, children }: { label: ReactNode; children?: ReactNode }) => (
  <div className="flex min-h-7 items-center gap-2 border-t border-line bg-canvas px-4 text-small text-muted">
    <h2 className="min-w-0 flex-1 truncate">§ {label}</h2>
    {children}
  </div>
);

/** Names the rows under it on a `BandCard`, in small capitals. */
export const GroupLabel = ({ label, count }: { label: ReactNode; count?: ReactNode }) => (
  <h3 className={`flex min-h-7 items-center border-t border-line bg-canvas px-4 ${CAPS}`}>
    {label}
    {count !== undefined && <> · {count}</>}
  </h3>
);

/** A folder, or any row that unfolds others below it. */
export function ListFolder(props: {
  name: string;
  count?: ReactNode;
  isOpen: boolean;
  onToggle: () => void;
  glyph?: ReactNode;
  /** At the right edge. */
  children?: ReactNode;
}) {
  return (
    <ListRow className="flex min-h-13!">
      <span className="grid size-6 flex-none place-items-center">
        <ChevronRight
          aria-hidden="true"
          className={`icon icon-sm text-muted transition-transform duration-(--fast) ${props.isOpen ? "rotate-90" : ""}`}
        />
      </span>
      {props.glyph ?? <Folder aria-hidden="true" className="icon text-muted" />}
      <button
        type="button"
        dir="auto"
        title={props.name}
        aria-expanded={props.isOpen}
        onClick={props.onToggle}
        className="opens min-w-0 truncate text-left font-semibold"
      >
        {props.name}
      </button>
      {props.count !== undefined && <span className={`flex-none ${CAPS}`}>{props.count}</span>}
      {props.children && (
        <span className="relative z-1 ml-auto flex flex-none items-center gap-2">{props.children}</span>
      )}
    </ListRow>
  );
}

/**
 * The names of a list's columns (a `SortHeader` each), in the columns of its rows. With `ticks` a box for all rows stands
 * in the first column; while rows are ticked, their number takes the place of the names, and `actions` stand at the foot
 * of the list: above it they would push the rows away from under the pointer that ticks the next one. The paper around
 * them is a `flex flex-col`.
 */
export function ListHead(props: {
  className?: string;
  ticks?: Ticks;
  /** What the box ticks, where that isn't simply all. */
  allLabel?: string;
  actions?: ReactNode;
  children?: ReactNode;
}) {
  const { ticks } = props;
  const count = ticks?.ticked.length ?? 0;
  const look = count ? "sticky top-0 z-(--z-sticky) flex bg-action-soft" : `bg-canvas ${props.className ?? "flex"}`;
  return (
    <>
      <div className={`min-h-9! flex-none items-center gap-3 px-4 ${look}`}>
        {ticks && (
          <span className="grid size-6 flex-none place-items-center">
            <CheckBox
              label={props.allLabel ?? "Select all"}
              checked={ticks.isAll}
              isPartly={count > 0 && !ticks.isAll}
              onChange={(isOn) => ticks.tickAll(isOn)}
            />
          </span>
        )}
        {count ? (
          <>
            <span role="status" className={`flex-1 ${CAPS}`}>
              {count.toLocaleString()} selected
            </span>
            <PlainButton size="sm" onClick={ticks?.clear}>
              Clear
            </PlainButton>
          </>
        ) : (
          props.children
        )}
      </div>
      {count > 0 && <ActionBar>{props.actions}</ActionBar>}
    </>
  );
}

/**
 * What can be done with the ticked rows: `PlainButton`s of size "sm", in one `ActionGroup` or more. For the keyboard it
 * comes before the rows, however many there are. Nothing in it lies below the boxes, where the next press may fall.
 */
const ActionBar = ({ children }: { children: ReactNode }) => (
  <div className="sticky bottom-0 z-(--z-sticky) order-last flex flex-wrap items-center gap-x-4 border-t border-action-line bg-action-soft py-1 pr-4 pl-13 @4xl:pr-14 [&_button]:text-action">
    {children}
  </div>
);

/** Actions that belong together; where the bar is narrow each group has a line of its own. */
export const ActionGroup = ({ children }: { children: ReactNode }) => (
  <span className="-ml-2.5 flex flex-wrap items-center border-line-strong @max-4xl:[&+&]:basis-full @4xl:[&+&]:ml-0 @4xl:[&+&]:border-l @4xl:[&+&]:pl-1.5">
    {children}
  </span>
);

/** The box at the head of a row. The shift key ticks every row since the last one. */
export const TickBox = ({ ticks, id, name }: { ticks: Ticks; id: string; name: string }) => (
  <span className="relative z-1 grid size-6 flex-none place-items-center">
    <CheckBox
      label={`Select ${name}`}
      checked={ticks.has(id)}
      onChange={(isOn, isRange) => ticks.tick(id, isOn, isRange)}
    />
  </span>
);

/** The arrow keys go from one row to the next, as Tab does with everything in between. */
export function moveByArrow(event: KeyboardEvent<HTMLElement>): void {
  const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
  if (!step || !(event.target instanceof HTMLElement) || !event.target.classList.contains("opens")) return;
  const names = Array.from(event.currentTarget.querySelectorAll<HTMLElement>(".opens"));
  const next = names[names.indexOf(event.target) + step];
  if (!next) return;
  event.preventDefault();
  next.focus();
}

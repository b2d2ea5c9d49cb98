/** A document beside a page, or in its place where there is no room for both. */
import { X } from "lucide-react";
import { type KeyboardEvent, type ReactNode, type RefObject, useLayoutEffect, useRef, useState } from "react";
import { useFocusBack } from "../focus";
import { useClickedPlace } from "./clicked-place";
import { ACTION_GAP, ROW_GAP, ROW_PADDING, SLIDE_MS, TITLE_MIN } from "./pane-width-limits";
import { useSelectDocument } from "./select-document";
import { useSteadyScroll } from "./steady-scroll";
import { useResizableWidth } from "./use-pane-width";

/** The page keeps its place and its scrolling while the document covers it. */
export function WithViewer({ viewer, children }: { viewer: ReactNode; children: ReactNode }) {
  const row = useRef<HTMLDivElement>(null);
  // Only the change between no viewer and some viewer matters here: putting another document into
  // an open pane leaves the flag true, so the clicked place is not held again.
  useClickedPlace(row, Boolean(viewer));
  return (
    <div ref={row} className="@container relative flex min-h-0 min-w-0 flex-1 overflow-clip">
      <div
        data-beside={viewer ? "" : undefined}
        className="group/page relative flex min-w-0 flex-1 flex-col transition-[visibility] duration-[360ms] @max-[860px]:has-[+[data-pane=open]]:invisible"
      >
        {children}
      </div>
      {viewer}
    </div>
  );
}

type ViewerPaneProps = { label: string; open: boolean; children: ReactNode };

/** The pane itself: it slides in from the right and is as wide as the user has dragged it. */
export function ViewerPane({ label, open, children }: ViewerPaneProps) {
  // The hook needs `open` because a pane that slides away must stop telling the window how much
  // width it wants. It also needs both refs on their elements: a drag writes the width straight to
  // section and pane, without a render for each move.
  const { width, sectionRef, paneRef, dragRef, isResizing, isReflowing, isAlone, onDragStart, nudge } =
    useResizableWidth(open);
  useFocusBack();
  useSelectDocument(sectionRef);
  useSteadyScroll(paneRef);
  const onKeyDown = (press: KeyboardEvent) => {
    // The pane hangs at the right, so moving its edge left makes it wider: from 720 px, one
    // ArrowLeft asks for 752. Other keys find no entry and keep their usual effect.
    const steps = { ArrowLeft: 1, ArrowRight: -1 }[press.key];
    if (!steps) return;
    press.preventDefault();
    nudge(steps);
  };
  // Two boxes make the slide: the section grows from 0 to the full width and clips, while the pane
  // inside has its final width from the start, so the text is not wrapped anew in each frame.
  // During a drag or a window resize the transition is off, or the edge would trail behind the
  // pointer. A closed pane is inert, so focus can't land in it while it slides away.
  return (
    <section
      ref={sectionRef}
      aria-label={label}
      data-pane={open ? "open" : "closed"}
      inert={!open}
      className={`overflow-clip ${isAlone ? "absolute inset-y-0 right-0 z-(--z-sticky)" : "relative flex-none"}`}
      style={{
        width: open ? width : 0,
        transition: isResizing || isReflowing ? "none" : `width ${SLIDE_MS}ms cubic-bezier(0.22, 0.61, 0.36, 1)`,
      }}
    >
      <div
        ref={paneRef}
        style={{ width }}
        className={`absolute inset-y-0 right-0 flex flex-col border-l border-line bg-surface ${isResizing ? "select-none" : ""}`}
      >
        {!isAlone && (
          // biome-ignore lint/a11y/useSemanticElements: a rule can't be dragged
          <div
            ref={dragRef}
            role="separator"
            tabIndex={0}
            aria-orientation="vertical"
            aria-label="Resize viewer"
            aria-valuenow={Math.round(width)}
            onPointerDown={onDragStart}
            onKeyDown={onKeyDown}
            className={`absolute inset-y-0 -left-px z-(--z-sticky) w-2 cursor-col-resize touch-none border-l focus-visible:border-accent focus-visible:outline-none ${
              isResizing ? "border-accent" : "border-transparent hover:border-accent"
            }`}
          />
        )}
        {/* Pages and canvases would swallow the drag. */}
        <div className={`flex min-h-0 flex-1 flex-col ${isResizing ? "pointer-events-none" : ""}`}>{children}</div>
      </div>
    </section>
  );
}

export const CloseIcon = () => <X aria-hidden="true" size={16} strokeWidth={1.8} className="flex-none" />;

type ViewerTitleBarProps = {
  title: string;
  typeLabel?: string;
  meta?: ReactNode;
  /** What is known about the document; it stands before the actions, at the left where they have a row of their own. */
  facts?: ReactNode;
  actions?: ReactNode;
  /**
   * Keeps the actions beside the title at any width, and wins over `stackActions`.
   */
  actionsInline?: boolean;
  /**
   * Gives the actions their own row at once, without measuring.
   */
  stackActions?: boolean;
  /**
   * Stays in the title's row when the actions move below.
   */
  primary?: ReactNode;
  onClose: () => void;
};

/** Keeps the title readable: the actions take a row of their own as soon as they don't fit beside it. */
export function ViewerTitleBar(props: ViewerTitleBarProps) {
  const { title, typeLabel, facts, actions, actionsInline = false, stackActions = false } = props;
  const row = useRef<HTMLDivElement>(null);
  const close = useRef<HTMLButtonElement>(null);
  const hasActions = Boolean(actions || facts);
  // Measured only where the answer is open: with a fixed place, or with nothing to place, the
  // observers are not set up.
  const overflows = useOverflow(row, close, hasActions && !actionsInline && !stackActions);
  const beside = "gap-3 [&>*]:gap-3";
  // The row is padded by 1.25rem on each side. The negative margins and the extra 2.5rem of basis
  // cancel that, so the dividing line runs from edge to edge; a basis this wide also forces the
  // wrap.
  const below = "order-last h-10 basis-[calc(100%+2.5rem)] -mx-5 px-5 border-t border-line gap-2 [&>*]:gap-2";
  // The same place as `below`, but decided by the width of the header, the container named viewer.
  // It holds in a narrow header even if the measurement finds that everything fits.
  const belowWhenNarrow =
    "@max-3xl/viewer:order-last @max-3xl/viewer:h-10 @max-3xl/viewer:basis-[calc(100%+2.5rem)] @max-3xl/viewer:-mx-5 @max-3xl/viewer:px-5 @max-3xl/viewer:border-t @max-3xl/viewer:border-line @max-3xl/viewer:gap-2 @max-3xl/viewer:[&>*]:gap-2";
  const place = actionsInline ? beside : stackActions || overflows ? below : `${beside} ${belowWhenNarrow}`;
  return (
    <header className="@container/viewer relative z-(--z-sticky) flex-none border-b border-line bg-surface">
      <div ref={row} className="flex flex-wrap items-center gap-x-3 px-5">
        <div className="flex h-14 min-w-0 flex-1 flex-col justify-center">
          <div className="flex items-baseline gap-2">
            <h2 className="min-w-0 truncate font-semibold" title={title}>
              {title}
            </h2>
            {typeLabel && (
              <span className="flex-none font-mono text-stamp font-medium text-muted uppercase">· {typeLabel}</span>
            )}
          </div>
          {props.meta && <div className="truncate text-small text-muted">{props.meta}</div>}
        </div>
        {hasActions && (
          <div data-actions="" className={`flex min-w-0 items-center justify-between ${place}`}>
            <span className="flex min-w-0 items-center">{facts}</span>
            <span className="flex flex-none items-center">{actions}</span>
          </div>
        )}
        {props.primary}
        <button
          ref={close}
          type="button"
          // Whoever speaks to the computer says what the button reads.
          aria-label="Close Doc viewer"
          data-tip="Close (Esc)"
          onClick={props.onClose}
          className="-mr-2 inline-flex h-8 flex-none items-center gap-1.5 rounded-control px-2 text-[0.75rem] font-semibold text-soft hover:bg-sunken hover:text-ink"
        >
          <CloseIcon />
          Close Doc
        </button>
      </div>
    </header>
  );
}

/** Whether title, actions and the closing button are wider than the row. */
function useOverflow(
  row: RefObject<HTMLDivElement | null>,
  close: RefObject<HTMLElement | null>,
  isMeasured: boolean,
): boolean {
  const [overflows, setOverflows] = useState(false);
  // Runs before the browser paints, so that actions which don't fit are not seen beside the title
  // first.
  useLayoutEffect(() => {
    const element = row.current;
    const box = element?.querySelector("[data-actions]");
    if (!isMeasured || !element || !box || typeof ResizeObserver === "undefined") return;
    const measure = () => {
      // Measures the single items inside the two groups and not the box, whose own width changes
      // when it moves below. Otherwise the result would depend on the current layout and could
      // flip back and forth.
      const widths = [...box.children].flatMap((group) => [...group.children]).map((child) => outerWidth(child));
      const actions = widths.reduce((sum, width) => sum + width, 0) + ACTION_GAP * Math.max(0, widths.length - 1);
      // Three actions of 80 px take 240 + 2 × 12 = 264. With 160 for the title, a closing button
      // of 100 and two gaps of 12, 548 are needed.
      const needed = TITLE_MIN + actions + (close.current?.offsetWidth ?? 0) + 2 * ROW_GAP;
      // clientWidth includes the padding, so 40 come off: a row of 600 px offers 560 and holds
      // those 548, one of 580 offers 540 and sends the actions below.
      setOverflows(needed > element.clientWidth - ROW_PADDING);
    };
    const sizes = new ResizeObserver(measure);
    // Starts over whenever items come or go: disconnecting lets go of removed ones, and new ones
    // would otherwise go unobserved. Items are observed beside the row because a longer label can
    // fill it without the row changing size.
    const watch = () => {
      sizes.disconnect();
      for (const watched of [element, ...box.querySelectorAll(":scope > * > *")]) sizes.observe(watched);
      measure();
    };
    watch();
    const changes = new MutationObserver(watch);
    // The items lie two levels down, hence `subtree`. Attributes are not watched, so the class
    // change that moves the box does not set this off.
    changes.observe(box, { childList: true, subtree: true });
    return () => {
      sizes.disconnect();
      changes.disconnect();
    };
  }, [row, close, isMeasured]);
  // The state keeps its last value when measuring stops, so an old true must not count then.
  return isMeasured && overflows;
}

/**
 * The bounding box leaves margins out, so they are added here; a negative one makes the item count
 * for less, and one that is no number counts as 0.
 */
function outerWidth(element: Element): number {
  const { marginLeft, marginRight } = getComputedStyle(element);
  return (
    element.getBoundingClientRect().width + (Number.parseFloat(marginLeft) || 0) + (Number.parseFloat(marginRight) || 0)
  );
}

/** The dark table on which stored papers lie; messages stand on white paper. */
export const Surround = ({ children, className = "" }: { children: ReactNode; className?: string }) => (
  <div data-read className={`flex min-h-0 flex-1 flex-col bg-surround p-2 ${className}`}>
    {children}
  </div>
);

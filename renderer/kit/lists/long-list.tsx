/** Rows of a list that can be long, inside whatever scrolls them: only those near the part in view are drawn. */
import { defaultRangeExtractor, type Range, useVirtualizer } from "@tanstack/react-virtual";
import { memo, type ReactNode, useEffect, useLayoutEffect, useRef, useState } from "react";
import { moveByArrow } from "./list";

type LongListProps = {
  count: number;
  /** In pixels: one height for every row, or a guess for each, whose real height is then measured. */
  rowHeight: number | ((index: number) => number);
  keyOf: (index: number) => string;
  /** The key of the row that the user came for: it is scrolled to and flashes. */
  target?: string;
  /** Rows in which something was pressed stay drawn: they have news of their own, or a dialog. */
  keepsPressed?: boolean;
  children: (index: number) => ReactNode;
};

export function LongList({ count, rowHeight, keyOf, target, keepsPressed, children }: LongListProps) {
  const list = useRef<HTMLDivElement>(null);
  // Looked for once: asking for styles makes the browser lay out everything again, at each step of the scrolling.
  const scroller = useRef<HTMLElement>(null);
  const findScroller = () => {
    scroller.current ??= scrollerOf(list.current);
    return scroller.current;
  };
  const [above, setAbove] = useState(0);
  const pressed = useRef(new Set<string>());
  const withPressed = (range: Range) => {
    const drawn = new Set(defaultRangeExtractor(range));
    if (pressed.current.size > 0) {
      for (let index = 0; index < count; index++) if (pressed.current.has(keyOf(index))) drawn.add(index);
    }
    return [...drawn].sort((a, b) => a - b);
  };
  const isMeasured = typeof rowHeight === "function";
  const rows = useVirtualizer({
    count,
    getScrollElement: findScroller,
    estimateSize: isMeasured ? rowHeight : () => rowHeight,
    getItemKey: keyOf,
    scrollMargin: above,
    overscan: 6,
    rangeExtractor: keepsPressed ? withPressed : undefined,
  });
  // What stands above the list has changed when the whole has another height. Asked for at every drawing, its place would
  // make the browser lay out the page once more each time.
  useLayoutEffect(() => {
    const frame = scrollerOf(list.current);
    if (!list.current || !frame) return;
    const element = list.current;
    const measure = () => {
      const top = element.getBoundingClientRect().top - frame.getBoundingClientRect().top;
      setAbove(Math.round(top + frame.scrollTop));
    };
    measure();
    const watcher = new ResizeObserver(measure);
    for (const part of frame.children) watcher.observe(part);
    return () => watcher.disconnect();
  }, []);

  const sought = useRef<string>(undefined);
  useEffect(() => {
    if (target === sought.current) return;
    const index = target === undefined ? -1 : Array.from({ length: count }, (_, each) => keyOf(each)).indexOf(target);
    // A row that has not been loaded yet is looked for again when there are more.
    if (target !== undefined && index === -1) return;
    sought.current = target;
    if (index !== -1) rows.scrollToIndex(index, { align: "center" });
  }, [target, count, keyOf, rows]);

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the rows are pressed; the list only hands the focus on
    <div ref={list} onKeyDown={moveByArrow} className="relative -mt-px" style={{ height: rows.getTotalSize() }}>
      {rows.getVirtualItems().map(({ key, index, start }) => (
        <div
          key={key}
          ref={isMeasured ? rows.measureElement : undefined}
          data-index={index}
          onClickCapture={keepsPressed ? () => void pressed.current.add(String(key)) : undefined}
          className={`absolute inset-x-0 ${key === target ? "animate-flash" : ""}`}
          style={{ top: start - above, height: isMeasured ? undefined : rowHeight }}
        >
          <Row index={index} draw={children} />
        </div>
      ))}
    </div>
  );
}

/** Scrolling draws the rows that come into view, and leaves alone those that are there. */
const Row = memo(({ index, draw }: { index: number; draw: LongListProps["children"] }) => draw(index));

/** What scrolls an element: of all around it, the nearest that can. */
export function scrollerOf(element: HTMLElement | null): HTMLElement | null {
  const parent = element?.parentElement ?? null;
  if (!parent || /auto|scroll/.test(getComputedStyle(parent).overflowY)) return parent;
  return scrollerOf(parent);
}

import { useVirtualizer } from "@tanstack/react-virtual";
import { type ReactNode, useLayoutEffect, useRef, useState } from "react";

type LongListProps = {
  count: number;
  /** In pixels, the same for every row. */
  rowHeight: number;
  keyOf: (index: number) => string;
  children: (index: number) => ReactNode;
};

/** Rows of a list that can be long, inside whatever scrolls them: only those near the part in view are drawn. */
export function LongList({ count, rowHeight, keyOf, children }: LongListProps) {
  const list = useRef<HTMLDivElement>(null);
  const [above, setAbove] = useState(0);
  const rows = useVirtualizer({
    count,
    getScrollElement: () => scrollerOf(list.current),
    estimateSize: () => rowHeight,
    getItemKey: keyOf,
    scrollMargin: above,
    overscan: 6,
  });
  // What stands above the list may have changed with any drawing.
  useLayoutEffect(() => {
    const scroller = scrollerOf(list.current);
    if (!list.current || !scroller) return;
    const top = list.current.getBoundingClientRect().top - scroller.getBoundingClientRect().top;
    setAbove(Math.round(top + scroller.scrollTop));
  });
  return (
    <div ref={list} className="relative" style={{ height: rows.getTotalSize() }}>
      {rows.getVirtualItems().map(({ key, index, start }) => (
        <div key={key} className="absolute inset-x-0" style={{ top: start - above, height: rowHeight }}>
          {children(index)}
        </div>
      ))}
    </div>
  );
}

function scrollerOf(element: HTMLElement | null): HTMLElement | null {
  const parent = element?.parentElement ?? null;
  if (!parent || /auto|scroll/.test(getComputedStyle(parent).overflowY)) return parent;
  return scrollerOf(parent);
}

/** The width of a pane beside a page: a share of the window, changed by dragging the pane's left edge. */
import { type PointerEvent, type RefObject, useEffect, useLayoutEffect, useRef, useState } from "react";
import { useLatest } from "../held-values";
import { useTellWidth } from "./document-beside";
import {
  BESIDE_MIN_PX,
  CHAT_MIN_PX,
  clampFrac,
  fitPx,
  HARD_MIN_PX,
  MAX_WIDTH_FRAC,
  MIN_WIDTH_PX,
  readSavedFrac,
  SLIDE_MS,
  WIDTH_STORAGE_KEY,
  widthFromFrac,
} from "./pane-width-limits";

const REFLOW_SETTLE_MS = 150;
const KEY_STEP_PX = 32;

/**
 * `open` turns true a frame after the first drawing, so that there is a closed pane to slide from. `shown`: what the pane
 * shows; opened while it slides away, another document stays.
 */
export function useSlidePane(onClose: () => void, shown?: string): { open: boolean; beginClose: () => void } {
  const [open, setOpen] = useState(false);
  const latest = useLatest(onClose);
  const closing = useRef<ReturnType<typeof setTimeout>>(undefined);
  // biome-ignore lint/correctness/useExhaustiveDependencies: anew for each document
  useEffect(() => {
    const frame = requestAnimationFrame(() => setOpen(true));
    return () => {
      cancelAnimationFrame(frame);
      clearTimeout(closing.current);
      closing.current = undefined;
    };
  }, [shown]);
  const beginClose = () => {
    setOpen(false);
    closing.current ??= setTimeout(() => latest.current(), SLIDE_MS);
  };
  return { open, beginClose };
}

export type PaneWidth = {
  width: number;
  setWidth: (px: number) => void;
  dragRef: RefObject<HTMLDivElement | null>;
  sectionRef: RefObject<HTMLElement | null>;
  paneRef: RefObject<HTMLDivElement | null>;
  isResizing: boolean;
  isReflowing: boolean;
  /** There is no room for both, so the pane stands in the page's place. */
  isAlone: boolean;
  onDragStart: (press: PointerEvent) => void;
  nudge: (steps: number) => void;
};

/** `isOpen` is false while the pane slides away: the page has its room already. */
export function useResizableWidth(isOpen: boolean): PaneWidth {
  const dragRef = useRef<HTMLDivElement>(null);
  const sectionRef = useRef<HTMLElement>(null);
  const paneRef = useRef<HTMLDivElement>(null);
  const { windowWidth, isReflowing } = useWindowWidth();
  const rowWidth = useRowWidth(sectionRef);
  const [fraction, setFraction] = useState(() => readSavedFrac(windowWidth));
  const [isResizing, setIsResizing] = useState(false);
  useEffect(() => {
    try {
      localStorage.setItem(WIDTH_STORAGE_KEY, String(fraction));
    } catch {
      // The pane opens at its usual width next time.
    }
  }, [fraction]);

  const isAlone = rowWidth !== undefined && rowWidth < BESIDE_MIN_PX;
  const rowLimit = rowWidth === undefined ? Number.POSITIVE_INFINITY : Math.max(HARD_MIN_PX, rowWidth - CHAT_MIN_PX);
  const wanted = Math.min(widthFromFrac(fraction, windowWidth), rowLimit);
  useTellWidth(isOpen ? widthFromFrac(fraction, windowWidth) : undefined);
  const overhang = useOverhang(paneRef, `${windowWidth} ${fraction} ${rowWidth}`);
  const width = isAlone ? rowWidth : Math.max(HARD_MIN_PX, wanted - overhang);
  const setWidth = (px: number) => setFraction(clampFrac(px / windowWidth));

  const stopDrag = useRef<() => void>(undefined);
  useEffect(() => () => stopDrag.current?.(), []);
  const onDragStart = (press: PointerEvent) => {
    if (isAlone || press.button !== 0) return;
    press.preventDefault();
    const [startX, start] = [press.clientX, wanted];
    const fit = fitPx(windowWidth);
    const largest = Math.min(MAX_WIDTH_FRAC * windowWidth, fit, rowLimit);
    const smallest = Math.min(MIN_WIDTH_PX, fit, largest);
    let live = start;
    let frame = 0;
    // Painted past React: the documents on both sides are too large to be drawn anew for each pixel.
    const paint = (px: number) => {
      for (const { current } of [sectionRef, paneRef]) if (current) current.style.width = `${px}px`;
    };
    const move = (event: globalThis.PointerEvent) => {
      live = Math.max(smallest, Math.min(largest, start + startX - event.clientX));
      cancelAnimationFrame(frame);
      frame = requestAnimationFrame(() => paint(live));
    };
    const stop = () => {
      window.removeEventListener("pointermove", move);
      window.removeEventListener("pointerup", end);
      window.removeEventListener("pointercancel", end);
      cancelAnimationFrame(frame);
      stopDrag.current = undefined;
    };
    const end = () => {
      stop();
      const kept = clampFrac(live / window.innerWidth);
      paint(Math.min(widthFromFrac(kept, window.innerWidth), rowLimit));
      setFraction(kept);
      setIsResizing(false);
    };
    window.addEventListener("pointermove", move);
    window.addEventListener("pointerup", end);
    window.addEventListener("pointercancel", end);
    stopDrag.current = stop;
    setIsResizing(true);
  };
  const nudge = (steps: number) => setWidth(width + steps * KEY_STEP_PX);
  return { width, setWidth, dragRef, sectionRef, paneRef, isResizing, isReflowing, isAlone, onDragStart, nudge };
}

export function useWindowWidth() {
  const [windowWidth, setWindowWidth] = useState(() => window.innerWidth || 1440);
  const [isReflowing, setIsReflowing] = useState(false);
  useEffect(() => {
    let settle: ReturnType<typeof setTimeout>;
    const onResize = () => {
      setWindowWidth(window.innerWidth || 1440);
      setIsReflowing(true);
      clearTimeout(settle);
      settle = setTimeout(() => setIsReflowing(false), REFLOW_SETTLE_MS);
    };
    window.addEventListener("resize", onResize);
    return () => {
      window.removeEventListener("resize", onResize);
      clearTimeout(settle);
    };
  }, []);
  return { windowWidth, isReflowing };
}

/** The width of the row that holds the page and the pane. */
function useRowWidth(section: RefObject<HTMLElement | null>): number | undefined {
  const [rowWidth, setRowWidth] = useState<number>();
  useLayoutEffect(() => {
    const row = section.current?.parentElement;
    if (!row || typeof ResizeObserver === "undefined") return;
    const measure = () => row.clientWidth > 0 && setRowWidth(row.clientWidth);
    measure();
    const observer = new ResizeObserver(measure);
    observer.observe(row);
    return () => observer.disconnect();
  }, [section]);
  return rowWidth;
}

/** What of the pane lies beyond the window's right edge, where the row is wider than the window. */
function useOverhang(pane: RefObject<HTMLElement | null>, sizes: string): number {
  const [found, setFound] = useState({ sizes, px: 0 });
  const px = found.sizes === sizes ? found.px : 0;
  useEffect(() => {
    const frame = requestAnimationFrame(() => {
      const beyond = (pane.current?.getBoundingClientRect().right ?? 0) - window.innerWidth;
      if (beyond > 1) setFound({ sizes, px: px + Math.ceil(beyond) });
    });
    return () => cancelAnimationFrame(frame);
  });
  return px;
}

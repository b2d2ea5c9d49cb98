/** What hangs on a control and floats over the page: it opens where there is room, and nothing cuts it off. */
import {
  type HTMLAttributes,
  type ReactNode,
  type Ref,
  type RefObject,
  useContext,
  useImperativeHandle,
  useLayoutEffect,
  useRef,
  useState,
} from "react";
import { createPortal } from "react-dom";
import { focusInto } from "../focus";
import { useLatest } from "../held-values";
import { LayerLevel, useEscapeOnTop, useSurface } from "./overlay-stack";

const GAP = 4; // between the control and what hangs on it
const EDGE = 8; // between that and the window's edge

type Size = { width: number; height: number };
type Box = Size & { left: number; top: number };
export type PopoverSide = "below" | "above";
export type PopoverAlign = "left" | "right";

/** On the wished side if it fits there or the other side has no more room; then as high as the room allows. */
export function placePopover(anchor: Box, size: Size, viewport: Size, side: PopoverSide, align: PopoverAlign) {
  const bottom = anchor.top + anchor.height + GAP;
  const room = { above: anchor.top - GAP - EDGE, below: viewport.height - EDGE - bottom };
  const other = side === "below" ? "above" : "below";
  const chosen = size.height <= room[side] || room[side] >= room[other] ? side : other;
  const height = Math.min(size.height, room[chosen]);
  const left = align === "left" ? anchor.left : anchor.left + anchor.width - size.width;
  return {
    left: Math.max(EDGE, Math.min(left, viewport.width - EDGE - size.width)),
    top: chosen === "below" ? bottom : anchor.top - GAP - height,
    room: room[chosen],
  };
}

export type FloatingProps = Omit<HTMLAttributes<HTMLDivElement>, "style" | "onClick"> & {
  panelRef?: Ref<HTMLDivElement>;
  /** What it hangs on; by default the element in which it is written. */
  anchor?: RefObject<HTMLElement | null>;
  side?: PopoverSide;
  align?: PopoverAlign;
  /** As wide as what it hangs on, like the list of a field. */
  isAsWide?: boolean;
  /** What is longer scrolls, also where there is room. */
  maxHeight?: number;
};

/** The panel without keys or focus of its own. */
export function Floating(props: FloatingProps) {
  const {
    panelRef,
    anchor,
    side = "below",
    align = "left",
    isAsWide = false,
    maxHeight,
    className = "",
    ...rest
  } = props;
  const marker = useRef<HTMLSpanElement>(null);
  const panel = useRef<HTMLDivElement>(null);
  const level = useContext(LayerLevel);
  useImperativeHandle(panelRef, () => panel.current as HTMLDivElement);
  useLayoutEffect(() => {
    const element = panel.current;
    const hook = anchor?.current ?? marker.current?.parentElement;
    if (!element || !hook) return;
    const place = () => {
      const box = hook.getBoundingClientRect();
      const { style } = element;
      if (isAsWide) style.width = `${box.width}px`;
      const borders = element.offsetHeight - element.clientHeight;
      const height = Math.min(element.scrollHeight + borders, maxHeight ?? Number.POSITIVE_INFINITY);
      const size = { width: element.offsetWidth, height };
      const viewport = { width: window.innerWidth, height: window.innerHeight };
      const { left, top, room } = placePopover(box, size, viewport, side, align);
      style.left = `${left}px`;
      style.top = `${top}px`;
      style.maxHeight = `${Math.min(room, maxHeight ?? room)}px`;
    };
    place();
    const sizes = typeof ResizeObserver === "undefined" ? undefined : new ResizeObserver(place);
    for (const watched of [element, hook]) sizes?.observe(watched);
    const follow = (event: Event) => event.target !== element && place();
    window.addEventListener("scroll", follow, true);
    window.addEventListener("resize", place);
    // What it hangs on may itself be growing into its place.
    window.addEventListener("animationend", follow, true);
    return () => {
      sizes?.disconnect();
      window.removeEventListener("scroll", follow, true);
      window.removeEventListener("resize", place);
      window.removeEventListener("animationend", follow, true);
    };
  }, [anchor, side, align, isAsWide, maxHeight]);
  return (
    <>
      <span ref={marker} hidden />
      {createPortal(
        // Outside the page's own landmarks it needs one, to be found by those who go from one to the next.
        <section aria-label={props["aria-label"]}>
          {/* biome-ignore lint/a11y/noStaticElementInteractions lint/a11y/useKeyWithClickEvents: it only keeps a press in the panel from opening the row in which it is written */}
          <div
            {...rest}
            onClick={(press) => press.stopPropagation()}
            ref={panel}
            className={`animate-enter overflow-y-auto rounded-card border border-line-strong bg-surface text-ui shadow-menu outline-none ${className}`}
            style={{
              position: "fixed",
              inset: "auto",
              margin: 0,
              zIndex: level,
              maxWidth: `calc(100vw - ${2 * EDGE}px)`,
            }}
          />
        </section>,
        document.body,
      )}
    </>
  );
}

type PopoverProps = Pick<FloatingProps, "anchor" | "side" | "align" | "className"> & {
  label: string;
  onClose: () => void;
  children: ReactNode;
};

/** A few controls that hang on a button. Escape and a press beside it close it; the page stays in use. */
export function Popover({ label, onClose, children, className = "w-80 p-4", ...place }: PopoverProps) {
  const panel = useRef<HTMLDivElement>(null);
  const opener = useFloatingSurface(panel, onClose);
  useLayoutEffect(() => {
    if (panel.current) focusInto(panel.current);
  }, []);
  usePressOutside([panel, opener], onClose);
  return (
    <Floating {...place} panelRef={panel} role="dialog" aria-label={label} tabIndex={-1} className={className}>
      {children}
    </Floating>
  );
}

/** The place of a floating panel among the layers, and its Escape; returns the control that opened it. */
export function useFloatingSurface(panel: RefObject<HTMLElement | null>, onClose: () => void) {
  const { isTopmost, opener } = useSurface(panel, { level: useContext(LayerLevel), covers: false });
  useEscapeOnTop(isTopmost, onClose);
  return useState(() => ({ current: opener ?? null }))[0];
}

/** Calls back when a press lands on none of the parts, nor on what has opened from them. */
export function usePressOutside(parts: RefObject<HTMLElement | null>[], onPress: () => void): void {
  const latest = useLatest({ parts, onPress });
  useLayoutEffect(() => {
    const listen = ({ target }: PointerEvent) => {
      if (!(target instanceof Element)) return;
      const isInside = latest.current.parts.some(({ current }) => current?.contains(target));
      if (!isInside && !isAbove(target, latest.current.parts[0]?.current)) latest.current.onPress();
    };
    document.addEventListener("pointerdown", listen, true);
    return () => document.removeEventListener("pointerdown", listen, true);
  }, [latest]);
}

/** Layers are attached to the body as they open: what floats behind the panel in the document lies over it. */
function isAbove(target: Element, panel: HTMLElement | null | undefined): boolean {
  if (!panel || target.closest("#root")) return false;
  return Boolean(panel.compareDocumentPosition(target) & Node.DOCUMENT_POSITION_FOLLOWING);
}

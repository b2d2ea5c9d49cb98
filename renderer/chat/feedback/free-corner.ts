/** Keeps the button in the window's corner off whatever lies there to be read or pressed. */
import { type RefObject, useEffect, useState } from "react";

/** The whole button; a narrow tab in the page's margin; or nothing, until the corner is free again. */
export type CornerRoom = { size: "whole" | "tab" | "none"; tabRight: number };

type Box = { left: number; top: number; right: number; bottom: number };

const INSET = 16;
const SIZE = 36;
export const TAB_PX = 12;
const SETTLE_MS = 200;
const SCROLL_MS = 2000; // a reply that is being written scrolls for minutes

const CONTENT =
  "button, a, input, select, textarea, summary, img, canvas, video, iframe, svg, [role=button], [role=option], [contenteditable=true]";

export function useFreeCorner(button: RefObject<HTMLElement | null>, isHeld: boolean): CornerRoom {
  const [room, setRoom] = useState<CornerRoom>({ size: "whole", tabRight: 0 });
  useEffect(() => {
    if (isHeld) return;
    let timer: ReturnType<typeof setTimeout> | undefined;
    let waitsSince = 0;
    const look = () => {
      timer = undefined;
      // While one page fades into the next, nothing is found anywhere.
      if (document.elementFromPoint(innerWidth / 2, innerHeight / 2) === document.documentElement) return lookSoon();
      const next = roomInCorner(button.current);
      setRoom((now) => (now.size === next.size && now.tabRight === next.tabRight ? now : next));
    };
    const lookSoon = () => {
      if (!timer) waitsSince = performance.now();
      timer ??= setTimeout(look, SETTLE_MS);
    };
    // Asking what lies there costs a frame, so it waits until the page rests.
    const lookAfterScroll = () => {
      if (timer && performance.now() - waitsSince < SCROLL_MS) {
        clearTimeout(timer);
        timer = setTimeout(look, SETTLE_MS);
      } else lookSoon();
    };
    lookSoon();
    const changes = new MutationObserver(lookSoon);
    const page = document.getElementById("root");
    if (page) changes.observe(page, { childList: true, subtree: true });
    document.addEventListener("scroll", lookAfterScroll, true);
    window.addEventListener("resize", lookSoon);
    return () => {
      clearTimeout(timer);
      changes.disconnect();
      document.removeEventListener("scroll", lookAfterScroll, true);
      window.removeEventListener("resize", lookSoon);
    };
  }, [button, isHeld]);
  return room;
}

function roomInCorner(button: HTMLElement | null): CornerRoom {
  const { innerWidth, innerHeight } = window;
  const bottom = innerHeight - INSET;
  const box = (right: number, width: number): Box => ({
    left: innerWidth - right - width,
    right: innerWidth - right,
    top: bottom - SIZE,
    bottom,
  });
  const tabRight = scrollBarAt(innerWidth - 2, bottom - SIZE / 2);
  if (!hasContent(box(INSET, SIZE), button)) return { size: "whole", tabRight };
  return { size: hasContent(box(tabRight, TAB_PX), button) ? "none" : "tab", tabRight };
}

/** The width of the scroll bar at the window's right edge, which is there to be pressed as well. */
function scrollBarAt(x: number, y: number): number {
  const widths = document.elementsFromPoint(x, y).map((element) => {
    const isAtEdge = element.getBoundingClientRect().right >= x;
    return element instanceof HTMLElement && isAtEdge
      ? element.offsetWidth - element.clientWidth - element.clientLeft
      : 0;
  });
  return Math.max(0, ...widths.filter((width) => width > 4));
}

function hasContent(box: Box, button: Element | null): boolean {
  const seen = new Set<Element>();
  for (const x of [box.left + 1, (box.left + box.right) / 2, box.right - 1]) {
    for (const y of [box.top + 1, (box.top + box.bottom) / 2, box.bottom - 1]) {
      const under = document.elementsFromPoint(x, y).find((element) => !button?.contains(element));
      if (under) seen.add(under);
    }
  }
  return [...seen].some((element) => element.closest(CONTENT) !== null || hasWords(element, box));
}

function hasWords(element: Element, box: Box): boolean {
  const range = document.createRange();
  return [...element.childNodes].some((node) => {
    if (node.nodeType !== Node.TEXT_NODE || !node.textContent?.trim()) return false;
    range.selectNodeContents(node);
    return [...range.getClientRects()].some(
      (line) => line.left < box.right && line.right > box.left && line.top < box.bottom && line.bottom > box.top,
    );
  });
}

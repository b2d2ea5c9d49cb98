/** What was clicked stays under the pointer while a document opens beside its page, and a double click is one. */
import { type RefObject, useEffect, useLayoutEffect, useRef } from "react";
import { SLIDE_MS } from "./pane-width-limits";

/** Longer than that after a press, a document was opened by something else. */
const ANSWER_MS = 1000;
const DOUBLE_CLICK_MS = 600;

type Press = { target: Element; top: number; at: number };

export function useClickedPlace(row: RefObject<HTMLElement | null>, isOpen: boolean): void {
  const press = useRef<Press>(undefined);
  const openedBy = useRef<Press>(undefined);
  useEffect(() => {
    const element = row.current;
    const note = (click: MouseEvent) => {
      const opener = openedBy.current;
      const isSecond = click.detail > 1 && opener && performance.now() - opener.at < DOUBLE_CLICK_MS;
      if (isSecond && !opener.target.contains(click.target as Node)) {
        // The page has moved since, and whatever lies there now was not meant.
        click.preventDefault();
        click.stopPropagation();
      } else if (click.target instanceof Element) {
        const { top } = click.target.getBoundingClientRect();
        press.current = { target: click.target, top, at: performance.now() };
      }
    };
    element?.addEventListener("click", note, true);
    return () => element?.removeEventListener("click", note, true);
  }, [row]);
  useLayoutEffect(() => {
    const opener = press.current;
    if (!isOpen || !opener || performance.now() - opener.at > ANSWER_MS) return;
    openedBy.current = opener;
    const scroller = scrollerOf(opener.target);
    if (!scroller) return;
    const end = performance.now() + SLIDE_MS + 100;
    let frame = 0;
    const hold = () => {
      if (opener.target.isConnected) scroller.scrollTop += opener.target.getBoundingClientRect().top - opener.top;
      if (performance.now() < end) frame = requestAnimationFrame(hold);
    };
    const stop = () => cancelAnimationFrame(frame);
    hold();
    scroller.addEventListener("wheel", stop, { passive: true, once: true });
    return () => {
      stop();
      scroller.removeEventListener("wheel", stop);
    };
  }, [isOpen]);
}

export function scrollerOf(element: Element): Element | undefined {
  for (let parent = element.parentElement; parent; parent = parent.parentElement) {
    if (/auto|scroll/.test(getComputedStyle(parent).overflowY)) return parent;
  }
}

/** What somebody reads or writes in a document stays where it is on the screen when a bar comes or goes above it. */
import { type RefObject, useEffect } from "react";
import { scrollerOf } from "./clicked-place";

export function useSteadyScroll(pane: RefObject<HTMLElement | null>): void {
  useEffect(() => {
    const element = pane.current;
    if (!element || typeof ResizeObserver === "undefined") return;
    const places = new WeakMap<Element, DOMRect>();
    const observer = new ResizeObserver((changes) => {
      for (const { target } of changes) {
        const [before, now] = [places.get(target), target.getBoundingClientRect()];
        places.set(target, now);
        const moved = before && Math.abs(now.bottom - before.bottom) < 1 ? now.top - before.top : 0;
        // To set the place ends whatever scrolls there.
        if (moved !== 0) target.scrollTop += moved;
      }
    });
    const listeners = new AbortController();
    const note = ({ type, target }: Event) => {
      const scroller = target instanceof Element && (type === "scroll" ? target : scrollerOf(target));
      if (!scroller || places.has(scroller) || !element.contains(scroller)) return;
      places.set(scroller, scroller.getBoundingClientRect());
      observer.observe(scroller);
    };
    // One that nobody has touched yet shows the beginning of the document.
    for (const name of ["scroll", "pointerdown", "focusin"])
      element.addEventListener(name, note, { capture: true, passive: true, signal: listeners.signal });
    return () => {
      observer.disconnect();
      listeners.abort();
    };
  }, [pane]);
}

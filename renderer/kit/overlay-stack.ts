import { useEffect, useState } from "react";
import { useLatest } from "./held-values";

/** Who is open, oldest first. Only the last one answers Escape and the arrow keys. */
export function createOverlayStack() {
  const entries: symbol[] = [];
  return {
    push(entry: symbol) {
      if (!entries.includes(entry)) entries.push(entry);
    },
    remove(entry: symbol) {
      const place = entries.indexOf(entry);
      if (place >= 0) entries.splice(place, 1);
    },
    isTopmost: (entry: symbol) => entries.length > 0 && entries.at(-1) === entry,
    size: () => entries.length,
  };
}

export const overlayStack = createOverlayStack();

/** Puts the component on the stack while `active`; the returned function tells whether it is on top. */
export function useOverlayStackEntry(active: boolean): (press?: Event) => boolean {
  const [entry] = useState(() => Symbol("overlay"));
  useEffect(() => {
    if (!active) return;
    overlayStack.push(entry);
    return () => overlayStack.remove(entry);
  }, [active, entry]);
  const [isTopmost] = useState(
    () => (press?: Event) => (press ? isTopmostAt(press, entry) : overlayStack.isTopmost(entry)),
  );
  return isTopmost;
}

/** Calls back on Escape, but only while this component is the topmost overlay. */
export function useEscapeKey(onEscape: () => void, enabled = true): void {
  const isTopmost = useOverlayStackEntry(enabled);
  const latest = useLatest(onEscape);
  useEffect(() => {
    if (!enabled) return;
    const listen = (press: KeyboardEvent) => {
      if (press.key === "Escape" && isTopmost(press)) latest.current();
    };
    window.addEventListener("keydown", listen, true);
    return () => window.removeEventListener("keydown", listen, true);
  }, [enabled, isTopmost, latest]);
}

// A menu that closes at once leaves the stack before the overlay below it hears of the same press.
// Whoever was on top when the key went down is remembered, so that one press closes one layer.
const onTopAtPress = new WeakMap<Event, symbol>();

function isTopmostAt(press: Event, entry: symbol): boolean {
  const answered = onTopAtPress.get(press);
  if (answered) return answered === entry;
  if (!overlayStack.isTopmost(entry)) return false;
  onTopAtPress.set(press, entry);
  return true;
}

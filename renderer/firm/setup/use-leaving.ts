/** How the card of first steps goes from the page once it is done or put off. */
import { useEffect, useRef, useState } from "react";

const ACK_MS = 520;
const FOLD_MS = 450;

export type Leaving = { target: "card" | "personal"; phase: "ack" | "fold" };

/** Takes the card or a part of it away: first the answer to the click when there is one, then the fold, then `done`. */
export function useLeaving() {
  const [leaving, setLeaving] = useState<Leaving>();
  const isLeaving = useRef(false);
  const timers = useRef<ReturnType<typeof setTimeout>[]>([]);
  useEffect(() => () => timers.current.forEach(clearTimeout), []);

  const leave = (target: Leaving["target"], isAcknowledged: boolean, done: () => void) => {
    if (isLeaving.current) return;
    if (window.matchMedia("(prefers-reduced-motion: reduce)").matches) return done();
    isLeaving.current = true;
    const foldAt = isAcknowledged ? ACK_MS : 0;
    setLeaving({ target, phase: isAcknowledged ? "ack" : "fold" });
    timers.current = [
      setTimeout(() => setLeaving({ target, phase: "fold" }), foldAt),
      setTimeout(() => {
        isLeaving.current = false;
        setLeaving(undefined);
        done();
      }, foldAt + FOLD_MS),
    ];
  };
  return { leaving, leave };
}

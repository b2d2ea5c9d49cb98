/** Dialogs that open by themselves wait until nobody types: a half-written sentence must not land in their fields. */
import { useEffect } from "react";
import { useLatest } from "../kit/held-values";

const QUIET_MS = 3000;
const LOOK_AGAIN_MS = 1500;

let lastKeyAt = Number.NEGATIVE_INFINITY;
// Before any screen's own listener, which may stop the event.
globalThis.window?.addEventListener("keydown", () => (lastKeyAt = performance.now()), { capture: true, passive: true });

const isTyping = () => performance.now() - lastKeyAt < QUIET_MS;

/** Acts once nobody types, `settleMs` after `reason` came up; another reason waits anew, and without one nothing happens. */
export function useTypingPause(reason: string | undefined, settleMs: number, act: () => void): void {
  const latest = useLatest(act);
  useEffect(() => {
    if (!reason) return;
    const look = () => {
      if (isTyping()) timer = setTimeout(look, LOOK_AGAIN_MS);
      else latest.current();
    };
    let timer = setTimeout(look, settleMs);
    return () => clearTimeout(timer);
  }, [reason, settleMs, latest]);
}

/**
 * Dialogs that open by themselves wait until nobody types: whoever writes on must not find their words, or their
 * Return, in one that nobody asked for.
 */
import { useEffect, useState } from "react";
import { useLatest } from "../kit/held-values";

const QUIET_MS = 3000;
const LOOK_AGAIN_MS = 1500;

let lastKeyAt = 0;
const noteWriting = ({ key, ctrlKey, altKey, metaKey }: KeyboardEvent) => {
  // Commands and the key that is held to talk put nothing into a text. Whoever goes about by key has not come to rest.
  if (!ctrlKey && !altKey && !metaKey && !/^F\d+$/.test(key)) lastKeyAt = Date.now();
};
// Before any screen's own listener, which may stop the event.
globalThis.window?.addEventListener("keydown", noteWriting, { capture: true, passive: true });

const isTyping = (): boolean => Date.now() - lastKeyAt < QUIET_MS;

/** True from the first moment in which nobody types, or `isExpected`, for as long as something waits to be shown. */
export function useQuietMoment(isWaiting: boolean, isExpected = false): boolean {
  const [hasCome, setHasCome] = useState(false);
  if (!isWaiting && hasCome) setHasCome(false);
  useEffect(() => {
    if (!isWaiting || hasCome) return;
    const look = () => (isExpected || !isTyping()) && setHasCome(true);
    look();
    const timer = setInterval(look, LOOK_AGAIN_MS);
    return () => clearInterval(timer);
  }, [isWaiting, hasCome, isExpected]);
  return isWaiting && hasCome;
}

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

import { useEffect, useState } from "react";

/** Whoever writes on must not find their words, or their Return, in a dialog that nobody asked for. */
export const TYPING_QUIET_MS = 3000;
const LOOK_AGAIN_MS = 1500;

let lastKeyAt = 0;
const noteWriting = ({ key, ctrlKey, altKey, metaKey }: KeyboardEvent) => {
  // Commands and the key that is held to talk put nothing into a text.
  if (key.length > 1 && key !== "Enter" && key !== "Backspace") return;
  if (!ctrlKey && !altKey && !metaKey) lastKeyAt = Date.now();
};
window.addEventListener("keydown", noteWriting, { capture: true, passive: true });

const isTyping = (): boolean => Date.now() - lastKeyAt < TYPING_QUIET_MS;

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

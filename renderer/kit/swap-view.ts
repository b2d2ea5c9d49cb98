import { flushSync } from "react-dom";

/** Changes the screen so that its old look fades into the new one, where the page can and the user wants it. */
export function swapView(update: () => void): void {
  const isStill = window.matchMedia("(prefers-reduced-motion: reduce)").matches;
  if (isStill || !document.startViewTransition) {
    update();
    return;
  }
  const transition = document.startViewTransition(() => flushSync(update));
  // A transition that a newer one overtakes rejects; its update has run all the same.
  transition.ready.catch(() => {});
}

import { flushSync } from "react-dom";

/**
 * Changes the screen so that its old look turns into the new one, where the page can and the user wants it: the rows of
 * a list travel, a page fades. `theme.css` says what is pictured for either.
 */
export function swapView(update: () => void, changes: "rows" | "page" = "rows"): void {
  const isStill = window.matchMedia("(prefers-reduced-motion: reduce)").matches;
  if (isStill || !document.startViewTransition) {
    update();
    return;
  }
  const transition = document.startViewTransition({ update: () => flushSync(update), types: [changes] });
  // A transition that a newer one overtakes rejects; its update has run all the same.
  transition.ready.catch(() => {});
}

/** Lets the desktop process decide where the page may go, as the shell's own navigation events do. */
import type { FromPage } from "../wire";

type NavigateEvent = Event & {
  destination: { url: string; sameDocument: boolean };
  navigationType: string;
  downloadRequest: string | null;
};

export function holdNavigation(tell: (message: FromPage) => void): void {
  const { navigation } = globalThis as unknown as { navigation: EventTarget };
  navigation.addEventListener("navigate", (event) => {
    const { destination, navigationType, downloadRequest } = event as NavigateEvent;
    if (destination.sameDocument || navigationType === "reload" || downloadRequest !== null || !event.cancelable)
      return;
    event.preventDefault();
    tell({ kind: "navigate", url: destination.url });
  });

  window.open = (url) => {
    tell({ kind: "open", url: new URL(url ?? "about:blank", location.href).href });
    return null;
  };
  // On the window and not in the capture phase: the page's own click handlers speak first.
  addEventListener("click", (event) => {
    const link = event.composedPath().find((node) => node instanceof HTMLAnchorElement && node.href !== "");
    if (!(link instanceof HTMLAnchorElement) || event.defaultPrevented || link.hasAttribute("download")) return;
    const opensWindow = (link.target && link.target !== "_self") || event.ctrlKey || event.metaKey || event.shiftKey;
    if (!opensWindow) return;
    event.preventDefault();
    tell({ kind: "open", url: link.href });
  });
}

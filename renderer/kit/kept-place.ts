/** Where the keyboard's focus goes when the control that was pressed disappears with its row or view. */
import { useEffect } from "react";
import { restoreFocus } from "./focus";

const ROW = "li, tr, [role=row]";
const SETTLE_MS = 50; // whoever takes a control away may give the focus to another one by then

/** Where the focused control stands: what lies around it, from the inside out, up to its page or dialog. */
type Place = {
  control: HTMLElement;
  address: string;
  around: { parent: Element; before: Element | null }[];
  /** The page, or the dialog over it, and where one was under that. */
  layer: Element;
  below: Place | undefined;
  isResting: boolean;
};

/**
 * Whoever works by keyboard stays where they are when the control they pressed goes away, with its row or because
 * another view takes its place, and when it is switched off while it works.
 */
export function useKeptPlace(): void {
  useEffect(() => {
    let place: Place | undefined;
    let isByKeys = false;
    let timer: ReturnType<typeof setTimeout> | undefined;
    const listeners = new AbortController();
    const listen = (name: string, act: (event: Event) => void) =>
      document.addEventListener(name, act, { capture: true, signal: listeners.signal });
    listen("keydown", () => {
      isByKeys = true;
    });
    for (const name of ["pointerdown", "wheel"])
      listen(name, () => {
        isByKeys = false;
      });
    listen("focusin", ({ target }) => {
      place = target instanceof HTMLElement ? placeOf(target, place) : undefined;
    });
    const settle = () => {
      timer = undefined;
      if (!isByKeys || document.activeElement !== document.body) {
        if (place) place.isResting = false;
        return;
      }
      while (place && !place.layer.isConnected) {
        place = place.below;
        if (place) place.isResting = true;
      }
      if (!place || place.address !== location.hash || isAtRest(place.control)) return;
      const { isResting } = place;
      place.isResting = false;
      if (!place.control.isConnected) takePlace(place);
      else if (isResting) place.control.focus({ preventScroll: true });
    };
    const observer = new MutationObserver(() => {
      if (!place || !isByKeys) return;
      if (isAtRest(place.control)) place.isResting = true;
      else if (place.isResting || !place.control.isConnected) timer ??= setTimeout(settle, SETTLE_MS);
    });
    observer.observe(document.body, { childList: true, subtree: true, attributeFilter: ["disabled"] });
    return () => {
      observer.disconnect();
      listeners.abort();
      clearTimeout(timer);
    };
  }, []);
}

/** Switched off where it stands; what has gone for good may have been switched off before. */
const isAtRest = (control: HTMLElement) => control.isConnected && control.matches(":disabled");

function placeOf(control: HTMLElement, last: Place | undefined): Place {
  const around: Place["around"] = [];
  let layer: Element = control;
  while (layer.parentElement && layer.parentElement !== document.body) {
    around.push({ parent: layer.parentElement, before: layer.previousElementSibling });
    layer = layer.parentElement;
  }
  const page = around.findIndex(({ parent }) => parent.matches("main, #root"));
  if (page >= 0) around.length = page + 1;
  let below = last;
  while (below && (below.layer === layer || !below.layer.isConnected)) below = below.below;
  return { control, address: location.hash, around, layer, below, isResting: false };
}

/**
 * Goes to what stands there now: the next row, or the view that came instead. Not to a button of it, which a held key
 * would press.
 */
function takePlace({ around }: Place): void {
  const left = around.find(({ parent }) => parent.isConnected);
  if (!left || left.parent.id === "root") return;
  const { parent, before } = left;
  const next = before?.isConnected ? before.nextElementSibling : parent.firstElementChild;
  // A whole page that has changed is begun at its top, and an empty mark says nothing about where one is.
  const inside = parent.matches("main") ? [] : [parent.closest(ROW), next, parent.lastElementChild];
  const now = inside.find((one) => one?.textContent) ?? parent;
  if (!(now instanceof HTMLElement) || now.closest("[inert]")) return;
  const first = now.querySelector<HTMLElement>("[data-first-focus]");
  if (first) {
    first.focus();
    return;
  }
  if (!now.hasAttribute("tabindex")) {
    now.tabIndex = -1;
    now.addEventListener("blur", () => now.removeAttribute("tabindex"), { once: true });
  }
  // A ring shows which row it is; around half a page it would only be in the way.
  if (now.matches(ROW)) now.focus({ preventScroll: true });
  else restoreFocus(now);
}

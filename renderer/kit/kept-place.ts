/** Where the keyboard's focus goes when the control that was pressed disappears with its row or view. */
import { useEffect } from "react";
import { isWritingField, restoreFocus } from "./focus";

const ROW = "li, tr, [role=row]";
const BUTTON = "a, button, summary, [role=button]";
const SETTLE_MS = 50; // whoever takes a control away may give the focus to another one by then

/** Where the focused control stands: what lies around it, from the inside out, up to its page or dialog. */
type Place = {
  control: HTMLElement;
  address: string;
  around: { parent: Element; before: Element | null }[];
  /** The page, or the dialog over it, and where one was under that. */
  layer: Element;
  below: Place | undefined;
  /** The paper beside the control that was being written in: whoever presses a button of it goes on writing. */
  paper: HTMLElement | undefined;
  /** Where the caret was in a text that is drawn anew when it is left. */
  caret: number | undefined;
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
    listen("focusout", ({ target }) => {
      const { anchorNode, anchorOffset } = document.getSelection() ?? {};
      const isOnlyText = anchorNode?.nodeType === Node.TEXT_NODE && anchorNode.parentNode === target;
      if (place && place.control === target && isOnlyText) place.caret = anchorOffset;
    });
    const settle = () => {
      timer = undefined;
      if (place && !isByKeys && isLost(place.control) && writeOn(place)) return;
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
      if (!place) return;
      if (!isByKeys) {
        if (place.paper && isLost(place.control)) timer ??= setTimeout(settle, SETTLE_MS);
      } else if (isAtRest(place.control)) place.isResting = true;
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

/** Letters typed now would reach nothing. A control that is switched off keeps the focus until the next drawing. */
const isLost = (control: HTMLElement) =>
  (isAtRest(control) || !control.isConnected) &&
  [control, document.body].includes(document.activeElement as HTMLElement);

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
  const paper = last && (isWritingField(last.control) ? last.control : last.paper);
  const isBeside = paper?.isContentEditable && paper.closest("section")?.contains(control);
  return {
    control,
    address: location.hash,
    around,
    layer,
    below,
    paper: isBeside ? paper : undefined,
    caret: isBeside ? last?.caret : undefined,
    isResting: false,
  };
}

/** Gives the paper its caret back, where it still stands. */
function writeOn({ paper, caret, address }: Place): boolean {
  if (!paper?.isConnected || !paper.isContentEditable || address !== location.hash || paper.closest("[inert]"))
    return false;
  paper.focus({ preventScroll: true });
  const text = paper.firstChild;
  if (caret !== undefined && text instanceof Text)
    document.getSelection()?.collapse(text, Math.min(caret, text.length));
  return true;
}

/**
 * Goes to what stands there now: the next row, or the view that came instead. Not to a button, which the next key would
 * press: it may close, delete or send something.
 */
function takePlace(place: Place): void {
  const left = place.around.find(({ parent }) => parent.isConnected);
  if (!left || left.parent.id === "root") return;
  const { parent, before } = left;
  const next = before?.isConnected ? before.nextElementSibling : parent.firstElementChild;
  // A whole page that has changed is begun at its top, and an empty mark says nothing about where one is.
  const inside = parent.matches("main") ? [] : [parent.closest(ROW), next, parent.lastElementChild];
  const found = inside.find((one) => one?.textContent);
  const isButton = found?.matches(BUTTON);
  if (isButton && writeOn(place)) return;
  const now = (!isButton && found) || parent;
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

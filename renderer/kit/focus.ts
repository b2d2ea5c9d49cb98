/** Where the keyboard's focus goes: it stays inside an open dialog, and returns to the control that opened it. */
import { type RefObject, useEffect, useLayoutEffect, useState } from "react";

export const FOCUSABLE =
  'a[href], button:not([disabled]), input:not([disabled]), select:not([disabled]), textarea:not([disabled]), [tabindex]:not([tabindex="-1"])';

/** What Tab can reach inside the container, in document order, and what has focus now. */
export function visibleFocusables(container: HTMLElement): HTMLElement[] {
  return [...container.querySelectorAll<HTMLElement>(FOCUSABLE)].filter(
    (element) => (element.offsetParent !== null && element.tabIndex >= 0) || element === document.activeElement,
  );
}

/** Lets the arrow keys reach a scrolling part that has nothing else to focus. */
export function useScrollStop(scroller: RefObject<HTMLElement | null>): void {
  useLayoutEffect(() => {
    const element = scroller.current;
    if (!element) return;
    const needsStop = element.scrollHeight > element.clientHeight && !element.querySelector(FOCUSABLE);
    if (needsStop) element.tabIndex = 0;
    else element.removeAttribute("tabindex");
  });
}

/** Gives focus back without a ring: the user did not move there. */
export function restoreFocus(element: HTMLElement): void {
  element.focus({ preventScroll: true, focusVisible: false } as FocusOptions);
}

/** Puts the cursor behind what is written, ready to write on. */
export function focusAtEnd(field: HTMLTextAreaElement | null | undefined): void {
  field?.focus({ preventScroll: true });
  field?.setSelectionRange(field.value.length, field.value.length);
}

const openers = new WeakMap<Element, HTMLElement>();

/** Names the control that a menu or dialog was opened from: whatever opens from it in turn may outlive it. */
export function setOpener(layer: Element, opener: HTMLElement): void {
  // A drawer that is opened again while it slides out has the focus itself.
  if (!layer.contains(opener)) openers.set(layer, opener);
}

/** The element that should have focus again once the overlay now opening is gone. */
export function focusToReturnTo(): HTMLElement | undefined {
  const active = document.activeElement;
  if (!(active instanceof HTMLElement) || active === document.body) return undefined;
  const menu = active.closest('[role="menu"]');
  return (menu && openers.get(menu)) || active;
}

/** Focuses what had it before; if that is gone together with its dialog, what had it before the dialog. */
export function returnFocus(element: HTMLElement | undefined): void {
  const target = stillThere(element);
  if (target && !target.closest("[inert]")) restoreFocus(target);
}

function stillThere(element: HTMLElement | undefined): HTMLElement | undefined {
  let target = element;
  while (target && !target.isConnected) target = openerOfLayer(target);
  return target;
}

/** True when the focus went with the panel, and not somewhere else on purpose. */
export function isFocusLost(panel: HTMLElement | null): boolean {
  const focused = document.activeElement;
  return !focused || focused === document.body || Boolean(panel?.contains(focused));
}

const WITHOUT_LETTERS = ["checkbox", "radio", "button", "submit", "reset", "file", "range", "color", "image"];

/** True of what takes letters: a press of Return or the space bar there is meant as text. */
export function isWritingField(element: Element | null | undefined): boolean {
  if (element instanceof HTMLInputElement) return !WITHOUT_LETTERS.includes(element.type);
  return element instanceof HTMLTextAreaElement || (element instanceof HTMLElement && element.isContentEditable);
}

/**
 * Gives a panel the focus. What opens while somebody writes was not asked for: the next space or Return must not press
 * a button of it, so the panel itself has the focus then, and otherwise what is marked or comes first.
 */
export function focusInto(panel: HTMLElement, isUncovered = false): void {
  const isWriting = isWritingField(stillThere(openers.get(panel)));
  const focused = document.activeElement;
  if (focused && panel.contains(focused) && (!isWriting || isWritingField(focused))) return;
  const first = panel.querySelector<HTMLElement>("[data-first-focus]") ?? visibleFocusables(panel)[0];
  restoreFocus((!isWriting && !isUncovered && first) || panel);
}

const WRITING_PAUSE_MS = 700;
const lastWriting: { field: Element | undefined; at: number } = { field: undefined, at: 0 };

if (typeof document !== "undefined") {
  const listen = (event: KeyboardEvent | PointerEvent) => {
    const isLetter =
      "key" in event &&
      !event.ctrlKey &&
      !event.metaKey &&
      (event.key.length === 1 || /^(Backspace|Process)$/.test(event.key));
    if ("key" in event && /^(Shift|Control|Alt|Meta|AltGraph|CapsLock)$/.test(event.key)) return;
    const field = event.target instanceof Element ? event.target : undefined;
    lastWriting.field = isLetter && isWritingField(field) ? field : undefined;
    lastWriting.at = Date.now();
  };
  document.addEventListener("keydown", listen, true);
  // Held a moment too long, Return would also press what has the focus next: the answer of another dialog.
  document.addEventListener("keydown", (press) => {
    if (press.repeat && press.key === "Enter" && document.activeElement?.matches("button")) press.preventDefault();
  });
  document.addEventListener("pointerdown", listen, true);
}

/** How long a panel that opens now should leave the focus where somebody is typing; 0 when nobody is. */
export function msUntilWritingPauses(panel: HTMLElement): number {
  const { field, at } = lastWriting;
  if (!field || field !== document.activeElement || panel.contains(field)) return 0;
  return Math.max(0, at + WRITING_PAUSE_MS - Date.now());
}

function openerOfLayer(element: HTMLElement): HTMLElement | undefined {
  for (let layer: HTMLElement | null = element; layer; layer = layer.parentElement) {
    const opener = openers.get(layer);
    if (opener) return opener;
  }
}

/** For what opens beside the page: focus that would be lost with it goes back to where it came from. */
export function useFocusBack(): void {
  const [opener] = useState(focusToReturnTo);
  useEffect(
    () => () => {
      if (document.activeElement === document.body) returnFocus(opener);
    },
    [opener],
  );
}

/** Keeps Tab inside the container; focus stays where it is when the trap ends. */
export function useFocusTrap(container: RefObject<HTMLElement | null>, active = true): void {
  useEffect(() => {
    const element = container.current;
    if (!active || !element) return;
    if (!element.contains(document.activeElement) && !element.closest("[inert]") && !msUntilWritingPauses(element))
      focusInto(element);
    const keepInside = (press: KeyboardEvent) => {
      if (press.key !== "Tab" || press.defaultPrevented) return;
      const stops = visibleFocusables(element);
      const next = nextStop(element, stops, press.shiftKey);
      if (!next) return;
      press.preventDefault();
      next.focus();
    };
    element.addEventListener("keydown", keepInside);
    const stopHolding = holdFocusAtWork(element);
    return () => {
      element.removeEventListener("keydown", keepInside);
      stopHolding();
    };
  }, [container, active]);
}

/** A button that is disabled while it works drops the focus, and Tab would go on behind the dialog. */
function holdFocusAtWork(container: HTMLElement): () => void {
  let atWork: HTMLElement | undefined;
  const observer = new MutationObserver(() => {
    const focused = document.activeElement;
    if (focused instanceof HTMLElement && focused.matches(":disabled") && container.contains(focused)) {
      atWork = focused;
      restoreFocus(container);
    } else if (atWork && !atWork.matches(":disabled")) {
      if (focused === container) restoreFocus(atWork);
      atWork = undefined;
    }
  });
  observer.observe(container, { attributeFilter: ["disabled"], subtree: true });
  return () => observer.disconnect();
}

/** Where Tab has to be sent; undefined where the page's own order is right. */
function nextStop(container: HTMLElement, stops: HTMLElement[], back: boolean): HTMLElement | undefined {
  const focused = document.activeElement;
  const first = stops[0];
  if (!first) return container;
  if (back) return focused === first || focused === container ? stops.at(-1) : undefined;
  return focused === stops.at(-1) ? first : undefined;
}

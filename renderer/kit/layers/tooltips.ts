/*
 * Shows one shared tooltip for elements that carry `data-tip`. Listeners on the document find the
 * element that owns the tip, a timer waits, and then the tip is filled, measured and placed. The
 * tip, its anchor, the timer and the last pointer position live in the closure of the running
 * service. A slot on the window holds the function that stops it, so that a later copy of the
 * module can take over from an earlier one. The placing functions touch no page and work on plain
 * numbers.
 */
import { useEffect } from "react";

const TIP_DELAY_MS = 400;
const GAP = 6; // between the element and its tip
const EDGE = 8; // between the tip and the window's edge
const TIP_BLANK_SKIP = "button, a, input, select, textarea, form, [role='menu'], [role='dialog']";
const SERVICE_KEY = "__tolvoTooltipService";

type Size = { width: number; height: number };
type Box = Size & { left: number; top: number };
type Point = { x: number; y: number };
type ServiceSlot = { [SERVICE_KEY]?: () => void };

/**
 * The stop function of the service this copy of the module started. Comparing it with the window's
 * slot tells an own service from another copy's.
 */
let running: (() => void) | undefined;

/** Shows the text of `data-tip` for whatever the pointer or the keyboard rests on. Safe to call again. */
export function installTooltips(): void {
  if (typeof document === "undefined") return;
  const slot = window as ServiceSlot;
  if (slot[SERVICE_KEY] && slot[SERVICE_KEY] === running) return;
  slot[SERVICE_KEY]?.(); // another copy of this code would show every tip twice
  running = startService();
  slot[SERVICE_KEY] = running;
}

export function TooltipHost(): null {
  useEffect(installTooltips, []);
  return null;
}

function startService(): () => void {
  let tip: HTMLElement | undefined;
  let anchor: Element | undefined;
  let timer: ReturnType<typeof setTimeout> | undefined;
  let pointer: Point = { x: 0, y: 0 };

  // Also disarms: a tip still waiting is dropped along with one already showing.
  const hide = () => {
    clearTimeout(timer);
    timer = undefined;
    anchor = undefined;
    if (tip) tip.style.opacity = "0";
  };
  const show = (element: Element) => {
    const text = element.getAttribute("data-tip");
    if (!text || !element.isConnected) return hide();
    tip ??= createTip();
    tip.textContent = text;
    // Measured after the text is set, since the size depends on it. At opacity 0 the tip still has
    // its layout, so it can be measured unseen.
    const size = { width: tip.offsetWidth, height: tip.offsetHeight };
    const viewport = { width: window.innerWidth, height: window.innerHeight };
    const place = element.hasAttribute("data-tip-blank")
      ? placePointerTip(pointer, size, viewport)
      : placeTip(element.getBoundingClientRect(), size, viewport);
    tip.style.left = `${place.left}px`;
    tip.style.top = `${place.top}px`;
    tip.style.opacity = "1";
  };
  const arm = (element: Element | undefined) => {
    // Moving about inside the same element neither restarts the wait nor hides a tip that already
    // shows.
    if (element && element === anchor) return;
    hide();
    if (!element) return;
    anchor = element;
    timer = setTimeout(() => {
      timer = undefined;
      if (anchor === element) show(element);
    }, TIP_DELAY_MS);
  };

  const listeners = new AbortController();
  // Scroll events of inner elements don't bubble, but capturing at the document sees them. The one
  // signal takes every listener off again.
  const on = <K extends keyof DocumentEventMap>(name: K, listener: (event: DocumentEventMap[K]) => void) =>
    document.addEventListener(name, listener, { capture: true, signal: listeners.signal });
  on("pointerover", (event) => {
    if (event.pointerType === "touch") return;
    pointer = { x: event.clientX, y: event.clientY };
    arm(tipTarget(event.target));
  });
  on("pointermove", (event) => {
    // Followed only while the timer runs, so the tip comes up where the pointer rested and then
    // stays put.
    if (timer !== undefined) pointer = { x: event.clientX, y: event.clientY };
  });
  on("pointerout", (event) => {
    // When the pointer leaves the window there is no related target. That gives undefined, which
    // is not the anchor, so the tip hides.
    if (anchor && tipTarget(event.relatedTarget) !== anchor) hide();
  });
  on("focusin", ({ target }) => {
    const element = tipTarget(target);
    // Focus that came from a mouse press on a button usually isn't `:focus-visible` and so arms
    // nothing.
    if (element && target instanceof Element && target.matches(":focus-visible")) arm(element);
  });
  for (const name of ["focusout", "pointerdown", "keydown", "scroll"] as const) on(name, hide);
  window.addEventListener("blur", hide, { signal: listeners.signal });

  return () => {
    listeners.abort();
    hide();
    tip?.remove();
  };
}

function createTip(): HTMLElement {
  const tip = document.createElement("div");
  tip.setAttribute("role", "tooltip");
  // Whoever hears the page knows the element by its own name.
  tip.setAttribute("aria-hidden", "true");
  tip.className = "tooltip";
  document.body.append(tip);
  return tip;
}

function tipTarget(node: EventTarget | null): Element | undefined {
  if (!(node instanceof Element)) return undefined;
  const element = node.closest("[data-tip]");
  if (!element) return undefined;
  if (!element.hasAttribute("data-tip-blank")) return element;
  // With `data-tip-blank` the tip belongs to the empty parts. A button inside a rail gives no tip,
  // while the rail itself does, even if it matches the selector too, as does a control that lies
  // around it.
  const control = node.closest(TIP_BLANK_SKIP);
  return control && control !== element && element.contains(control) ? undefined : element;
}

export function placeTip(
  anchor: Box,
  tip: Size,
  viewport: Size,
): { left: number; top: number; side: "above" | "below" } {
  const above = anchor.top - GAP - tip.height;
  const below = anchor.top + anchor.height + GAP;
  // Above is preferred, and is also taken when neither side has room, then held at the edge. With
  // the anchor at top 20 and 30 high, a tip 24 high would start at 20 - 6 - 24 = -10 above. Below
  // it starts at 56 and ends at 80, which fits a window 600 high.
  const side = above >= EDGE || below + tip.height > viewport.height - EDGE ? "above" : "below";
  return {
    left: Math.round(clampLeft(anchor.left + anchor.width / 2 - tip.width / 2, tip, viewport)),
    top: Math.round(side === "above" ? Math.max(above, EDGE) : below),
    side,
  };
}

export function placePointerTip(pointer: Point, tip: Size, viewport: Size): { left: number; top: number } {
  const above = pointer.y - 10 - tip.height;
  // With the pointer at 30 and a tip 24 high, above would be -4, so it goes to 52. The limit below
  // pulls it back up if it would pass the lower edge.
  const top = above >= EDGE ? above : pointer.y + 22;
  return {
    left: Math.round(clampLeft(pointer.x + 10, tip, viewport)),
    top: Math.round(Math.min(top, Math.max(EDGE, viewport.height - EDGE - tip.height))),
  };
}

function clampLeft(left: number, tip: Size, viewport: Size): number {
  // The left edge wins if the tip is wider than the window. In a window 800 wide, a tip of 100
  // starts between 8 and 692.
  return Math.min(Math.max(left, EDGE), Math.max(EDGE, viewport.width - EDGE - tip.width));
}

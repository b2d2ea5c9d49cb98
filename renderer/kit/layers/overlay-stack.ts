/** The one owner of layers: it says which dialog, drawer or menu is on top, has the focus and gets the keys. */
import { createContext, type RefObject, useContext, useEffect, useLayoutEffect, useState } from "react";
import { focusInto, focusToReturnTo, isFocusLost, msUntilWritingPauses, returnFocus, setOpener } from "../focus";
import { useLatest } from "../held-values";

/** What a layer shows. Whatever lies under one that covers the window can't be pressed or focused. */
type Surface = { panel: HTMLElement; covers: boolean };
type Layer = { entry: symbol; level: number; born: number; surface: Surface | undefined };

let births = 0;

/** Who is open, lowest first: the highest level is on top, of equals the youngest. */
export function createOverlayStack() {
  const layers: Layer[] = [];
  return {
    push(entry: symbol, level = PAGE_LEVEL, surface?: Surface, born = ++births) {
      if (layers.some((layer) => layer.entry === entry)) return;
      layers.push({ entry, level, born, surface });
      layers.sort((one, other) => one.level - other.level || one.born - other.born);
    },
    remove(entry: symbol) {
      const place = layers.findIndex((layer) => layer.entry === entry);
      if (place >= 0) layers.splice(place, 1);
    },
    isTopmost: (entry: symbol) => layers.at(-1)?.entry === entry,
    size: () => layers.length,
    surfaces: () => layers.flatMap(({ surface }) => surface ?? []),
  };
}

/** Of menus in the page itself: over everything there, under a drawer. */
const PAGE_LEVEL = 40;

export const overlayStack = createOverlayStack();

/** The level of the dialog or drawer that a component stands in; what opens from it is never lower. */
export const LayerLevel = createContext(PAGE_LEVEL);

/** Puts the component on the stack while `active`; the returned function tells whether it is on top. */
export function useOverlayStackEntry(active: boolean): (press?: Event) => boolean {
  const { entry, isTopmost } = useEntry();
  const level = useContext(LayerLevel);
  useEffect(() => {
    if (!active) return;
    overlayStack.push(entry, level);
    return () => overlayStack.remove(entry);
  }, [active, entry, level]);
  return isTopmost;
}

type SurfaceOptions = {
  level: number;
  /** False for what leaves the rest of the window in use, such as a menu, and for what is on its way out. */
  covers?: boolean;
  returnTo?: HTMLElement | undefined;
};

/**
 * Puts a panel that floats over the page on the stack for its whole life. The one on top has the focus; when it
 * goes, what had the focus before has it again.
 */
export function useSurface(panel: RefObject<HTMLElement | null>, options: SurfaceOptions) {
  const { level, covers = true } = options;
  const { entry, isTopmost } = useEntry();
  // Of two that appear in one drawing the inner is the younger, although its effects run first.
  const [born] = useState(() => ++births);
  // Taken while rendering: a field of the panel that focuses itself does so before any effect runs.
  const [opener] = useState(focusToReturnTo);
  const returnTo = options.returnTo ?? opener;
  const latest = useLatest(returnTo);
  // Before any other effect, so that a layer which opens inside this one at the same moment lies above it.
  useLayoutEffect(() => {
    const element = panel.current;
    if (!element) return;
    if (returnTo) setOpener(element, returnTo);
    overlayStack.push(entry, level, { panel: element, covers }, born);
    settleLayers();
    return () => {
      overlayStack.remove(entry);
      shutOffBelow();
    };
  }, [panel, entry, level, born, covers, returnTo]);
  useEffect(() => {
    const element = panel.current;
    return () => {
      if (isFocusLost(element)) returnFocus(latest.current);
      settleLayers(true);
    };
  }, [panel, latest]);
  return { isTopmost, opener };
}

/** Calls back on Escape, but only while this component is the topmost overlay. */
export function useEscapeKey(onEscape: () => void, enabled = true): void {
  useEscapeOnTop(useOverlayStackEntry(enabled), onEscape, enabled);
}

export function useEscapeOnTop(isTopmost: (press: Event) => boolean, onEscape: () => void, enabled = true): void {
  const latest = useLatest(onEscape);
  useEffect(() => {
    if (!enabled) return;
    const listen = (press: KeyboardEvent) => {
      if (press.key === "Escape" && isTopmost(press)) latest.current();
    };
    window.addEventListener("keydown", listen, true);
    return () => window.removeEventListener("keydown", listen, true);
  }, [enabled, isTopmost, latest]);
}

function useEntry() {
  const [own] = useState(() => {
    const entry = Symbol("overlay");
    return {
      entry,
      isTopmost: (press?: Event) => (press ? isTopmostAt(press, entry) : overlayStack.isTopmost(entry)),
    };
  });
  return own;
}

// A menu that closes at once leaves the stack before the overlay below it hears of the same press.
// Whoever was on top when the key went down is remembered, so that one press closes one layer.
const onTopAtPress = new WeakMap<Event, symbol>();

function isTopmostAt(press: Event, entry: symbol): boolean {
  const answered = onTopAtPress.get(press);
  if (answered) return answered === entry;
  if (!overlayStack.isTopmost(entry)) return false;
  onTopAtPress.set(press, entry);
  return true;
}

let settling: ReturnType<typeof setTimeout> | undefined;

/** Gives the topmost dialog the focus, and shuts off what lies under it. */
function settleLayers(isUncovered = false): void {
  clearTimeout(settling);
  const panel = overlayStack.surfaces().findLast(({ covers }) => covers)?.panel;
  const wait = panel ? msUntilWritingPauses(panel) : 0;
  if (wait > 0) {
    // Nobody asked for this dialog just now. What is being typed still belongs where it was going.
    settling = setTimeout(settleLayers, wait, isUncovered);
    return;
  }
  const reachable = shutOffBelow();
  const isAbove = reachable.some((layer) => layer !== panel && layer.contains(document.activeElement));
  // The key that closed the dialog above must not press a button that nobody had seen yet.
  if (panel && !isAbove) focusInto(panel, isUncovered);
}

/** Returns the panels that can still be used. */
function shutOffBelow(): HTMLElement[] {
  const surfaces = overlayStack.surfaces();
  const top = surfaces.findLastIndex(({ covers }) => covers);
  document.getElementById("root")?.toggleAttribute("inert", top >= 0);
  for (const [place, { panel }] of surfaces.entries()) layerOf(panel).toggleAttribute("inert", place < top);
  return surfaces.slice(Math.max(top, 0)).map(({ panel }) => panel);
}

/** The whole of a layer, with its backdrop: what was attached to the page's body for it. */
function layerOf(panel: HTMLElement): HTMLElement {
  let layer = panel;
  while (layer.parentElement && layer.parentElement !== document.body) layer = layer.parentElement;
  return layer;
}

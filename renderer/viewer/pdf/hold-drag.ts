/**
 * A selection that is drawn with the pointer stays among the words of the pages when the pointer leaves them, and may
 * begin beside them: most people start in the margin, where the browser would select nothing.
 */

/** The text layers of the pages that are drawn now. */
type Layers = ReadonlyMap<HTMLElement, unknown>;

type Place = { node: Node; offset: number };

const WORD = 'span[role="presentation"]';

/** For each frame, as a share of how far the pointer stands above or below the pages. */
const SCROLL_SPEED = 0.2;

export function holdDrag(scroller: HTMLElement, layers: Layers, signal: AbortSignal): void {
  let isDrawn = false;
  /** The word next to where it was begun, if that was beside the words. */
  let start: Place | undefined;
  /** Where the pointer stands beside the words. */
  let outside: MouseEvent | undefined;
  let frame = 0;
  const extend = () => {
    if (!outside) return;
    const { clientX, clientY } = outside;
    const { top, bottom } = scroller.getBoundingClientRect();
    scroller.scrollTop += (Math.min(0, clientY - top) + Math.max(0, clientY - bottom)) * SCROLL_SPEED;
    const place = nearestWord(layers, clientX, Math.min(bottom, Math.max(top, clientY)));
    if (!place) return;
    if (start) document.getSelection()?.setBaseAndExtent(start.node, start.offset, place.node, place.offset);
    else document.getSelection()?.extend(place.node, place.offset);
  };
  // After the browser, which goes on to the menus and lists around the document, and before anybody sees that.
  const follow = () => {
    extend();
    frame = outside ? requestAnimationFrame(follow) : 0;
  };
  const listen = <Name extends "mousedown" | "mousemove" | "mouseup">(
    name: Name,
    act: (event: DocumentEventMap[Name]) => void,
  ) => document.addEventListener(name, act, { signal });
  const isOnPage = ({ target }: MouseEvent) =>
    target instanceof Element && scroller.contains(target) && target.closest(".tl-pdf-textlayer") !== null;
  const isOnWord = (event: MouseEvent) => isOnPage(event) && (event.target as Element).matches(WORD);
  listen("mousedown", (press) => {
    isDrawn = press.button === 0 && isOnPage(press);
    const isBeside = isDrawn && !press.shiftKey && !isOnWord(press);
    start = isBeside ? nearestWord(layers, press.clientX, press.clientY) : undefined;
  });
  listen("mousemove", (move) => {
    // A quick pointer passes a line's last letters unseen: beside them the browser would leave the selection as it is.
    outside = isDrawn && move.buttons === 1 && (start || !isOnWord(move)) ? move : undefined;
    if (outside && !frame) frame = requestAnimationFrame(follow);
  });
  const stop = () => {
    extend();
    isDrawn = false;
    outside = undefined;
    start = undefined;
  };
  listen("mouseup", stop);
  signal.addEventListener("abort", () => cancelAnimationFrame(frame));
}

function nearestWord(layers: Layers, x: number, y: number): Place | undefined {
  let nearest: { word: Element; distance: number } | undefined;
  for (const layer of layers.keys()) {
    for (const word of layer.querySelectorAll(WORD)) {
      const { left, right, top, bottom } = word.getBoundingClientRect();
      const aside = Math.max(left - x, x - right, 0);
      // A line further up or down is further away than any word of the same line.
      const distance = Math.max(top - y, y - bottom, 0) * window.innerWidth + aside;
      if (!nearest || distance < nearest.distance) nearest = { word, distance };
    }
  }
  return nearest && placeIn(nearest.word, x);
}

/** A "word" is as much of a line as the file sets at once, so that the place within it counts. */
function placeIn(word: Element, x: number): Place | undefined {
  const node = word.firstChild;
  if (!node) return undefined;
  const { left, right, top, bottom } = word.getBoundingClientRect();
  const caret = x > left && x < right ? document.caretPositionFromPoint(x, (top + bottom) / 2) : null;
  if (caret?.offsetNode === node) return { node, offset: caret.offset };
  return { node, offset: x > (left + right) / 2 ? (node.textContent?.length ?? 0) : 0 };
}

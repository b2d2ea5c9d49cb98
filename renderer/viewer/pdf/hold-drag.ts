/** A selection that is drawn with the pointer stays among the words of the pages when the pointer leaves them. */

/** The text layers of the pages that are drawn now. */
type Layers = ReadonlyMap<HTMLElement, unknown>;

/** For each frame, as a share of how far the pointer stands above or below the pages. */
const SCROLL_SPEED = 0.2;

export function holdDrag(scroller: HTMLElement, layers: Layers, signal: AbortSignal): void {
  let isDrawn = false;
  /** Where the pointer stands beside the words. */
  let outside: MouseEvent | undefined;
  let frame = 0;
  const extend = () => {
    if (!outside) return;
    const { clientX, clientY } = outside;
    const { top, bottom } = scroller.getBoundingClientRect();
    scroller.scrollTop += (Math.min(0, clientY - top) + Math.max(0, clientY - bottom)) * SCROLL_SPEED;
    const place = nearestWord(layers, clientX, Math.min(bottom, Math.max(top, clientY)));
    if (place) document.getSelection()?.extend(place.node, place.offset);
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
  listen("mousedown", (press) => {
    isDrawn = press.button === 0 && isOnPage(press);
  });
  listen("mousemove", (move) => {
    outside = isDrawn && move.buttons === 1 && !isOnPage(move) ? move : undefined;
    if (outside && !frame) frame = requestAnimationFrame(follow);
  });
  const stop = () => {
    extend();
    isDrawn = false;
    outside = undefined;
  };
  listen("mouseup", stop);
  signal.addEventListener("abort", () => cancelAnimationFrame(frame));
}

function nearestWord(layers: Layers, x: number, y: number): { node: Node; offset: number } | undefined {
  let nearest: { word: Element; distance: number; isBehind: boolean } | undefined;
  for (const layer of layers.keys()) {
    for (const word of layer.querySelectorAll('span[role="presentation"]')) {
      const { left, right, top, bottom } = word.getBoundingClientRect();
      const aside = Math.max(left - x, x - right, 0);
      // A line further up or down is further away than any word of the same line.
      const distance = Math.max(top - y, y - bottom, 0) * window.innerWidth + aside;
      if (!nearest || distance < nearest.distance) nearest = { word, distance, isBehind: x > (left + right) / 2 };
    }
  }
  const node = nearest?.word.firstChild;
  return node ? { node, offset: nearest?.isBehind ? (node.textContent?.length ?? 0) : 0 } : undefined;
}

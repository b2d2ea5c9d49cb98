/** Keeps a selection on the words it was drawn over, and copies it as clean text. */
import { copyAll, copyClean, isAllSelected } from "./copied-text";
import { holdDrag } from "./hold-drag";

/** A text layer, and the element behind its last word that catches the pointer between words. */
export type TextLayers = Map<HTMLElement, HTMLElement>;

export function holdSelection(scroller: HTMLElement, layers: TextLayers, readAll: () => Promise<string>): () => void {
  const listening = new AbortController();
  const { signal } = listening;
  let isPointerDown = false;
  let before: Range | undefined;
  const reset = (end: HTMLElement, layer: HTMLElement) => {
    layer.append(end);
    end.style.width = "";
    end.style.height = "";
    layer.classList.remove("selecting");
  };
  const resetAll = () => {
    for (const [layer, end] of layers) if (layer.classList.contains("selecting")) reset(end, layer);
  };
  const release = () => {
    isPointerDown = false;
    resetAll();
  };
  const follow = () => {
    const selection = document.getSelection();
    if (!selection || selection.rangeCount === 0) return resetAll();
    const range = selection.getRangeAt(0);
    for (const [layer, end] of layers) {
      if (range.intersectsNode(layer) && !selection.isCollapsed) layer.classList.add("selecting");
      else if (layer.classList.contains("selecting") && !isPointerDown) reset(end, layer);
    }
    const isStartMoved =
      before !== undefined &&
      (range.compareBoundaryPoints(Range.END_TO_END, before) === 0 ||
        range.compareBoundaryPoints(Range.START_TO_END, before) === 0);
    placeEnd(isStartMoved ? range.startContainer : range.endContainer, isStartMoved, layers);
    before = range.cloneRange();
  };
  const press = () => {
    isPointerDown = true;
  };
  document.addEventListener("pointerdown", press, { signal });
  document.addEventListener("pointerup", release, { signal });
  window.addEventListener("blur", release, { signal });
  document.addEventListener("keyup", () => isPointerDown || resetAll(), { signal });
  document.addEventListener("selectionchange", follow, { signal });
  holdDrag(scroller, layers, signal);
  // With all of it selected the focus may be anywhere, and so is where the copying begins.
  document.addEventListener(
    "copy",
    (event) => {
      if (isAllSelected(scroller)) {
        event.preventDefault();
        void copyAll(readAll);
      } else if (event.target instanceof Node && scroller.contains(event.target)) copyClean(event);
    },
    { signal },
  );
  return () => listening.abort();
}

/** Beside the end that moves, so that the selection doesn't jump to the page's last word between two lines. */
function placeEnd(moving: Node, isStart: boolean, layers: TextLayers): void {
  const word = moving.nodeType === Node.TEXT_NODE ? moving.parentElement : (moving as HTMLElement);
  const layer = word?.closest<HTMLElement>(".tl-pdf-textlayer");
  const end = layer && layers.get(layer);
  if (!word || !layer || !end || word === layer || word === end) return;
  end.style.width = layer.style.width;
  end.style.height = layer.style.height;
  word.parentElement?.insertBefore(end, isStart ? word : word.nextSibling);
}

/** Keeps a selection on the words it was drawn over, and copies it as clean text. */
import { copyClean } from "./copied-text";

/** A text layer, and the element behind its last word that catches the pointer between words. */
export type TextLayers = Map<HTMLElement, HTMLElement>;

export function holdSelection(scroller: HTMLElement, layers: TextLayers): () => void {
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
  scroller.addEventListener("copy", copyClean, { signal });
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

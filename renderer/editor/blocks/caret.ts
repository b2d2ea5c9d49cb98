/** Where the caret stands in an element, counted in letters. */
import { differences } from "../../../shared/editor/difference";

export function caretOffset(element: HTMLElement): { start: number; end: number } | undefined {
  const selection = document.getSelection();
  if (!selection?.rangeCount) return undefined;
  const range = selection.getRangeAt(0);
  if (!element.contains(range.startContainer) || !element.contains(range.endContainer)) return undefined;
  const start = lengthUntil(element, range.startContainer, range.startOffset);
  return { start, end: start + range.toString().length };
}

/** Where it belongs when somebody else has changed the text around it. */
export function carryCaret(caret: number, before: string, after: string): number {
  let shift = 0;
  for (const { from, to, end } of differences(before, after)) {
    if (to > caret || from === caret) break;
    shift = end - to;
  }
  return caret + shift;
}

/** Selects what lies between the caret and `anchor`, if that is another place. */
export function placeCaret(element: HTMLElement, offset: number, anchor = offset): void {
  // Drawn marks part the text; a caret is placed by letters.
  if (element.childNodes.length !== 1 || element.firstChild?.nodeType !== Node.TEXT_NODE) {
    element.textContent = element.textContent || "";
    if (!element.firstChild) element.append("");
  }
  const text = element.firstChild;
  if (!text) return;
  const within = (place: number) => Math.min(Math.max(0, place), text.textContent?.length ?? 0);
  document.getSelection()?.setBaseAndExtent(text, within(anchor), text, within(offset));
}

export function offsetAtPoint(element: HTMLElement, x: number, y: number): number | undefined {
  const place = document.caretPositionFromPoint?.(x, y) ?? undefined;
  const range = place ? undefined : document.caretRangeFromPoint?.(x, y);
  const node = place?.offsetNode ?? range?.startContainer;
  if (!node || !element.contains(node)) return undefined;
  return lengthUntil(element, node, place?.offset ?? range?.startOffset ?? 0);
}

function lengthUntil(element: HTMLElement, node: Node, offset: number): number {
  const range = document.createRange();
  range.selectNodeContents(element);
  range.setEnd(node, offset);
  return range.toString().length;
}

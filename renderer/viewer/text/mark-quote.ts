/** Marks quoted words in a document that is shown as text, without changing its elements. */
import type { QuoteOutcome } from "./check-quote";
import { locateQuote } from "./locate-quote";

const BLOCKS = "p, div, li, td, th, h1, h2, h3, h4, h5, h6, section, article, header, footer, pre, dd, dt, blockquote";

export type Piece = { node: Text; start: number };

/** The words as they are read: a new line for each block. What a Word file strikes out is none of them unless asked for. */
export function readText(root: Node, withStruck = false): { text: string; pieces: Piece[] } {
  const walker = document.createTreeWalker(root, NodeFilter.SHOW_TEXT);
  const pieces: Piece[] = [];
  let text = "";
  let block: Element | null | undefined;
  for (let node = walker.nextNode() as Text | null; node; node = walker.nextNode() as Text | null) {
    if (node.parentElement?.closest(withStruck ? "style, script" : "style, script, .docx del")) continue;
    const own = node.parentElement?.closest(BLOCKS);
    if (block !== undefined && own !== block) text += "\n";
    block = own;
    pieces.push({ node, start: text.length });
    text += node.data;
  }
  return { text, pieces };
}

export function findRange(root: ParentNode & Node, quote: string): { range: Range; isExact: boolean } | undefined {
  const find = (withStruck: boolean) => {
    const { text, pieces } = readText(root, withStruck);
    const found = locateQuote(text, quote);
    const range = found && rangeOf(pieces, found.start, found.end);
    return range && { range, isExact: found.isExact };
  };
  const standing = find(false);
  if (standing?.isExact || !root.querySelector(".docx del")) return standing;
  // People quote what the other side wants to be gone, too.
  const struck = find(true);
  return struck?.isExact ? struck : standing;
}

/** The letters from one place of the read text to another. */
export function rangeOf(pieces: readonly Piece[], start: number, end: number): Range | undefined {
  const pieceAt = (place: number) => pieces.findLast((piece) => piece.start <= place);
  const [first, last] = [pieceAt(start), pieceAt(end - 1)];
  if (!first || !last) return undefined;
  const range = document.createRange();
  range.setStart(first.node, Math.min(start - first.start, first.node.length));
  range.setEnd(last.node, Math.min(end - last.start, last.node.length));
  return range;
}

const NAME = "tl-quote";

/** Marks the words and brings them into view. The mark goes with the returned function. */
export function markQuote(root: ParentNode & Node, quote: string): { outcome: QuoteOutcome; unmark: () => void } {
  const found = findRange(root, quote);
  if (!found) return { outcome: { found: "none" }, unmark: () => {} };
  const marks = CSS.highlights.get(NAME) ?? new Highlight();
  CSS.highlights.set(NAME, marks);
  marks.add(found.range);
  bringIntoView(found.range);
  return { outcome: { found: found.isExact ? "exact" : "near" }, unmark: () => marks.delete(found.range) };
}

/** A whole text file is one element, and its middle would show other words. */
function bringIntoView(range: Range): void {
  const start = range.startContainer.parentElement;
  start?.scrollIntoView({ block: "center" });
  const scroller = findScroller(start);
  if (!scroller) return;
  const [words, view] = [range.getBoundingClientRect(), scroller.getBoundingClientRect()];
  // The beginning of a quotation that is longer than the view.
  const height = Math.min(words.height, view.height);
  scroller.scrollTop += words.top + height / 2 - (view.top + view.height / 2);
}

function findScroller(element: Element | null): Element | undefined {
  for (let each = element; each; each = parentOf(each)) {
    if (each.scrollHeight > each.clientHeight && /auto|scroll/.test(getComputedStyle(each).overflowY)) return each;
  }
  return undefined;
}

/** Also out of a tree that has styles of its own. */
function parentOf(element: Element): Element | null {
  const root = element.getRootNode();
  return element.parentElement ?? (root instanceof ShadowRoot ? root.host : null);
}

/** Goes into every tree that has styles of its own. */
export const QUOTE_STYLE = `::highlight(${NAME}), ::highlight(tl-cite-flash) { background-color: #ffe17a; color: #181c22; }`;

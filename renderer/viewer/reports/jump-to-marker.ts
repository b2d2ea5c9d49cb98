/** Finds the words of a paper on the screen that its citation report speaks of. */
import { findRange, rangeOf, readText } from "../text/mark-quote";

const MARKER = /\[?AUTHORITY NEEDED[^\]\n]*\]?/g;
const FLASH = "tl-cite-flash";
const FLASH_MS = 2400;
/** Papers that are made of text here: an open draft, laid-out Word pages, and plain renderings. */
const PAPERS = [".ProseMirror", ".tl-docx-host", ".prose-docx"];

/** The paper beside the report; undefined when it is drawn as pictures. */
export function paperOfText(): Element | ShadowRoot | undefined {
  const viewer = document.querySelector("[data-pane]");
  const paper = PAPERS.map((selector) => viewer?.querySelector(selector)).find(Boolean);
  return paper?.shadowRoot ?? paper ?? undefined;
}

/** Shows the marker at this place, counted from 0, or the first. False when no such paper is on the screen. */
export function jumpToAuthorityNeeded(place: number): boolean {
  const root = paperOfText();
  if (!root) return false;
  const { text, pieces } = readText(root);
  const markers = [...text.matchAll(MARKER)];
  const marker = markers[place] ?? markers[0];
  return show(marker && rangeOf(pieces, marker.index, marker.index + marker[0].length));
}

export function jumpToWords(words: string): boolean {
  const root = paperOfText();
  return show(root && findRange(root, words)?.range);
}

function show(range: Range | undefined): boolean {
  if (!range) return false;
  range.startContainer.parentElement?.scrollIntoView({ behavior: "smooth", block: "center" });
  light(range);
  return true;
}

/** Without touching the paper's elements, which an editor would take for somebody's change. */
function light(range: Range): void {
  const lit = CSS.highlights.get(FLASH) ?? new Highlight();
  CSS.highlights.set(FLASH, lit);
  lit.add(range);
  setTimeout(() => lit.delete(range), FLASH_MS);
}

/** Finds the places of a paper on the screen where an authority is missing. */

const MARKER = /\[?AUTHORITY NEEDED[^\]]*\]?/;
const FLASH = "tl-cite-flash";
const FLASH_MS = 2400;
/** Papers that are made of text here: an open draft, laid-out Word pages, and plain renderings. */
const PAPERS = [".ProseMirror", ".tl-docx-host", ".prose-docx"];

/** Shows the marker at this place, counted from 0, or the first. False when no such paper is on the screen. */
export function jumpToAuthorityNeeded(place: number): boolean {
  const viewer = document.querySelector("[data-pane]");
  const paper = PAPERS.map((selector) => viewer?.querySelector(selector)).find(Boolean);
  const root = paper?.shadowRoot ?? paper;
  if (!root) return false;
  const walker = document.createTreeWalker(root, NodeFilter.SHOW_TEXT);
  const markers: Text[] = [];
  for (let node = walker.nextNode() as Text | null; node; node = walker.nextNode() as Text | null) {
    if (MARKER.test(node.data)) markers.push(node);
  }
  const marker = markers[place] ?? markers[0];
  if (!marker?.parentElement) return false;
  marker.parentElement.scrollIntoView({ behavior: "smooth", block: "center" });
  light(marker);
  return true;
}

/** Without touching the paper's elements, which an editor would take for somebody's change. */
function light(marker: Text): void {
  const found = MARKER.exec(marker.data);
  const range = document.createRange();
  range.setStart(marker, found?.index ?? 0);
  range.setEnd(marker, (found?.index ?? 0) + (found?.[0].length ?? 0));
  const lit = CSS.highlights.get(FLASH) ?? new Highlight();
  CSS.highlights.set(FLASH, lit);
  lit.add(range);
  setTimeout(() => lit.delete(range), FLASH_MS);
}

/**
 * Lets the words behind a label begin where the further lines do, as after “Re:” in a letter: the library sets the tab
 * between them as a blank.
 */
import type { WordStyles } from "../../../shared/editor/word-styles";
import { attributeOf } from "../../../shared/xml";
import { forEach } from "./mend-look";
import type { WordElement } from "./mend-notes";

/** Of most letters, in points. */
const LETTER_WIDTH = 5;
const TAB = "\u2003";

/** To be called before the pages are made; answers what sets the labels on them. */
export function hangLabels(roots: readonly WordElement[], styles: WordStyles): (body: HTMLElement) => void {
  forEach(roots, (element) => {
    const { type, styleName = "", cssStyle, numbering, children = [] } = element;
    const hasTab = children.some((run) => run.children?.some((piece) => piece.type === "tab"));
    // A list says itself how its paragraphs hang.
    if (type !== "paragraph" || !hasTab || numbering || cssStyle?.["text-indent"]) return;
    const hanging = styles.first(styleName, "w:pPr", "w:ind", (xml, indent) =>
      attributeOf(xml, indent, "w:firstLine") ? "0" : attributeOf(xml, indent, "w:hanging"),
    );
    if (Number(hanging) > 0) element.cssStyle = { ...cssStyle, "text-indent": `-${Number(hanging) / 20}pt` };
  });
  return (body) => {
    for (const paragraph of body.querySelectorAll<HTMLElement>('p[style*="text-indent: -"]:not([data-number])')) {
      hangLabel(paragraph);
    }
  };
}

function hangLabel(paragraph: HTMLElement): void {
  const room = -Number.parseFloat(paragraph.style.textIndent);
  const tab = [...paragraph.querySelectorAll("span")].find((run) => !run.firstElementChild && run.textContent === TAB);
  if (!tab) return;
  const range = document.createRange();
  range.setStart(paragraph, 0);
  range.setEndAfter(tab);
  if (range.toString().trim().length * LETTER_WIDTH > room) return;
  tab.textContent = "\u00a0";
  const label = document.createElement("span");
  label.append(range.extractContents());
  Object.assign(label.style, { display: "inline-block", minWidth: `${room}pt`, textIndent: "0" });
  paragraph.prepend(label);
}

/**
 * Numbers the paragraphs of a Word file as Word does. The library lets the browser count: it begins anew on each page
 * that is laid out only when it comes near, counts a paragraph twice that runs over two pages, and takes the further
 * parts of one list for lists of their own.
 */
import { readNumbering } from "../../../shared/editor/word-numbering";
import type { WordStyles } from "../../../shared/editor/word-styles";
import type { WordElement } from "./mend-notes";

const NAME = "tl-numbered-";

/** To be called before the pages are made; answers what puts the numbers on them. */
export function numberParagraphs(roots: readonly WordElement[], numberingXml: string, styles: WordStyles) {
  const numbering = readNumbering(numberingXml, styles);
  const labels: string[] = [];
  const visit = (element: WordElement) => {
    if (element.type === "paragraph") {
      const { id, level } = element.numbering ?? {};
      const mark = numbering.next(element.styleName ?? "", id, level === undefined ? undefined : String(level));
      if (mark && !mark.isBullet && mark.label !== undefined) {
        element.className = `${element.className ?? ""} ${NAME}${labels.length}`.trim();
        labels.push(mark.label);
      }
    }
    for (const child of element.children ?? []) visit(child);
  };
  roots.forEach(visit);

  return (body: HTMLElement): void => {
    const seen = new Set<string>();
    for (const paragraph of body.querySelectorAll<HTMLElement>(`p[class*="${NAME}"]`)) {
      const place = new RegExp(`${NAME}(\\d+)`).exec(paragraph.className)?.[1] ?? "";
      // Its second part, on the next page, has none.
      paragraph.dataset.number = seen.has(place) ? "" : (labels[Number(place)] ?? "");
      seen.add(place);
    }
  };
}

export const NUMBERS_STYLE = `
  .docx p[data-number]::before { content: attr(data-number) "\\9" !important; }
  .docx p[data-number=""]::before { content: none !important; }`;

/** Numbers the pages of a Word file. The library shows on all of them the number that was stored last. */
import { readParagraph } from "../../../shared/word/paragraphs";
import { attributeOf, contentOf, descendantsOf, parseXml } from "../../../shared/xml";
import { applyEdits, type Edit, replace } from "../../../shared/xml-edits";

/** Signs that no file uses, in place of the page's number and of their count. */
const [PAGE, PAGES] = ["\ue0f0", "\ue0f1"];
const MARKS = /[\ue0f0\ue0f1]/;

/** In a header or footer; to be called before the pages are made. */
export function markPageNumbers(xml: string): string {
  const root = /PAGE/.test(xml) ? parseXml(xml) : undefined;
  if (!root) return xml;
  const edits: Edit[] = [];
  for (const paragraph of descendantsOf(root, "w:p")) {
    let instruction = "";
    let mark: string | undefined;
    let marked: unknown;
    for (const { element, inside } of readParagraph(xml, paragraph).pieces) {
      const simple = inside.find(({ name }) => name === "w:fldSimple");
      const step = element.name === "w:fldChar" ? attributeOf(xml, element, "w:fldCharType") : undefined;
      if (step === "begin") instruction = "";
      else if (element.name === "w:instrText") instruction += contentOf(xml, element);
      else if (step === "separate") mark = markFor(instruction);
      else if (step === "end") {
        // One that was never computed has no words yet.
        const unshown = mark === undefined ? markFor(instruction) : undefined;
        if (unshown) edits.push(replace(element, `<w:t>${unshown}</w:t>`));
        [instruction, mark, marked] = ["", undefined, undefined];
      } else if (element.name === "w:t") {
        const own = simple ? markFor(attributeOf(xml, simple, "w:instr") ?? "") : mark;
        if (!own) continue;
        const field = simple ?? "complex";
        edits.push(replace(element, marked === field ? "" : `<w:t>${own}</w:t>`));
        marked = field;
      }
    }
  }
  return applyEdits(xml, edits);
}

function markFor(instruction: string): string | undefined {
  const [name] = instruction.trim().toUpperCase().split(/\s/, 1);
  return name === "PAGE" ? PAGE : name === "NUMPAGES" ? PAGES : undefined;
}

/** With more letters than this, a page may be several: a file that Word hasn't printed yet doesn't say where they end. */
const ONE_PAGE_CHARS = 1500;

/** A wrong number would be cited: pages that may be others, and those that are counted in another way, show none. */
export function putPageNumbers(body: HTMLElement, documentXml: string): void {
  const pages = [...body.querySelectorAll("section")];
  const edges = pages.map((page) => [...page.querySelectorAll(":scope > header, :scope > footer")]);
  if (!edges.flat().some(({ textContent }) => MARKS.test(textContent ?? ""))) return;
  const isPlain =
    !/<w:pgNumType\b[^>]*w:(?:start="(?!1")|fmt="(?!decimal"))/.test(documentXml) &&
    (documentXml.includes("<w:lastRenderedPageBreak") ||
      pages.every(({ textContent }) => (textContent ?? "").length < ONE_PAGE_CHARS));
  for (const [index, ownEdges] of edges.entries()) {
    for (const edge of ownEdges) {
      const walker = document.createTreeWalker(edge, NodeFilter.SHOW_TEXT);
      for (let node = walker.nextNode() as Text | null; node; node = walker.nextNode() as Text | null) {
        if (!MARKS.test(node.data)) continue;
        node.data = node.data
          .replaceAll(PAGE, isPlain ? String(index + 1) : "")
          .replaceAll(PAGES, isPlain ? String(pages.length) : "");
      }
    }
  }
}

/**
 * Puts what stands in text boxes into frames behind the paragraphs that hold them. The library draws most boxes empty,
 * and leaves out side columns that are made of them.
 */
import { AS_PRINTED, readLines } from "../../../shared/word/paragraphs";
import { childOf, contentOf, descendantsOf, parseXml, type XmlElement } from "../../../shared/xml";
import { applyEdits, type Edit, insert, replace } from "../../../shared/xml-edits";

const HOLDERS = new Set(["mc:AlternateContent", "w:drawing", "w:pict", "w:object"]);

export function frameTextBoxes(xml: string): string {
  const root = xml.includes("<w:txbxContent") ? parseXml(xml) : undefined;
  if (!root) return xml;
  const edits: Edit[] = [];
  const visit = (element: XmlElement, paragraph?: XmlElement): void => {
    const frames = paragraph && HOLDERS.has(element.name) ? boxesOf(element).map((box) => frameOf(xml, box)) : [];
    if (paragraph && frames.some(Boolean)) {
      edits.push(replace(element, ""), insert(paragraph.end, frames.join("")));
      return;
    }
    for (const child of element.children) visit(child, element.name === "w:p" ? element : paragraph);
  };
  visit(root);
  return applyEdits(xml, edits);
}

/** The outermost ones. Older programs are told the same thing once more. */
function boxesOf(holder: XmlElement): XmlElement[] {
  const boxes: XmlElement[] = [];
  const visit = (element: XmlElement): void => {
    if (element.name === "w:txbxContent") boxes.push(element);
    else element.children.forEach(visit);
  };
  visit(childOf(holder, "mc:Choice") ?? holder);
  return boxes;
}

const SIDES = ["top", "left", "bottom", "right"];
const FRAME = [
  `<w:tblBorders>${SIDES.map((side) => `<w:${side} w:val="single" w:sz="4" w:color="C4C8CE"/>`).join("")}</w:tblBorders>`,
  `<w:tblCellMar>${SIDES.map((side) => `<w:${side} w:w="90" w:type="dxa"/>`).join("")}</w:tblCellMar>`,
].join("");

function frameOf(xml: string, box: XmlElement): string {
  const content = contentOf(xml, box);
  const hasPicture = descendantsOf(box, "a:blip").length > 0 || descendantsOf(box, "v:imagedata").length > 0;
  // The numbers of a pleading's lines stand beside its text, in a box as high as the page.
  const saysSomething = /[^\d\s]/.test(readLines(content, AS_PRINTED)?.join("") ?? "");
  if (!hasPicture && !saysSomething) return "";
  return `<w:tbl><w:tblPr>${FRAME}</w:tblPr><w:tr><w:tc>${frameTextBoxes(content)}</w:tc></w:tr></w:tbl>`;
}

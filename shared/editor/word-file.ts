/** Opens the parts of a Word file that the editor knows, and reads its body. */
import { attributeOf, childOf, descendantsOf, type XmlElement } from "../xml";
import type { EditorNode } from "./to-sections";
import { isLine, readBody, type WordBody } from "./word-blocks";
import { readNumbering } from "./word-numbering";
import { bodyOf } from "./word-obstacles";
import { showBreaks } from "./word-page-breaks";
import { type KnownPaper, type Records, readRecords } from "./word-records";
import { readStyles, type WordStyles } from "./word-styles";

/** The XML of a part, such as "word/document.xml". */
export type PartText = (name: string) => string | undefined;

export type WordFile = WordBody & {
  xml: string;
  body: XmlElement;
  styles: WordStyles;
  records: Records | undefined;
};

export const DOCUMENT = "word/document.xml";
export const NUMBERING = "word/numbering.xml";

/** `known`: what the file says of itself, when our builder made it. Nothing for what is no Word document. */
export function readWordFile(textOf: PartText, known?: KnownPaper): WordFile | undefined {
  const xml = textOf(DOCUMENT) ?? "";
  const body = bodyOf(xml);
  if (!body) return undefined;
  const styles = readStyles(textOf("word/styles.xml") ?? "", textOf("word/theme/theme1.xml"));
  const numbering = readNumbering(textOf(NUMBERING) ?? "", styles);
  const records = known && readRecords(xml, body, known);
  return { ...readBody(xml, body, { styles, numbering }, records?.take), xml, body, styles, records };
}

/** What the editor shows of it, with the page breaks that stand in paragraphs, and those between the file's sections. */
export function shownBlocks({ blocks, xml, body }: Pick<WordFile, "blocks" | "xml" | "body">): EditorNode[] {
  const sections = descendantsOf(body, "w:sectPr");
  const shown = blocks.flatMap((block): EditorNode[] => {
    if (!isLine(block)) return [block.node];
    const end = childOf(childOf(block.paragraph.element, "w:pPr"), "w:sectPr");
    const next = end && sections[sections.indexOf(end) + 1];
    const isPage = end !== undefined && attributeOf(xml, childOf(next, "w:type"), "w:val") !== "continuous";
    const section: EditorNode = { type: "pageBreak", attrs: { place: "section" } };
    return [...showBreaks(block.node), ...(isPage ? [section] : [])];
  });
  return shown.length > 0 ? shown : [{ type: "paragraph" }];
}

/** What Word draws before a file's paragraphs, such as "2.1": papers refer to it, and it stands nowhere in their text. */
import { readNumbering } from "../../../shared/editor/word-numbering";
import { readStyles } from "../../../shared/editor/word-styles";
import { readParagraphs } from "../../../shared/word/paragraphs";
import { attributeOf, childOf } from "../../../shared/xml";
import { openWordFile } from "./docx-parts";

/** One for each paragraph of the body, "" where nothing is drawn. */
export function docxNumbers(bytes: Uint8Array): string[] {
  const parts = openWordFile(bytes);
  const xml = parts?.text("word/document.xml") ?? "";
  const numberingXml = parts?.text("word/numbering.xml");
  if (!numberingXml) return [];
  const numbering = readNumbering(numberingXml, readStyles(parts?.text("word/styles.xml") ?? ""));
  return readParagraphs(xml).map(({ element }) => {
    const properties = childOf(element, "w:pPr");
    const read = (...path: string[]) => {
      const found = path.reduce<typeof properties>((parent, name) => childOf(parent, name), properties);
      return attributeOf(xml, found, "w:val");
    };
    const mark = numbering.next(read("w:pStyle") ?? "", read("w:numPr", "w:numId"), read("w:numPr", "w:ilvl"));
    return (!mark?.isBullet && mark?.label) || "";
  });
}

/** A paper's paragraphs as they read in print. */
export const withNumbers = (paragraphs: readonly string[], numbers: readonly string[] = []): string[] =>
  paragraphs.map((text, at) => (numbers[at] && text.trim() !== "" ? `${numbers[at]} ${text}` : text));

/** Puts other words in the place of some words of a Word file. Everything else stays as its writer left it. */
import { AS_PRINTED, piecesOf, readParagraphs } from "../../../shared/word/paragraphs";
import { spliceWords, textXml } from "../../../shared/word/splice-words";
import { childOf, contentOf, type XmlElement } from "../../../shared/xml";
import { applyEdits } from "../../../shared/xml-edits";
import { withRepairs } from "./built-paper";
import { openWordFile, withTexts } from "./docx-parts";

/** A part of the new words. */
export type Fragment = { text: string; italic?: boolean };

/** Where in a paragraph's words the old ones stand, half open, and what takes their place. */
export type Replacement = { start: number; end: number; news: readonly Fragment[] };

const PARTS = ["word/document.xml", "word/footnotes.xml", "word/endnotes.xml"];
/** They mark a place that is still to be filled. */
const MARKS = /<w:(?:highlight|shd)\b[^>]*\/>/g;
/** In the order of the schema, italics come behind these. */
const BEFORE_ITALIC = /^(?:\s*<w:(?:rStyle|rFonts|b|bCs)\b[^>]*\/>)*/;

/** In the first paragraph in which `find` finds them; nothing when there is none. */
export function replaceInWordFile(
  bytes: Uint8Array,
  find: (paragraph: string) => Replacement | undefined,
): Buffer | undefined {
  const file = openWordFile(bytes);
  for (const name of PARTS) {
    const xml = file?.text(name);
    if (xml === undefined) continue;
    for (const paragraph of readParagraphs(xml)) {
      const pieces = piecesOf(xml, paragraph, AS_PRINTED);
      const found = find(pieces.map(({ text }) => text).join(""));
      if (!found) continue;
      const write = (run: XmlElement) => found.news.map((part) => fragmentXml(xml, run, part)).join("");
      const edits = spliceWords(pieces, [{ ...found, write }]);
      return withTexts(bytes, withRepairs(bytes, new Map([[name, applyEdits(xml, edits)]])));
    }
  }
  return undefined;
}

/** Stands inside a run, which it ends and begins anew with the same look. */
function fragmentXml(xml: string, run: XmlElement, { text, italic = false }: Fragment): string {
  const properties = childOf(run, "w:rPr");
  const look = properties ? contentOf(xml, properties) : "";
  const plain = look.replace(MARKS, "");
  const own = italic && !/<w:i\b/.test(plain) ? plain.replace(BEFORE_ITALIC, (first) => `${first}<w:i/>`) : plain;
  const wrap = (inner: string) => (inner ? `<w:rPr>${inner}</w:rPr>` : "");
  return `</w:r><w:r>${wrap(own)}${textXml(text)}</w:r><w:r>${wrap(look)}`;
}

/** Puts other words in the place of some words of a Word file. Everything else stays as its writer left it. */
import { readParagraphs, type WordParagraph, type WordPiece } from "../../../shared/word/paragraphs";
import { childOf, contentOf, escapeXml, type XmlElement } from "../../../shared/xml";
import { applyEdits, type Edit } from "../../../shared/xml-edits";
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
      const pieces = paragraph.pieces.filter(isStanding);
      const found = find(pieces.map(({ text }) => text).join(""));
      if (found) return withTexts(bytes, new Map([[name, applyEdits(xml, editsFor(xml, pieces, found))]]));
    }
  }
  return undefined;
}

/** What a tracked change has deleted is there no more. */
const isStanding = ({ inside }: WordParagraph["pieces"][number]) =>
  !inside.some(({ name }) => name === "w:del" || name === "w:moveFrom");

function editsFor(xml: string, pieces: readonly WordPiece[], { start, end, news }: Replacement) {
  const edits: Edit[] = [];
  let place = 0;
  let isWritten = false;
  for (const { element, text, inside } of pieces) {
    const [from, to] = [Math.max(start, place), Math.min(end, place + text.length)];
    const at = place;
    place += text.length;
    if (from >= to) continue;
    const run = inside.at(-1);
    const written: string =
      isWritten || run?.name !== "w:r" ? "" : news.map((part) => fragmentXml(xml, run, part)).join("");
    isWritten ||= written !== "";
    const kept = element.name === "w:t" ? [text.slice(0, from - at), text.slice(to - at)] : ["", ""];
    edits.push({ ...element, text: `${textXml(kept[0])}${written}${textXml(kept[1])}` });
  }
  return edits;
}

const textXml = (text = "") => (text ? `<w:t xml:space="preserve">${escapeXml(text)}</w:t>` : "");

/** Stands inside a run, which it ends and begins anew with the same look. */
function fragmentXml(xml: string, run: XmlElement, { text, italic = false }: Fragment): string {
  const properties = childOf(run, "w:rPr");
  const look = properties ? contentOf(xml, properties) : "";
  const plain = look.replace(MARKS, "");
  const own = italic && !/<w:i\b/.test(plain) ? plain.replace(BEFORE_ITALIC, (first) => `${first}<w:i/>`) : plain;
  const wrap = (inner: string) => (inner ? `<w:rPr>${inner}</w:rPr>` : "");
  return `</w:r><w:r>${wrap(own)}${textXml(text)}</w:r><w:r>${wrap(look)}`;
}

/** Reads an ordinary Word document as a paper that can be edited, or says what in it the editor can't carry. */
import { strFromU8, unzipSync } from "fflate";
import { attributeOf, childOf, contentOf, descendantsOf, type XmlElement } from "../xml";
import type { PaperSpec } from "./paper";
import { docToSections, type EditorNode } from "./to-sections";
import { type Mark, readNumbering } from "./word-numbering";
import { bodyOf, hasCourtHead, obstacles, plainText, readPages } from "./word-obstacles";
import { readStyles } from "./word-styles";
import { type Paragraph, partsOf, readParagraph, readTable, type Source, UNKNOWN, withMark } from "./word-text";

type Read = { ok: true; paper: PaperSpec } | { ok: false; reasons: string[] };

/** Far beyond any draft; a small file may claim to hold much more. */
const MAX_PART_BYTES = 20 * 1024 * 1024;
const WANTED = /^word\/(?:document|styles|numbering|header\d*|footer\d*)\.xml$/;

export function wordToPaper(bytes: ArrayBuffer): Read {
  let parts: Record<string, string>;
  try {
    const files = unzipSync(new Uint8Array(bytes), {
      filter: ({ name, originalSize }) => WANTED.test(name) && originalSize <= MAX_PART_BYTES,
    });
    parts = Object.fromEntries(Object.entries(files).map(([name, data]) => [name, strFromU8(data)]));
  } catch {
    parts = {};
  }
  const xml = parts["word/document.xml"] ?? "";
  const body = bodyOf(xml);
  if (!body) return { ok: false, reasons: ["The file is damaged or no Word document."] };
  const styles = readStyles(parts["word/styles.xml"] ?? "");
  const numbering = readNumbering(parts["word/numbering.xml"] ?? "", styles);
  const source: Source = { xml, styles, numbering, taken: 0, problems: new Set() };
  const sections = descendantsOf(body, "w:sectPr");
  const { head, blocks } = readBody(source, body, sections);
  const reasons = obstacles(xml, body, parts, head.title);
  const pages = readPages(xml, sections);
  if (typeof pages === "string") reasons.push(pages);
  const firstLines = descendantsOf(body, "w:p").slice(0, 25);
  if (hasCourtHead(firstLines.map((paragraph) => plainText(contentOf(xml, paragraph))))) {
    reasons.push("It's a court paper, whose caption would be lost. Ask Tolvo to rebuild it.");
  }
  reasons.push(...[...source.problems].filter((problem) => !reasons.includes(problem) && problem !== UNKNOWN));
  // Whatever stands around a text that we don't know: it shows here that it was passed over.
  const isWhole = !source.problems.has(UNKNOWN) && source.taken === plainText(contentOf(xml, body)).length;
  if (reasons.length === 0 && !isWhole) reasons.push(UNKNOWN);
  if (reasons.length > 0 || typeof pages === "string") return { ok: false, reasons };
  const text = docToSections({ type: "doc", content: blocks });
  return { ok: true, paper: { ...pages, ...(head.title && { title_block: head }), sections: text } };
}

/** The lines above the text, by the styles that our own builder gives them. */
const HEAD_STYLES: Record<string, "banner" | "title" | "byline"> = {
  Banner: "banner",
  Title: "title",
  Byline: "byline",
};

type Piece = Paragraph | { table: EditorNode };

function readBody(source: Source, body: XmlElement, sections: readonly XmlElement[]) {
  const head: NonNullable<PaperSpec["title_block"]> = {};
  const pieces: Piece[] = [];
  let beginsPage = false;
  for (const element of partsOf(body)) {
    if (element.name === "w:tbl") {
      if (beginsPage) pieces.push(PAGE);
      pieces.push({ table: readTable(source, element) });
      beginsPage = false;
    }
    if (element.name !== "w:p") continue;
    const paragraph = readParagraph(source, element);
    const place = pieces.length === 0 ? HEAD_STYLES[paragraph.style] : undefined;
    if (place && head[place] === undefined) head[place] = textOf(paragraph.content);
    else pieces.push({ ...paragraph, breaksBefore: paragraph.breaksBefore || beginsPage });
    const end = childOf(childOf(element, "w:pPr"), "w:sectPr");
    const next = end && sections[sections.indexOf(end) + 1];
    beginsPage = end !== undefined && attributeOf(source.xml, childOf(next, "w:type"), "w:val") !== "continuous";
  }
  return { head, blocks: toBlocks(pieces) };
}

const PAGE: Paragraph = { style: "", breaksBefore: false, content: [{ type: "pageBreak" }] };

const textOf = (content: EditorNode[]): string => content.map(({ text = " " }) => text).join("");

function toBlocks(pieces: readonly Piece[]): EditorNode[] {
  const blocks: EditorNode[] = [];
  for (const piece of pieces) {
    if ("table" in piece) blocks.push(piece.table);
    else addParagraph(blocks, piece);
  }
  return blocks;
}

function addParagraph(blocks: EditorNode[], paragraph: Paragraph): void {
  const { heading, textAlign, mark, breaksBefore, content } = paragraph;
  if (breaksBefore) blocks.push({ type: "pageBreak" });
  const attrs = textAlign ? { textAlign } : undefined;
  const pieces: EditorNode[][] = [[]];
  for (const node of content) {
    if (node.type === "pageBreak") pieces.push([]);
    else pieces.at(-1)?.push(node);
  }
  // Its mark stands where its text begins.
  let open = mark;
  pieces.forEach((piece, index) => {
    if (index > 0) blocks.push({ type: "pageBreak" });
    // A paragraph that held the break only.
    if (pieces.length > 1 && piece.length === 0) return;
    const own = open;
    open = undefined;
    if (own && !heading && isListed(own, blocks.at(-1))) addItem(blocks, own, piece);
    else if (heading)
      blocks.push({ type: "heading", attrs: { ...attrs, level: heading }, content: withMark(own, piece) });
    else blocks.push({ type: "paragraph", ...(attrs && { attrs }), content: withMark(own, piece) });
  });
}

/**
 * The editor's own lists count 1., 2., 3. Any other mark has to be written, or a paper would refer to a paragraph (c)
 * that is none.
 */
const isListed = ({ isBullet, label = "", level }: Mark, last: EditorNode | undefined): boolean =>
  isBullet || /^[1-9]\d*\.$/.test(label) || (level > 0 && isList(last));

const isList = (block: EditorNode | undefined) => block?.type === "bulletList" || block?.type === "orderedList";

/** An item of a list inside a list is a line of the outer item: the paper has no other place for it. */
function addItem(blocks: EditorNode[], mark: Mark, content: EditorNode[]): void {
  const last = blocks.at(-1);
  const outer = mark.level > 0 && isList(last) ? last?.content?.at(-1) : undefined;
  if (outer) return void outer.content?.push({ type: "paragraph", content: withMark(mark, content) });
  const item: EditorNode = { type: "listItem", content: [{ type: "paragraph", content }] };
  const number = mark.isBullet ? 0 : Number.parseInt(mark.label ?? "", 10);
  const type = mark.isBullet ? "bulletList" : "orderedList";
  const next = Number(last?.attrs?.start ?? 1) + (last?.content?.length ?? 0);
  if (last?.type === type && (mark.isBullet || number === next)) last.content?.push(item);
  else blocks.push({ type, ...(number > 1 && { attrs: { start: number } }), content: [item] });
}

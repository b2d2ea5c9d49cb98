/** Reads an ordinary Word document as a paper that can be edited, or says what in it the editor can't carry. */
import { strFromU8, unzipSync } from "fflate";
import { attributeOf, childOf, contentOf, descendantsOf, type XmlElement } from "../xml";
import type { PaperSpec } from "./paper";
import { docToSections, type EditorNode } from "./to-sections";
import { type Piece, toBlocks } from "./word-blocks";
import { letterLines } from "./word-letters";
import { readNumbering } from "./word-numbering";
import { bodyOf, hasCourtHead, obstacles, plainText, readPages } from "./word-obstacles";
import { type KnownPaper, type Records, readRecords } from "./word-records";
import { hasOwnEdge, readStationery } from "./word-stationery";
import { readStyles } from "./word-styles";
import { type Paragraph, partsOf, readParagraph, readTable, type Source, UNKNOWN } from "./word-text";

type Read = { ok: true; paper: PaperSpec } | { ok: false; reasons: string[] };

/** Far beyond any draft; a small file may claim to hold much more. */
const MAX_PART_BYTES = 20 * 1024 * 1024;
const WANTED = /^word\/(?:(?:document|styles|numbering|header\d*|footer\d*)\.xml|_rels\/document\.xml\.rels)$/;

/** `known`: what the file says of itself, when our builder made it and somebody has changed it since. */
export function wordToPaper(bytes: ArrayBuffer, known?: KnownPaper): Read {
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
  const records = known && readRecords(xml, body, known);
  const lines = letterLines(source, !known || known.spec.letter === true);
  const { head, pieces } = readBody(source, body, sections, lines, records);
  const reasons = obstacles(xml, body);
  const edges = Object.keys(parts).filter((name) => /header|footer/.test(name));
  const texts = edges.map((name) => parts[name] ?? "");
  const hasEdge = known?.spec.stationery !== undefined || hasOwnEdge(texts, head.title ?? known?.spec.footer_title);
  // Only one page is kept, and a court's page is set by its rules.
  const isOnePage = sections.length <= 1 && !known?.spec.court_record;
  if (hasEdge && !isOnePage) reasons.push("It has several headers or footers.");
  const pages = readPages(xml, sections);
  if (typeof pages === "string") reasons.push(pages);
  if (records?.isChanged()) reasons.push("Its caption, signature or certificate was changed in Word.");
  const firstLines = descendantsOf(body, "w:p").slice(0, 25);
  if (!records && hasCourtHead(firstLines.map((paragraph) => plainText(contentOf(xml, paragraph))))) {
    reasons.push("It's a court paper, whose caption would be lost. Ask Tolvo to rebuild it.");
  }
  reasons.push(...[...source.problems].filter((problem) => !reasons.includes(problem) && problem !== UNKNOWN));
  // Whatever stands around a text that we don't know: it shows here that it was passed over.
  const isWhole = !source.problems.has(UNKNOWN) && source.taken === plainText(contentOf(xml, body)).length;
  if (reasons.length === 0 && !isWhole) reasons.push(UNKNOWN);
  if (reasons.length > 0 || typeof pages === "string") return { ok: false, reasons };
  const content = toBlocks(pieces, known?.spec.court_record !== undefined);
  const { title_block: _, ...settings } = known?.spec ?? {};
  const more = {
    ...(head.title && { title_block: head }),
    // What others have written keeps its face and margins, and gets no page number that it didn't have.
    ...((hasEdge || ((lines.isLetter() || !known) && isOnePage)) && {
      stationery: readStationery((name) => parts[name]),
    }),
    ...(lines.isLetter() && { letter: true }),
  };
  return { ok: true, paper: { ...settings, ...pages, ...more, sections: docToSections({ type: "doc", content }) } };
}

/** The lines above the text, by the styles that our own builder gives them. */
const HEAD_STYLES: Record<string, "banner" | "title" | "byline"> = {
  Banner: "banner",
  Title: "title",
  Byline: "byline",
};

/** Lines without words that our builder sets for their height only. */
const SPACERS = ["TableText", "CourtFirstPageSpace"];

function readBody(
  source: Source,
  body: XmlElement,
  sections: readonly XmlElement[],
  lines: ReturnType<typeof letterLines>,
  records?: Records,
) {
  const head: NonNullable<PaperSpec["title_block"]> = {};
  const pieces: Piece[] = [];
  let beginsPage = false;
  for (const element of partsOf(body)) {
    if (element.name !== "w:tbl" && element.name !== "w:p") continue;
    const record = records?.take(element);
    if (record || element.name === "w:tbl") {
      if (beginsPage) pieces.push({ block: { type: "pageBreak" } });
      beginsPage = false;
      pieces.push(...(record ?? [readTable(source, element)]).map((block) => ({ block })));
      if (record) source.taken += plainText(contentOf(source.xml, element)).length;
      continue;
    }
    const read = readParagraph(source, element);
    const paragraph: Paragraph = { ...read, breaksBefore: read.breaksBefore || beginsPage };
    const { style, content } = paragraph;
    const place = pieces.length === 0 ? HEAD_STYLES[style] : undefined;
    if (place && head[place] === undefined) head[place] = textOf(content);
    else if (!lines.take(element, paragraph, pieces.at(-1)) && (content.length > 0 || !SPACERS.includes(style))) {
      pieces.push(paragraph);
    }
    const end = childOf(childOf(element, "w:pPr"), "w:sectPr");
    const next = end && sections[sections.indexOf(end) + 1];
    beginsPage = end !== undefined && attributeOf(source.xml, childOf(next, "w:type"), "w:val") !== "continuous";
  }
  return { head, pieces };
}

const textOf = (content: EditorNode[]): string => content.map(({ text = " " }) => text).join("");

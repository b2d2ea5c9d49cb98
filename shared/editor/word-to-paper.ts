/** Reads an ordinary Word document as a paper that can be edited, or says what in it the editor can't carry. */
import { strFromU8, unzipSync } from "fflate";
import { attributeOf, childOf, contentOf, decodeXmlText, descendantsOf, parseXml, type XmlElement } from "../xml";
import type { PaperSpec } from "./paper";
import { docToSections, type EditorNode } from "./to-sections";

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
  const body = childOf(childOf(parseXml(xml), "w:document"), "w:body");
  if (!body) return { ok: false, reasons: ["The file is damaged or no Word document."] };
  const lists = readLists(parts["word/numbering.xml"] ?? "", parts["word/styles.xml"] ?? "");
  const { head, blocks } = readBody({ xml, lists }, body);
  const reasons = obstacles(xml, body, parts, head.title);
  if (reasons.length > 0) return { ok: false, reasons };
  const sections = docToSections({ type: "doc", content: blocks });
  return { ok: true, paper: { ...(head.title && { title_block: head }), sections } };
}

const OBSTACLES: [reason: string, ...elements: string[]][] = [
  ["It has footnotes or endnotes.", "w:footnoteReference", "w:endnoteReference"],
  ["It has pictures, drawings or text boxes.", "w:drawing", "w:pict", "w:object"],
  [
    "It has tracked changes. Accept or reject them in Word first.",
    "w:ins",
    "w:del",
    "w:moveFrom",
    "w:moveTo",
    "w:rPrChange",
    "w:pPrChange",
  ],
  ["It has comments.", "w:commentReference"],
  ["It has formulas.", "m:oMath"],
  ["It has tables with merged cells.", "w:gridSpan", "w:vMerge"],
  ["It has symbols of a special font.", "w:sym"],
];

function obstacles(xml: string, body: XmlElement, parts: Record<string, string>, title = ""): string[] {
  const reasons = OBSTACLES.flatMap(([reason, ...names]) =>
    names.some((name) => xml.includes(`<${name}`) && descendantsOf(body, name).length > 0) ? [reason] : [],
  );
  const fields = descendantsOf(body, "w:instrText").map((field) => contentOf(xml, field));
  if (fields.some((text) => /^\s*(?:TOC|TOA|INDEX)\b/.test(text))) reasons.push("It has a table of contents.");
  if (descendantsOf(body, "w:tbl").some((table) => descendantsOf(table, "w:tbl").length > 0)) {
    reasons.push("It has tables inside tables.");
  }
  if (descendantsOf(body, "w:cols").some((columns) => Number(attributeOf(xml, columns, "w:num") ?? 1) > 1)) {
    reasons.push("Its text stands in columns.");
  }
  const raised = descendantsOf(body, "w:vertAlign").filter((each) => attributeOf(xml, each, "w:val") !== "baseline");
  if (raised.length > 0) reasons.push("It has raised or lowered letters.");
  // The editor's pages have a number and the title at their foot, and nothing at their head.
  const edges = Object.entries(parts).filter(([name]) => /header|footer/.test(name));
  const words = edges.map(([, part]) =>
    plainText(part)
      .replace(title, "")
      .replace(/\b(?:page|of)\b/gi, ""),
  );
  if (words.some((text) => /\p{L}/u.test(text))) reasons.push("It has a header or footer of its own.");
  const head = descendantsOf(body, "w:p")
    .slice(0, 25)
    .map((paragraph) => plainText(contentOf(xml, paragraph)));
  if (head.some((line) => /^IN THE\b.*\bCOURT\b/.test(line) || /^CASE\s+N(?:O|UMBER)\b/i.test(line.trim()))) {
    reasons.push("It's a court paper, whose caption would be lost. Ask Tolvo to rebuild it.");
  }
  return reasons;
}

const plainText = (xml: string) =>
  [...xml.matchAll(/<w:t(?: [^>]*)?>([^<]*)<\/w:t>/g)].map(([, text = ""]) => decodeXmlText(text)).join("");

type Lists = { isBulleted: (listId: string, level: string) => boolean; ofStyle: Map<string, string> };

function readLists(numbering: string, styles: string): Lists {
  const root = childOf(parseXml(numbering), "w:numbering");
  const valOf = (element: XmlElement | undefined) => attributeOf(numbering, element, "w:val") ?? "";
  const abstract = new Map(
    (root?.children ?? [])
      .filter(({ name }) => name === "w:abstractNum")
      .map((form) => [attributeOf(numbering, form, "w:abstractNumId"), form]),
  );
  const forms = new Map(
    (root?.children ?? [])
      .filter(({ name }) => name === "w:num")
      .map((list) => [attributeOf(numbering, list, "w:numId"), abstract.get(valOf(childOf(list, "w:abstractNumId")))]),
  );
  const ofStyle = new Map<string, string>();
  for (const style of descendantsOf(parseXml(styles) ?? EMPTY, "w:style")) {
    const numId = childOf(childOf(childOf(style, "w:pPr"), "w:numPr"), "w:numId");
    const id = attributeOf(styles, style, "w:styleId");
    if (numId && id) ofStyle.set(id, attributeOf(styles, numId, "w:val") ?? "");
  }
  return {
    ofStyle,
    isBulleted(listId, level) {
      const levels = forms.get(listId)?.children.filter(({ name }) => name === "w:lvl") ?? [];
      const own = levels.find((each) => attributeOf(numbering, each, "w:ilvl") === level);
      return valOf(childOf(own, "w:numFmt")) === "bullet";
    },
  };
}

const EMPTY: XmlElement = { name: "", start: 0, contentStart: 0, contentEnd: 0, end: 0, children: [] };

type Source = { xml: string; lists: Lists };

/** The lines above the text, by the styles that our own builder gives them. */
const HEAD_STYLES: Record<string, "banner" | "title" | "byline"> = {
  Banner: "banner",
  Title: "title",
  Byline: "byline",
};

function readBody(source: Source, body: XmlElement) {
  const blocks: EditorNode[] = [];
  const head: NonNullable<PaperSpec["title_block"]> = {};
  const add = (elements: readonly XmlElement[]) => {
    for (const element of elements) {
      if (element.name === "w:sdt") add(childOf(element, "w:sdtContent")?.children ?? []);
      else if (element.name === "w:tbl") blocks.push(readTable(source, element));
      else if (element.name === "w:p") {
        const paragraph = readParagraph(source, element);
        const place = blocks.length === 0 ? HEAD_STYLES[paragraph.style] : undefined;
        if (place && head[place] === undefined) head[place] = textOf(paragraph.content);
        else addParagraph(blocks, paragraph);
      }
    }
  };
  add(body.children);
  return { head, blocks };
}

const textOf = (content: EditorNode[]): string => content.map(({ text = " " }) => text).join("");

type Paragraph = {
  style: string;
  level?: number;
  textAlign?: string;
  list?: { type: "bulletList" | "orderedList"; level: number };
  breaksBefore: boolean;
  /** A page break parts the content. */
  content: EditorNode[];
};

function addParagraph(blocks: EditorNode[], { level, textAlign, list, breaksBefore, content }: Paragraph): void {
  if (breaksBefore) blocks.push({ type: "pageBreak" });
  const attrs = textAlign ? { textAlign } : undefined;
  const pieces: EditorNode[][] = [[]];
  for (const node of content) {
    if (node.type === "pageBreak") pieces.push([]);
    else pieces.at(-1)?.push(node);
  }
  pieces.forEach((piece, index) => {
    if (index > 0) blocks.push({ type: "pageBreak" });
    // A paragraph that held the break only.
    if (pieces.length > 1 && piece.length === 0) return;
    const paragraph: EditorNode = { type: "paragraph", ...(attrs && { attrs }), content: piece };
    if (list) addItem(blocks, list, paragraph);
    else blocks.push(level ? { type: "heading", attrs: { ...attrs, level }, content: piece } : paragraph);
  });
}

function addItem(blocks: EditorNode[], { type, level }: NonNullable<Paragraph["list"]>, paragraph: EditorNode): void {
  const last = blocks.at(-1);
  const lastItem =
    last?.type === type || (level > 0 && last?.type.endsWith("List")) ? last?.content?.at(-1) : undefined;
  if (level > 0 && lastItem?.content) addItem(lastItem.content, { type, level: level - 1 }, paragraph);
  else if (lastItem) last?.content?.push({ type: "listItem", content: [paragraph] });
  else blocks.push({ type, content: [{ type: "listItem", content: [paragraph] }] });
}

function readParagraph({ xml, lists }: Source, element: XmlElement): Paragraph {
  const properties = childOf(element, "w:pPr");
  const valOf = (name: string, from = properties) => attributeOf(xml, childOf(from, name), "w:val");
  const style = valOf("w:pStyle") ?? "";
  const heading = /^heading ?([1-6])$/i.exec(style)?.[1];
  const numbers = childOf(properties, "w:numPr");
  const listId = valOf("w:numId", numbers) ?? lists.ofStyle.get(style);
  const level = valOf("w:ilvl", numbers) ?? "0";
  const align = valOf("w:jc");
  const isList = listId !== undefined && listId !== "0" && !heading;
  return {
    style,
    ...(heading && { level: Number(heading) }),
    ...((align === "center" || align === "right") && { textAlign: align }),
    ...(align === "end" && { textAlign: "right" }),
    ...(isList && {
      list: { type: lists.isBulleted(listId, level) ? "bulletList" : "orderedList", level: Number(level) },
    }),
    breaksBefore: isOn(xml, childOf(properties, "w:pageBreakBefore")),
    content: element.children.flatMap((child) => readInline(xml, child)),
  };
}

const isOn = (xml: string, element: XmlElement | undefined): boolean =>
  element !== undefined && !/^(?:0|false|none|off)$/.test(attributeOf(xml, element, "w:val") ?? "");

const MARKS: [mark: string, element: string, style: RegExp][] = [
  ["bold", "w:b", /^Strong$/],
  ["italic", "w:i", /^Emphasis$/],
  ["underline", "w:u", /^$/],
  ["strike", "w:strike", /^$/],
];

function readInline(xml: string, element: XmlElement): EditorNode[] {
  if (element.name !== "w:r") {
    // Links, fields and controls stand around their text.
    const holds = /^w:(?:hyperlink|fldSimple|sdt|sdtContent|smartTag)$/.test(element.name);
    return holds ? element.children.flatMap((child) => readInline(xml, child)) : [];
  }
  const look = childOf(element, "w:rPr");
  if (isOn(xml, childOf(look, "w:vanish"))) return [];
  const style = attributeOf(xml, childOf(look, "w:rStyle"), "w:val") ?? "";
  const marks = MARKS.filter(([, name, named]) => isOn(xml, childOf(look, name)) || (style && named.test(style)));
  const text = (words: string): EditorNode[] =>
    words ? [{ type: "text", text: words, ...(marks.length > 0 && { marks: marks.map(([type]) => ({ type })) }) }] : [];
  return element.children.flatMap((child): EditorNode[] => {
    if (child.name === "w:t") return text(decodeXmlText(contentOf(xml, child)));
    if (child.name === "w:tab") return text("\t");
    if (child.name === "w:noBreakHyphen") return text("\u2011");
    if (child.name !== "w:br" && child.name !== "w:cr") return [];
    return [{ type: attributeOf(xml, child, "w:type") === "page" ? "pageBreak" : "hardBreak" }];
  });
}

function readTable(source: Source, table: XmlElement): EditorNode {
  const rows = table.children.filter(({ name }) => name === "w:tr");
  return {
    type: "table",
    content: rows.map((row) => ({
      type: "tableRow",
      content: row.children
        .filter(({ name }) => name === "w:tc")
        .map((cell) => ({
          type: "tableCell",
          content: cell.children
            .filter(({ name }) => name === "w:p")
            .map((paragraph) => ({ type: "paragraph", content: readParagraph(source, paragraph).content })),
        })),
    })),
  };
}

/** Opens the parts of Word files, and writes new ones, plain or on the firm's letterhead. */
import { strFromU8, strToU8, unzipSync, zipSync } from "fflate";
import { fillPlaceholders } from "../../../shared/word/fill-placeholders";
import { escapeXml } from "../../../shared/xml";

/** Far beyond any real paper. */
const MAX_TEXT_BYTES = 50 * 1024 * 1024;
const WORD_TYPE = "application/vnd.openxmlformats-officedocument.wordprocessingml";
export const DOCX_MIME = `${WORD_TYPE}.document`;

export type WordPart = { name: string; xml: string };

/** Says of each part whether it still fits in with those before it: a small file may hold any number of large ones. */
export function roomFor(bytes: number): (part: { originalSize: number }) => boolean {
  let room = bytes;
  return ({ originalSize }) => {
    room -= originalSize;
    return room >= 0;
  };
}

/** The parts of a Word file that hold text: the body first, then headers and footers. Undefined: no Word file. */
export function readWordParts(bytes: ArrayBuffer, withStyles = false): WordPart[] | undefined {
  const fits = roomFor(MAX_TEXT_BYTES);
  const wanted = withStyles ? /^word\/(?:document|styles)\.xml$/ : /^word\/(?:document|header\d*|footer\d*)\.xml$/;
  try {
    const files = unzipSync(new Uint8Array(bytes), {
      filter: (part) => wanted.test(part.name) && fits(part),
    });
    const parts = Object.entries(files).map(([path, content]) => ({
      name: path === "word/document.xml" ? "body" : path.replace(/^word\/|\d*\.xml$/g, ""),
      xml: strFromU8(content),
    }));
    const isBody = ({ name }: WordPart) => name === "body";
    return parts.some(isBody) ? parts.sort((a, b) => Number(isBody(b)) - Number(isBody(a))) : undefined;
  } catch {
    return undefined;
  }
}

export type Run = { text: string; isBold?: boolean; isItalic?: boolean; isCode?: boolean };
type Words = string | Run[];

export type Paragraph =
  | {
      text: Words;
      style?: "title" | "heading";
      bold?: boolean;
      /** How many steps from the margin. */
      indent?: number;
      /** Hangs before the words: the number or the dot of a list. */
      mark?: string;
    }
  | { rows: Words[][] };

/** A plain Word file, in the look of the firm's letters. */
export function writeWord(paragraphs: readonly Paragraph[]): ArrayBuffer {
  const main = "http://schemas.openxmlformats.org/wordprocessingml/2006/main";
  const packages = "http://schemas.openxmlformats.org/package/2006";
  const office = "http://schemas.openxmlformats.org/officeDocument/2006/relationships";
  const margins = '<w:pgMar w:top="1440" w:right="1440" w:bottom="1440" w:left="1440" w:header="720" w:footer="720"/>';
  const section = `<w:sectPr><w:pgSz w:w="12240" w:h="15840"/>${margins}</w:sectPr>`;
  const files = {
    "[Content_Types].xml": `<Types xmlns="${packages}/content-types"><Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/><Override PartName="/word/document.xml" ContentType="${WORD_TYPE}.document.main+xml"/><Override PartName="/word/styles.xml" ContentType="${WORD_TYPE}.styles+xml"/></Types>`,
    "_rels/.rels": `<Relationships xmlns="${packages}/relationships"><Relationship Id="r1" Type="${office}/officeDocument" Target="word/document.xml"/></Relationships>`,
    "word/_rels/document.xml.rels": `<Relationships xmlns="${packages}/relationships"><Relationship Id="r1" Type="${office}/styles" Target="styles.xml"/></Relationships>`,
    "word/styles.xml": `<w:styles xmlns:w="${main}"><w:docDefaults><w:rPrDefault><w:rPr><w:rFonts w:ascii="Times New Roman" w:hAnsi="Times New Roman"/><w:sz w:val="24"/></w:rPr></w:rPrDefault><w:pPrDefault><w:pPr><w:spacing w:after="160"/></w:pPr></w:pPrDefault></w:docDefaults>${style("Title", 32, "center")}${style("Heading1", 26, "left")}</w:styles>`,
    "word/document.xml": `<w:document xmlns:w="${main}"><w:body>${paragraphs.map(toXml).join("")}${section}</w:body></w:document>`,
  };
  const head = '<?xml version="1.0" encoding="UTF-8" standalone="yes"?>\n';
  const zipped = zipSync(Object.fromEntries(Object.entries(files).map(([name, xml]) => [name, strToU8(head + xml)])));
  return zipped.slice().buffer;
}

/** Puts the paragraphs on a firm's letterhead: its header, footer and margins stay, its model letter goes. */
export function writeOnLetterhead(
  letterhead: ArrayBuffer,
  paragraphs: readonly Paragraph[],
  values: Readonly<Record<string, string>>,
): ArrayBuffer {
  const files = unzipSync(new Uint8Array(letterhead));
  const rewrite = (name: string, change: (xml: string) => string) => {
    const content = files[name];
    if (content) files[name] = strToU8(change(strFromU8(content)));
  };
  for (const name of Object.keys(files)) {
    if (/^word\/(?:header|footer)\d*\.xml$/.test(name)) rewrite(name, (xml) => fillPlaceholders(xml, values));
    // Most model letters went to another client, whom their title or a colleague's comment may name.
    if (/^(?:word\/comments\w*|docProps\/core)\.xml$/.test(name)) rewrite(name, emptied);
  }
  rewrite("word/document.xml", (xml) => {
    const body = /<w:body\b[^>]*>/.exec(xml);
    const start = body ? body.index + body[0].length : 0;
    // The last section's settings name the header and footer; earlier ones go with the model letter.
    const settings = xml.lastIndexOf("<w:sectPr");
    const end = settings >= start ? settings : xml.lastIndexOf("</w:body>");
    return xml.slice(0, start) + paragraphs.map(toXml).join("") + xml.slice(end);
  });
  return zipSync(files).slice().buffer;
}

const emptied = (xml: string) => xml.replace(/<([\w:]+)((?:\s[^>]*)?)>[\s\S]*<\/\1>/, "<$1$2/>");

function style(id: string, halfPoints: number, align: string): string {
  const name = id === "Title" ? "Title" : "heading 1";
  return `<w:style w:type="paragraph" w:styleId="${id}"><w:name w:val="${name}"/><w:pPr><w:keepNext/><w:jc w:val="${align}"/></w:pPr><w:rPr><w:b/><w:sz w:val="${halfPoints}"/></w:rPr></w:style>`;
}

function toXml(paragraph: Paragraph): string {
  if ("rows" in paragraph) {
    const cell = (text: Words) => `<w:tc><w:tcPr><w:tcW w:w="0" w:type="auto"/></w:tcPr>${toXml({ text })}</w:tc>`;
    const rows = paragraph.rows.map((row) => `<w:tr>${row.map(cell).join("")}</w:tr>`);
    const borders = ["top", "left", "bottom", "right", "insideH", "insideV"].map(
      (side) => `<w:${side} w:val="single" w:sz="4" w:color="999999"/>`,
    );
    return `<w:tbl><w:tblPr><w:tblW w:w="5000" w:type="pct"/><w:tblBorders>${borders.join("")}</w:tblBorders></w:tblPr>${rows.join("")}</w:tbl>${toXml({ text: "" })}`;
  }
  const styleId = paragraph.style && (paragraph.style === "title" ? "Title" : "Heading1");
  const { text, mark, indent = 0 } = paragraph;
  const left = indent * INDENT;
  const place = left > 0 ? `<w:ind w:left="${left}"${mark ? ` w:hanging="${INDENT}"` : ""}/>` : "";
  // Lines that are set under each other, such as a signature with its date, stay on one page.
  const isWhole = typeof text === "string" && text.includes("\n");
  const look = (styleId ? `<w:pStyle w:val="${styleId}"/>` : "") + (isWhole ? "<w:keepLines/>" : "") + place;
  const runs = typeof text === "string" ? [{ text, isBold: paragraph.bold }] : text;
  const before = mark ? `<w:r><w:t>${escapeXml(mark)}</w:t><w:tab/></w:r>` : "";
  return `<w:p>${look && `<w:pPr>${look}</w:pPr>`}${before}${runs.map(runXml).join("")}</w:p>`;
}

/** Room for the number of a list, in twentieths of a point. */
const INDENT = 432;

function runXml({ text, isBold, isItalic, isCode }: Run): string {
  const font = isCode ? '<w:rFonts w:ascii="Courier New" w:hAnsi="Courier New" w:cs="Courier New"/>' : "";
  const look = `${font}${isBold ? "<w:b/>" : ""}${isItalic ? "<w:i/>" : ""}${isCode ? '<w:sz w:val="20"/>' : ""}`;
  const lines = text.split("\n").map((line) => `<w:t xml:space="preserve">${escapeXml(line)}</w:t>`);
  return `<w:r>${look && `<w:rPr>${look}</w:rPr>`}${lines.join("<w:br/>")}</w:r>`;
}

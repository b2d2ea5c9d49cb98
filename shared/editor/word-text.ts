/** Reads the paragraphs and tables of a Word file as blocks of the editor, and remembers what it had to leave out. */
import { attributeOf, childOf, contentOf, decodeXmlText, type XmlElement } from "../xml";
import type { EditorNode } from "./to-sections";
import type { Mark, Numbering } from "./word-numbering";
import { hasLines, roomAt, type WordStyles } from "./word-styles";

export type Source = {
  xml: string;
  styles: WordStyles;
  numbering: Numbering;
  /** How many characters were taken over, to be held against what the file has. */
  taken: number;
  /** What can't be carried, as sentences for the user. */
  problems: Set<string>;
};

export type Paragraph = {
  style: string;
  heading?: number;
  textAlign?: string;
  mark?: Mark;
  breaksBefore: boolean;
  /** It stands on the page on which the next one begins. */
  isKept: boolean;
  /** It is drawn in from both sides, as long quotations are. */
  isInset: boolean;
  /** A page break parts the content. */
  content: EditorNode[];
};

/** Links, fields and controls stand around their text, and around whole paragraphs, rows and cells. */
const WRAPPERS = new Set(
  "w:hyperlink w:fldSimple w:sdt w:sdtContent w:smartTag w:customXml w:bdo w:dir"
    .split(" ")
    .concat("mc:AlternateContent", "mc:Choice"),
);

/** The children of an element, those inside of wrappers as well. */
export const partsOf = (element: XmlElement): XmlElement[] =>
  element.children.flatMap((child) => (WRAPPERS.has(child.name) ? partsOf(child) : [child]));

export function readParagraph(source: Source, element: XmlElement): Paragraph {
  const { xml, styles, numbering } = source;
  const properties = childOf(element, "w:pPr");
  const valOf = (name: string, from = properties) => attributeOf(xml, childOf(from, name), "w:val");
  const style = valOf("w:pStyle") ?? "";
  const heading = styles.headingLevel(style);
  const numbers = childOf(properties, "w:numPr");
  const mark = numbering.next(style, valOf("w:numId", numbers), valOf("w:ilvl", numbers));
  if (mark && mark.label === undefined) source.problems.add("Its numbers are written out in words or signs.");
  const align = valOf("w:jc") ?? (heading ? undefined : styles.valueOf(style, "w:pPr", "w:jc"));
  const textAlign = align === "end" ? "right" : align;
  /** What the paragraph's style says of its words. A heading is bold by itself. */
  const byStyle = (name: string) =>
    (heading === undefined || name === "w:caps") && isYes(styles.valueOf(style, "w:rPr", name));
  return {
    // On a firm's letterhead our own styles have names of their own.
    style: style.replace(/^Tolvo(?=[A-Z])(?!Caption|Signature|Certificate|Service)/, ""),
    ...(heading && { heading }),
    ...((textAlign === "center" || textAlign === "right") && { textAlign }),
    ...(mark && { mark }),
    breaksBefore: isOn(xml, childOf(properties, "w:pageBreakBefore")),
    isKept: isOn(xml, childOf(properties, "w:keepNext")),
    isInset: (["left", "right"] as const).every(
      (side) => Number(roomAt(xml, properties, side) ?? styles.roomOf(style, side) ?? 0) >= INSET_TWIPS,
    ),
    content: partsOf(element).flatMap((child) => (child.name === "w:r" ? readRun(source, child, byStyle) : [])),
  };
}

/** A quarter of an inch: less is a matter of looks. */
const INSET_TWIPS = 360;

const isYes = (value: string | undefined) => value !== undefined && !/^(?:0|false|none|off)$/.test(value);
const isOn = (xml: string, element: XmlElement | undefined) =>
  element !== undefined && isYes(attributeOf(xml, element, "w:val") ?? "1");

const MARKS: [mark: string, elements: string[], style: RegExp][] = [
  ["bold", ["w:b"], /^Strong$/],
  ["italic", ["w:i"], /^Emphasis$/],
  ["underline", ["w:u"], /^$/],
  ["strike", ["w:strike", "w:dstrike"], /^$/],
];

/** They stand among a run's text and show nothing themselves. */
const SILENT = new Set("w:rPr w:softHyphen w:lastRenderedPageBreak w:fldChar w:instrText w:proofErr".split(" "));

function readRun(source: Source, run: XmlElement, byStyle: (name: string) => boolean): EditorNode[] {
  const { xml, styles } = source;
  const look = childOf(run, "w:rPr");
  const isHidden = isOn(xml, childOf(look, "w:vanish"));
  const style = attributeOf(xml, childOf(look, "w:rStyle"), "w:val") ?? "";
  /** The run's own word counts before that of its style, and this before the paragraph's. */
  const has = (name: string): boolean => {
    const own = childOf(look, name);
    if (own) return isOn(xml, own);
    // The line below a link is no emphasis.
    const said = name === "w:u" ? undefined : styles.valueOf(style, "w:rPr", name);
    return said === undefined ? byStyle(name) : isYes(said);
  };
  const isCapital = has("w:caps");
  const marks = MARKS.filter(([, names, named]) => names.some(has) || (style && named.test(style)));
  const text = (words: string): EditorNode[] =>
    words ? [{ type: "text", text: words, ...(marks.length > 0 && { marks: marks.map(([type]) => ({ type })) }) }] : [];
  return run.children.flatMap((child): EditorNode[] => {
    if (SILENT.has(child.name)) return [];
    if (isHidden) {
      source.problems.add("It has hidden text.");
      return [];
    }
    switch (child.name) {
      case "w:t": {
        const words = decodeXmlText(contentOf(xml, child));
        source.taken += words.length;
        return text(isCapital ? words.toUpperCase() : words);
      }
      case "w:tab":
      case "w:ptab":
        return text("\t");
      case "w:noBreakHyphen":
        return text("\u2011");
      case "w:cr":
        return [{ type: "hardBreak" }];
      case "w:br": {
        // In text without columns, the next column is on the next page.
        const isPage = /^(?:page|column)$/.test(attributeOf(xml, child, "w:type") ?? "");
        return [{ type: isPage ? "pageBreak" : "hardBreak" }];
      }
      default:
        source.problems.add(UNKNOWN);
        return [];
    }
  });
}

/** For all that has no name a lawyer would know. */
export const UNKNOWN = "Some of its text or signs can't be carried into the editor.";

export function readTable(source: Source, table: XmlElement): EditorNode {
  const { xml, styles } = source;
  const properties = childOf(table, "w:tblPr");
  const style = attributeOf(xml, childOf(properties, "w:tblStyle"), "w:val") ?? "";
  // The table's own word counts more than that of its style.
  const isLined = hasLines(xml, table) || (!childOf(properties, "w:tblBorders") && styles.hasTableLines(style));
  const named = (element: XmlElement, name: string) => partsOf(element).filter((part) => part.name === name);
  const rows = named(table, "w:tr").map((row, index) => ({
    type: "tableRow",
    content: named(row, "w:tc").map((cell) => ({
      type: "tableCell",
      content: named(cell, "w:p").map((paragraph) => {
        const { mark, content } = readParagraph(source, paragraph);
        // The first row is the table's head, whose words are bold by themselves.
        const isHead = index === 0 && isLined;
        return { type: "paragraph", content: withMark(mark, isHead ? content.map(withoutBold) : content) };
      }),
    })),
  }));
  if (new Set(rows.map(({ content }) => content.length)).size > 1) source.problems.add(MERGED);
  return { type: "table", ...(!isLined && { attrs: unlinedOf(xml, table) }), content: rows };
}

/** Its columns are where somebody has put them: what it says tells nothing of them. */
function unlinedOf(xml: string, table: XmlElement) {
  const columns = childOf(table, "w:tblGrid")?.children ?? [];
  const docxWidths = columns.map((column) => Number(attributeOf(xml, column, "w:w")));
  const isKnown = docxWidths.length > 0 && docxWidths.every((width) => width > 0);
  return { unlined: true, ...(isKnown && { docxWidths }) };
}

export const withoutBold = ({ marks, ...node }: EditorNode): EditorNode => {
  const others = marks?.filter(({ type }) => type !== "bold") ?? [];
  return { ...node, ...(others.length > 0 && { marks: others }) };
};

export const MERGED = "It has tables with merged cells.";

/** The mark that Word draws becomes text where the editor has no list for it. */
export const withMark = (mark: Mark | undefined, content: EditorNode[]): EditorNode[] =>
  mark?.label ? [{ type: "text", text: `${mark.label} ` }, ...content] : content;

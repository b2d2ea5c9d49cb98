/** The body of a Word file as blocks of the editor, each with the place in the XML that it stands for. */
import { isOn, readParagraph, type WordParagraph } from "../word/paragraphs";
import { attributeOf, childOf, contentOf, type XmlElement } from "../xml";
import type { EditorNode } from "./to-sections";
import type { CellLook, ParagraphLook } from "./word-look";
import type { Numbering, NumberPlace } from "./word-numbering";
import { MERGED, plainText, UNKNOWN } from "./word-obstacles";
import { type Looks, readLooks } from "./word-shown";
import { hasLines, type WordStyles } from "./word-styles";
import { readTableLooks } from "./word-table-looks";

/** One paragraph of the file. Its node has all its letters in their order; a page break inside is "\f". */
export type WordLine = { node: EditorNode; paragraph: WordParagraph };
/**
 * `lines` has the paragraphs that stand in the cell itself or in wrappers there. Those of a table
 * inside the cell are not among them.
 */
export type WordCell = { element: XmlElement; look?: CellLook | undefined; lines: WordLine[] };
export type WordRow = { element: XmlElement; cells: WordCell[] };
/**
 * The nodes of `rows` are the same objects that stand in `node.content`, so a change to a cell's
 * line shows in both.
 */
export type WordTable = { node: EditorNode; element: XmlElement; rows: WordRow[] };
/** What our builder made of a record, such as a caption: several paragraphs and tables. */
export type WordRecord = { node: EditorNode; start: number; end: number };
export type WordBlock = WordLine | WordTable | WordRecord;

export type WordBody = {
  blocks: WordBlock[];
  /** How many characters were taken over, to be held against what the file has. */
  taken: number;
  /** What can't be carried, as sentences for the user. */
  problems: Set<string>;
};

/** What paragraphs, rows and cells may stand in. */
const WRAPPERS = new Set("w:sdt w:sdtContent w:smartTag w:customXml mc:AlternateContent mc:Choice".split(" "));

/** The children of an element, those inside of wrappers as well. */
export const partsOf = (element: XmlElement): XmlElement[] =>
  element.children.flatMap((child) => (WRAPPERS.has(child.name) ? partsOf(child) : [child]));

/**
 * A record has neither `rows` nor `paragraph`, so both of these guards turn it down. A new kind of
 * block must not take either key.
 */
export const isTable = (block: WordBlock): block is WordTable => "rows" in block;
export const isLine = (block: WordBlock): block is WordLine => "paragraph" in block;

/** They stand among a run's text and show nothing themselves. */
const SILENT = new Set(
  "w:softHyphen w:lastRenderedPageBreak w:fldChar w:instrText w:proofErr w:bookmarkStart w:bookmarkEnd w:r w:hyperlink"
    .split(" ")
    .concat("w:permStart w:permEnd w:sdt w:sdtContent w:smartTag w:customXml w:fldSimple w:bdo w:dir".split(" ")),
);

/**
 * Goes through the body once, in the file's order, and asks `recordAt` about each paragraph and
 * table before reading it. The functions inside share `result` and `told`, so words and problems
 * found in cells are added to the same totals as those of the body.
 */
export function readBody(
  xml: string,
  body: XmlElement,
  { styles, numbering }: { styles: WordStyles; numbering: Numbering },
  recordAt: (element: XmlElement) => WordRecord | "more of it" | undefined = () => undefined,
): WordBody {
  const looks = readLooks(xml, styles, numbering);
  const lookOfTable = readTableLooks(xml, styles, numbering);
  const result: WordBody = { blocks: [], taken: 0, problems: new Set() };
  // For each list, the levels at which an item has already stood. It holds for the whole body,
  // table cells included.
  const told = new Map<string, Set<number>>();
  for (const element of partsOf(body)) {
    if (element.name !== "w:tbl" && element.name !== "w:p") continue;
    const record = recordAt(element);
    // `readLine` never sees what belongs to a record, so its letters are counted here, also for
    // the elements that yield no block. A caption of two paragraphs with 7 letters each adds 14 to
    // `taken` and one block.
    if (record) result.taken += plainText(contentOf(xml, element)).length;
    if (record === "more of it") continue;
    result.blocks.push(record ?? (element.name === "w:tbl" ? readTable(element) : readLine(element, looks)));
  }
  // This has to wait until all lines are read, as the room below a paragraph depends on the one
  // that follows. The looks are changed in place, inside nodes that are already in `blocks`.
  closeRanks(result.blocks.filter(isLine), xml, styles);
  return result;

  function readLine(element: XmlElement, looks: Looks): WordLine {
    const paragraph = readParagraph(xml, element);
    const properties = childOf(element, "w:pPr");
    const valOf = (name: string, from = properties) => attributeOf(xml, childOf(from, name), "w:val");
    const style = valOf("w:pStyle") ?? "";
    const heading = styles.headingLevel(style) ?? 0;
    const numbers = childOf(properties, "w:numPr");
    const place = numbering.placeOf(style, valOf("w:numId", numbers), valOf("w:ilvl", numbers));
    const mark = numbering.next(style, valOf("w:numId", numbers), valOf("w:ilvl", numbers));
    if (mark && mark.label === undefined) result.problems.add("Its numbers are written out in words or signs.");
    const look = looks.paragraph(properties, heading, place && withoutTold(place));
    const align = styles.first(style, "w:pPr", "w:jc", (from, jc) => attributeOf(from, jc, "w:val"));
    // The paragraph's own word goes before that of its style. "end" becomes "right"; anything but
    // "center" and "right", such as "both", sets no `textAlign`.
    const textAlign = (valOf("w:jc") ?? align ?? "").replace("end", "right");
    const attrs = {
      ...(heading && { level: heading }),
      ...((textAlign === "center" || textAlign === "right") && { textAlign }),
      look,
    };
    const content = readWords(paragraph, look, looks);
    return {
      node: { type: heading ? "heading" : "paragraph", attrs, ...(content.length > 0 && { content }) },
      paragraph,
    };
  }

  /** A long paper has thousands of items, and each would tell the whole list. */
  function withoutTold(place: NumberPlace): NumberPlace {
    // The item's own level is kept each time, and so is a level above it at which no item has
    // stood yet. After an item at level 0, one at level 1 gets `[null, own]`. If a list starts at
    // level 2, all three levels stay, and they stay for the next item there too.
    const own = place.levels.length - 1;
    const known = told.get(place.list) ?? new Set();
    told.set(place.list, known.add(own));
    return { ...place, levels: place.levels.map((level, at) => (at === own || !known.has(at) ? level : null)) };
  }

  function readWords({ pieces }: WordParagraph, look: ParagraphLook, { words }: Looks): EditorNode[] {
    const content: EditorNode[] = [];
    for (const { element, text, inside } of pieces) {
      const run = inside.at(-1);
      // A piece without text makes no node. An element that isn't known to be silent is reported,
      // but an empty `w:t` is harmless.
      if (text === "") {
        if (!SILENT.has(element.name) && element.name !== "w:t") result.problems.add(UNKNOWN);
        continue;
      }
      // Hidden words are reported and still taken over.
      if (isOn(xml, childOf(childOf(run, "w:rPr"), "w:vanish"))) result.problems.add("It has hidden text.");
      // Only letters from `w:t` count. A line break goes into the content without adding to
      // `taken`.
      if (element.name === "w:t") result.taken += text.length;
      if (text === "\n") content.push({ type: "hardBreak" });
      else addWords(content, text, words(run, look));
    }
    return content;
  }

  function readTable(element: XmlElement): WordTable {
    const properties = childOf(element, "w:tblPr");
    const style = attributeOf(xml, childOf(properties, "w:tblStyle"), "w:val") ?? "";
    // The table's own word counts more than that of its style.
    const isLined = hasLines(xml, element) || (!childOf(properties, "w:tblBorders") && styles.hasTableLines(style));
    const named = (from: XmlElement, name: string) => partsOf(from).filter((part) => part.name === name);
    const rowElements = named(element, "w:tr");
    const { room, looksAt } = lookOfTable(properties, rowElements.length);
    const rows = rowElements.map((row, index) => ({
      element: row,
      cells: named(row, "w:tc").map((cell, at, { length }) => {
        const inCell = looksAt(index, at, length);
        return {
          element: cell,
          look: inCell.cell(childOf(cell, "w:tcPr")),
          lines: named(cell, "w:p").map((line) => readLine(line, inCell)),
        };
      }),
    }));
    // Rows with 3, 3 and 2 cells give the set {3, 2}, which is reported. A table without rows
    // gives an empty set and passes.
    if (new Set(rows.map(({ cells }) => cells.length)).size > 1) result.problems.add(MERGED);
    // Each cell is closed up by itself: its last paragraph has no follower, whatever the next cell
    // begins with.
    for (const { cells } of rows) for (const { lines } of cells) closeRanks(lines, xml, styles);
    const columns = childOf(element, "w:tblGrid")?.children ?? [];
    const docxWidths = columns.map((column) => Number(attributeOf(xml, column, "w:w")));
    // One column without a usable width drops the whole list: a missing `w:w` becomes NaN, which
    // is not above 0.
    const isKnown = docxWidths.length > 0 && docxWidths.every((width) => width > 0);
    const look = { ...(isLined && { grid: true }), ...(room && { room }) };
    const attrs = { look, ...(!isLined && { unlined: true }), ...(isKnown && { docxWidths }) };
    const content = rows.map(({ cells }) => ({
      type: "tableRow",
      content: cells.map(({ look, lines }) => ({
        type: "tableCell",
        ...(look && { attrs: { look } }),
        content: lines.map(({ node }) => node),
      })),
    }));
    return { node: { type: "table", attrs, content }, element, rows };
  }
}

function addWords(content: EditorNode[], text: string, marks: NonNullable<EditorNode["marks"]>): void {
  const last = content.at(-1);
  // No marks are `undefined` here, as on a node without them, so unmarked "Hel" and "lo" become
  // one node "Hello". A hard break has no `text`, so words behind it begin a new node.
  const own = marks.length > 0 ? marks : undefined;
  // Marks that look the same are one and the same list.
  if (last?.text !== undefined && last.marks === own) last.text += text;
  else content.push({ type: "text", text, ...(own && { marks: own }) });
}

/**
 * Hands out the node's own look, not a copy; `closeRanks` relies on that when it deletes from it.
 */
const lookOf = ({ attrs }: EditorNode) => attrs?.look as ParagraphLook;

/** Between paragraphs of one style that say so, there is no room. */
function closeRanks(lines: readonly WordLine[], xml: string, styles: WordStyles): void {
  const isClose = ({ node, paragraph }: WordLine) => {
    // If the paragraph has the element itself, that decides, even when it says no. The style is
    // asked only without it.
    const own = childOf(childOf(paragraph.element, "w:pPr"), "w:contextualSpacing");
    const { style = "" } = lookOf(node);
    return own ? isOn(xml, own) : styles.first(style, "w:pPr", "w:contextualSpacing", isOn);
  };
  lines.forEach((line, index) => {
    const follower = lines[index + 1];
    if (!follower) return;
    const [look, next] = [line, follower].map(({ node }) => lookOf(node)) as [ParagraphLook, ParagraphLook];
    // Two paragraphs that both name no style count as being of one style.
    if (look.style !== next.style) return;
    // Each side gives up only its own room. With 8 below the first and 6 above the second, and
    // only the first being close, the 8 goes and the 6 stays.
    if (look.after && isClose(line)) delete look.after;
    if (next.before && isClose(follower)) delete next.before;
  });
}

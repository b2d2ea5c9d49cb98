/**
 * Puts the paragraphs of a Word file that our builder made together as it knows them: title, lists, headings, quotations.
 * So a paper that somebody has changed in Word can be built and compared like the one that it was.
 */
import { isOn } from "../word/paragraphs";
import { attributeOf, childOf, type XmlElement } from "../xml";
import { inline } from "./from-sections";
import { headerLine, type PaperSpec } from "./paper";
import { type Paragraph, type Piece, toBlocks, withMark, withoutBold } from "./paragraphs-to-blocks";
import { type EditorNode, lineText } from "./to-sections";
import { isLine, isTable, type WordLine, type WordRow, type WordTable } from "./word-blocks";
import type { WordFile } from "./word-file";
import { letterLines } from "./word-letters";
import type { ParagraphLook } from "./word-look";
import { countNumbers } from "./word-numbering";
import { PAGE_SIGN } from "./word-page-breaks";

/** The lines above the text, by the styles that our own builder gives them. */
const HEAD_STYLES: Record<string, "banner" | "title" | "byline"> = {
  Banner: "banner",
  Title: "title",
  Byline: "byline",
};

/** Lines without words that our builder sets for their height only. */
const SPACERS = ["TableText", "CourtFirstPageSpace"];

export function ownBlocks(file: WordFile, sections: readonly XmlElement[], spec: PaperSpec) {
  const { xml } = file;
  const lines = letterLines(file, spec.letter === true);
  const head: NonNullable<PaperSpec["title_block"]> = {};
  const pieces: Piece[] = [];
  const count = countNumbers();
  let beginsPage = false;
  for (const block of file.blocks) {
    if (!isLine(block)) {
      if (beginsPage) pieces.push({ block: { type: "pageBreak" } });
      beginsPage = false;
      pieces.push({ block: isTable(block) ? ownTable(block) : block.node });
      continue;
    }
    const { element } = block.paragraph;
    const read = ownParagraph(block);
    const paragraph: Paragraph = { ...read, breaksBefore: read.breaksBefore || beginsPage };
    const { style, content } = paragraph;
    const place = pieces.length === 0 ? HEAD_STYLES[style] : undefined;
    if (place && head[place] === undefined) head[place] = wordsOf(content);
    else if (style === "HeaderLine" && pieces.length === 0) {
      head.lines = [...(head.lines ?? []), headerLine(lineText(content))];
    } else if (!lines.take(element, paragraph, pieces.at(-1)) && (content.length > 0 || !SPACERS.includes(style))) {
      pieces.push(paragraph);
    }
    const end = childOf(childOf(element, "w:pPr"), "w:sectPr");
    const next = end && sections[sections.indexOf(end) + 1];
    beginsPage = end !== undefined && attributeOf(xml, childOf(next, "w:type"), "w:val") !== "continuous";
  }
  return { head, isLetter: lines.isLetter(), blocks: toBlocks(pieces, spec.court_record !== undefined) };

  function ownParagraph({ node, paragraph }: WordLine): Paragraph {
    const properties = childOf(paragraph.element, "w:pPr");
    const { left = 0, right = 0, first = 0, newPage, number } = lookOf(node);
    const heading = node.type === "heading" ? Number(node.attrs?.level) : undefined;
    const mark = number && count(number);
    // A style only says how headings are aligned.
    const isByStyle = childOf(properties, "w:jc") === undefined && heading !== undefined;
    const textAlign = isByStyle ? undefined : node.attrs?.textAlign;
    return {
      style: styleOf(node),
      ...(heading && { heading }),
      ...(textAlign ? { textAlign: String(textAlign) } : {}),
      ...(mark && { mark }),
      breaksBefore: newPage === true,
      isKept: isOn(xml, childOf(properties, "w:keepNext")),
      isInset: left >= INSET_PT && right >= INSET_PT,
      content: inColumn((node.content ?? []).flatMap(plainWords), first < 0),
    };
  }

  function ownTable({ node, rows }: WordTable): EditorNode {
    const isLined = node.attrs?.unlined !== true;
    const isHeadless = isLined && isWithoutHead(rows[0]);
    const content = rows.map(({ cells }, index) => ({
      type: "tableRow",
      content: cells.map((cell) => ({
        type: "tableCell",
        content: cell.lines.map((line) => {
          const { mark, content: words } = ownParagraph(line);
          // The first row is the table's head, whose words are bold by themselves.
          return {
            type: "paragraph",
            content: withMark(mark, index === 0 && isLined && !isHeadless ? words.map(withoutBold) : words),
          };
        }),
      })),
    }));
    if (isHeadless) {
      content.unshift({
        type: "tableRow",
        content: (content[0]?.content ?? []).map(() => ({ type: "tableCell", content: [] })),
      });
    }
    const { look: _, docxWidths, ...attrs } = node.attrs ?? {};
    const widths = isLined ? givenWidths(content[0]?.content ?? []) : docxWidths;
    const kept = { ...(isLined ? {} : attrs), ...(widths ? { docxWidths: widths } : {}) };
    return { type: "table", ...(Object.keys(kept).length > 0 && { attrs: kept }), content };
  }

  /** Most tables are as wide as their words want it. What a paper was told of its columns, it goes on knowing by their heads. */
  function givenWidths(head: readonly EditorNode[]): number[] | undefined {
    const names = head.map(({ content = [] }) => wordsOf(content.flatMap((line) => line.content ?? [])));
    const isSame = (headers: readonly string[]) =>
      headers.length === names.length && headers.every((header, column) => wordsOf(inline(header)) === names[column]);
    return spec.sections.find(({ table }) => table?.widths && isSame(table.headers))?.table?.widths;
  }

  /** Our own tables say which row is their head. Somebody who adds one in Word seldom does: there it is the first. */
  function isWithoutHead(first: WordRow | undefined): boolean {
    const isOwn = first?.cells.every(({ lines }) => lines.every((line) => styleOf(line.node) === "TableText"));
    return isOwn === true && !isOn(xml, childOf(childOf(first?.element, "w:trPr"), "w:tblHeader"));
  }
}

const lookOf = ({ attrs }: EditorNode) => (attrs?.look ?? {}) as Partial<ParagraphLook>;

/** On a firm's letterhead our own styles have names of their own. */
const styleOf = (node: EditorNode): string =>
  (lookOf(node).style ?? "").replace(/^Tolvo(?=[A-Z])(?!Caption|Signature|Certificate|Service)/, "");

/** A quarter of an inch: less is a matter of looks. */
const INSET_PT = 18;

const wordsOf = (content: EditorNode[]): string => content.map(({ text = " " }) => text).join("");

/**
 * Below "Re:" the further lines of the subject begin at its tab. In the file their indent says so, here a tab of their
 * own.
 */
function inColumn(content: EditorNode[], isHanging: boolean): EditorNode[] {
  const isLabelled = isHanging && content.some(({ text }) => text?.includes("\t"));
  if (!isLabelled) return content;
  return content.flatMap((node, at) => {
    const isBroken = node.type === "hardBreak" && !content[at + 1]?.text?.startsWith("\t");
    return isBroken ? [node, { type: "text", text: "\t" }] : [node];
  });
}

/** Sections know four marks, and page breaks as blocks. */
function plainWords({ text, marks, ...node }: EditorNode): EditorNode[] {
  if (text === undefined) return [node];
  const own = marks?.filter(({ type }) => type !== "textLook" && type !== "linkText") ?? [];
  return text
    .split(PAGE_SIGN)
    .flatMap((part, index): EditorNode[] => [
      ...(index > 0 ? [{ type: "pageBreak" }] : []),
      ...(part ? [{ ...node, text: part, ...(own.length > 0 && { marks: own }) }] : []),
    ]);
}

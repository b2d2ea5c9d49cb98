/** Makes blocks of the paragraphs that a Word file holds one after the other: lists, quotations, captions of tables. */
import type { EditorNode } from "./to-sections";
import { isListed, type Mark } from "./word-numbering";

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
export type Piece = Paragraph | { block: EditorNode };

/** `runsThrough`: numbered paragraphs have one count in the whole paper, as in those for a court. */
export function toBlocks(pieces: readonly Piece[], runsThrough: boolean): EditorNode[] {
  const blocks: EditorNode[] = [];
  let counted = 0;
  let lastListId = "";
  /** The first piece of each list of the file, and how far it is counted. */
  const counts = new Map<string, { first: EditorNode; number: number }>();

  for (const [index, piece] of pieces.entries()) {
    const next = pieces[index + 1];
    const isAboveTable = next && "block" in next && next.block.type === "table";
    if ("block" in piece) blocks.push(piece.block);
    else if (isAboveTable && isTableCaption(piece)) blocks.push(captionOf(piece));
    else addParagraph(piece);
  }
  return blocks;

  function addParagraph({ style, heading, textAlign, mark, breaksBefore, isInset, content }: Paragraph): void {
    if (breaksBefore) blocks.push({ type: "pageBreak" });
    const attrs = textAlign ? { textAlign } : undefined;
    const parts: EditorNode[][] = [[]];
    for (const node of content) {
      if (node.type === "pageBreak") parts.push([]);
      else parts.at(-1)?.push(node);
    }
    // Its mark stands where its text begins.
    let open = mark;
    parts.forEach((part, index) => {
      if (index > 0) blocks.push({ type: "pageBreak" });
      // A paragraph that held the break only.
      if (parts.length > 1 && part.length === 0) return;
      const own = open;
      open = undefined;
      const text: EditorNode = { type: "paragraph", ...(attrs && { attrs }), content: withMark(own, part) };
      if (heading) blocks.push({ ...text, type: "heading", attrs: { ...attrs, level: heading } });
      else if (own && isListed(own, goesOn(own), runsThrough ? counted + 1 : undefined)) addItem(own, part);
      else if ((isInset || /^(?:Quote|IntenseQuote|BlockText)$/.test(style)) && !textAlign && part.length > 0) {
        blocks.push({ type: "blockquote", content: [text] });
      } else blocks.push(text);
    });
  }

  /** The number of another list, such as that of a heading, is none of its items. */
  function goesOn({ isBullet, listId }: Mark): boolean {
    return isList(blocks.at(-1)) && (isBullet || listId === lastListId);
  }

  /** An item of a list inside a list is a line of the outer item: the paper has no other place for it. */
  function addItem(mark: Mark, content: EditorNode[]): void {
    const last = blocks.at(-1);
    const outer = mark.level > 0 && goesOn(mark) ? last?.content?.at(-1) : undefined;
    if (outer) return void outer.content?.push({ type: "paragraph", content: withMark(mark, content) });
    lastListId = mark.listId;
    const item: EditorNode = { type: "listItem", content: [{ type: "paragraph", content }] };
    const type = mark.isBullet ? "bulletList" : "orderedList";
    const number = mark.isBullet ? 1 : Number.parseInt(mark.label ?? "", 10);
    const isNext = mark.isBullet || runsThrough || number === counted + 1;
    if (!mark.isBullet) counted = number;
    const isSameList = last?.type === type && isNext;
    const list: EditorNode = isSameList ? last : { type, content: [] };
    list.content?.push(item);
    if (!isSameList) blocks.push(list);
    if (!mark.isBullet && !runsThrough) count(list, mark.listId, number);
  }

  /** Pieces of one list, between which other text stands, have a common count. */
  function count(list: EditorNode, listId: string, number: number): void {
    const { first, number: last } = counts.get(listId) ?? { first: list, number: 0 };
    const goesOn = number === last + 1;
    counts.set(listId, { first: goesOn ? first : list, number });
    if (list.content?.length !== 1) return;
    if (goesOn && first !== list) for (const each of [first, list]) each.attrs = { ...each.attrs, count: listId };
    else if (number > 1) list.attrs = { start: number };
  }
}

const isList = (block: EditorNode | undefined) => block?.type === "bulletList" || block?.type === "orderedList";

const isBold = ({ marks = [] }: EditorNode) => marks.some(({ type }) => type === "bold");

/** A bold line that is kept on the page of the table below it. */
const isTableCaption = ({ isKept, heading, mark, textAlign, breaksBefore, content }: Paragraph): boolean =>
  isKept && !heading && !mark && !textAlign && !breaksBefore && content.length > 0 && content.every(isBold);

const captionOf = ({ content }: Paragraph): EditorNode => ({
  type: "paragraph",
  attrs: { tableCaption: true },
  content: content.map(withoutBold),
});

export const withoutBold = ({ marks, ...node }: EditorNode): EditorNode => {
  const others = marks?.filter(({ type }) => type !== "bold") ?? [];
  return { ...node, ...(others.length > 0 && { marks: others }) };
};

/** The mark that Word draws becomes text where the editor has no list for it. */
export const withMark = (mark: Mark | undefined, content: EditorNode[]): EditorNode[] =>
  mark?.label ? [{ type: "text", text: `${mark.label} ` }, ...content] : content;

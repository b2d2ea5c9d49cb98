/** The editor's document as a Word file has it: one block for each paragraph or table, without what nobody has taken up. */
import { isRecord } from "../../is-record";
import type { FieldItem } from "../records";
import { type EditorNode, isPendingInsert, isProposedText } from "../to-sections";
import { hideBreaks } from "../word-page-breaks";

/** What the editor says by blocks around a paragraph, and the file by the paragraph's own properties. */
export type Surroundings = {
  listed?: {
    isBullet: boolean;
    level: number;
    /** Which of the paper's lists it is in. */
    list: number;
    start: number;
  };
  quoted?: true;
};

/** The document as it is saved: proposals that nobody has decided on are no part of it. */
export function withoutProposals(node: EditorNode): EditorNode {
  const { content, marks, attrs, ...rest } = node;
  const kept = content?.filter((child) => !isPendingInsert(child) && !isProposedText(child)).map(withoutProposals);
  const ownMarks = marks
    ?.filter(({ type }) => type !== "suggestionDelete")
    .map(({ type, attrs: details }) => ({ type, ...(details && said(details)) }));
  return {
    ...rest,
    ...said(attrs),
    ...(kept && kept.length > 0 && { content: joined(kept) }),
    ...(ownMarks && ownMarks.length > 0 && { marks: ownMarks }),
  };
}

/** Without what says nothing: a long paper has thousands of blocks. */
function said(attrs: Record<string, unknown> = {}): { attrs?: Record<string, unknown> } {
  const found = Object.entries(attrs).filter(
    ([name, value]) => value !== null && value !== false && name !== "suggestion" && name !== "suggestionId",
  );
  return found.length > 0 ? { attrs: Object.fromEntries(found) } : {};
}

/** Words of one look that a proposal had parted. */
function joined(nodes: EditorNode[]): EditorNode[] {
  const found: EditorNode[] = [];
  for (const node of nodes) {
    const last = found.at(-1);
    const isSame = last?.text !== undefined && node.text !== undefined && sameMarks(last, node);
    if (isSame) found[found.length - 1] = { ...last, text: `${last.text}${node.text}` };
    else found.push(node);
  }
  return found;
}

const sameMarks = (one: EditorNode, other: EditorNode) =>
  JSON.stringify(one.marks ?? []) === JSON.stringify(other.marks ?? []);

export function flatBlocks(doc: EditorNode): EditorNode[] {
  let lists = 0;
  const counts = new Map<unknown, number>();
  return hideBreaks((withoutProposals(doc).content ?? []).flatMap((block) => flat(block, {}))).map(withFlatCells);

  function flat(block: EditorNode, around: Surroundings): EditorNode[] {
    const { type, attrs = {}, content = [] } = block;
    switch (type) {
      case "meta":
        return flat({ type: "paragraph", content }, around);
      case "blockquote":
        return content.flatMap((child) => flat(child, { ...around, quoted: true }));
      case "bulletList":
      case "orderedList": {
        const level = around.listed ? around.listed.level + 1 : 0;
        const list = counts.get(attrs.count) ?? ++lists;
        if (attrs.count) counts.set(attrs.count, list);
        const listed = { isBullet: type === "bulletList", level, list, start: Number(attrs.start ?? 1) };
        return content.flatMap((item) =>
          (item.content ?? []).flatMap((child, index) =>
            // Only the first paragraph of an item has its mark.
            flat(child, index === 0 || child.type !== "paragraph" ? { ...around, listed } : withoutMark(around)),
          ),
        );
      }
      case "fieldGrid":
        return ((attrs.items ?? []) as FieldItem[]).map(({ label, value }) => line(`${label}: ${value || BLANK}`));
      case "checkboxGroup":
        return [
          ...(attrs.label ? [line(String(attrs.label))] : []),
          ...((attrs.options ?? []) as string[]).map((option) => line(`☐ ${option}`)),
        ];
      case "paragraph":
        return [Object.keys(around).length > 0 ? { ...block, attrs: { ...attrs, ...asLook(attrs, around) } } : block];
      default:
        return [block];
    }
  }

  function withFlatCells(block: EditorNode): EditorNode {
    if (block.type !== "table") return block;
    const rows = (block.content ?? []).map((row) => ({
      ...row,
      content: (row.content ?? []).map((cell) => ({
        ...cell,
        // Whether a cell is in the table's head is no more than a matter of looks here.
        type: "tableCell",
        content: hideBreaks((cell.content ?? []).flatMap((child) => flat(child, {}))),
      })),
    }));
    return { ...block, content: rows };
  }
}

const withoutMark = ({ listed: _, ...around }: Surroundings): Surroundings => around;

/** The look is the only thing that a paragraph may carry freely. */
const asLook = ({ look }: Record<string, unknown>, around: Surroundings) => ({
  look: { ...(isRecord(look) ? look : { of: 0 }), around },
});

const line = (text: string): EditorNode => ({ type: "paragraph", content: [{ type: "text", text }] });

/** Room to write on by hand. */
const BLANK = "_".repeat(30);

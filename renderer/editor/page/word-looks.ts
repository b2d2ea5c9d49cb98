/** In a Word file that somebody else has set, new text and headings look like those that it has, as they are saved. */
import { Extension } from "@tiptap/core";
import type { Mark, Node } from "@tiptap/pm/model";
import { type EditorState, Plugin, PluginKey, type Transaction } from "@tiptap/pm/state";
import { isBlackedOut, type ParagraphLook } from "../../../shared/editor/word-look";
import { isOwnChange } from "./own-changes";

const lookOf = ({ attrs }: Node) => attrs.look as ParagraphLook | null | undefined;
const levelOf = (block: Node): number => (block.type.name === "heading" ? Number(block.attrs.level) : 0);

/** A block that shows how others of its form look: text is neither numbered nor set apart. */
const isModelFor = (block: Node, level: number) =>
  block.isTextblock &&
  levelOf(block) === level &&
  lookOf(block)?.of === level &&
  (level > 0 || (!lookOf(block)?.number && !block.attrs.textAlign && block.textContent !== ""));

/** The block's neighbour of its form: the nearest one before it, or else behind it. */
function neighbourOf(doc: Node, index: number, level: number): Node | undefined {
  const { children } = doc;
  const fits = (block: Node) => isModelFor(block, level);
  return children.slice(0, index).findLast(fits) ?? children.slice(index + 1).find(fits);
}

function modelFor(doc: Node, index: number, level = levelOf(doc.child(index))): ParagraphLook | undefined {
  const model = neighbourOf(doc, index, level);
  return (model && lookOf(model)) ?? undefined;
}

/** How text looks around a block. */
export function usualLook(doc: Node, index: number): ParagraphLook | undefined {
  const look = modelFor(doc, index, 0);
  return look && { ...look, newPage: undefined };
}

/** An empty line has no words to go by: whoever writes there writes in the letters used before it, or around it. */
function lettersAt({ doc, selection, storedMarks }: EditorState): Mark | undefined {
  const { $from, empty } = selection;
  const { parent } = $from;
  if (storedMarks || !empty || !parent.isTextblock || parent.childCount > 0) return undefined;
  const index = $from.index(0);
  let beside = neighbourOf(doc, index, levelOf(parent));
  // In a table or list those of the same one count more.
  doc.nodesBetween($from.posAtIndex(index, 0), $from.pos, (node) => {
    if (node.isTextblock && node.childCount > 0) beside = node;
  });
  // A single word in red is no example.
  const [words] = [...(beside?.children ?? [])].sort((one, other) => other.nodeSize - one.nodeSize);
  const look = words?.marks.find(({ type }) => type.name === "textLook");
  return look?.type.create({ ...look.attrs, back: null, caps: null });
}

/** The file will have it so: with lines, and its text in the usual letters. */
function drawNewTable(tr: Transaction, table: Node, position: number, usual: ParagraphLook | undefined): void {
  tr.setNodeAttribute(position, "look", table.attrs.unlined ? {} : { grid: true });
  const { style, font, size, color } = usual ?? {};
  table.descendants((node, offset) => {
    if (!node.isTextblock || lookOf(node)) return;
    tr.setNodeAttribute(position + 1 + offset, "look", { of: levelOf(node), style, font, size, color });
  });
}

const isPasted = (each: Transaction) => each.getMeta("uiEvent") === "paste" || each.getMeta("uiEvent") === "drop";

function takeLooks(tr: Transaction, known: ReadonlySet<Node>): void {
  const { doc } = tr;
  doc.forEach((block, position, index) => {
    if (block.type.name === "table" && !lookOf(block)) drawNewTable(tr, block, position, usualLook(doc, index));
    if (!block.isTextblock || known.has(block) || lookOf(block)?.of === levelOf(block)) return;
    const look = modelFor(doc, index);
    if (look) tr.setNodeAttribute(position, "look", { ...look, newPage: undefined });
  });
}

export const LooksOfNewText = Extension.create({
  name: "looksOfNewText",
  addProseMirrorPlugins: () => [
    new Plugin({
      key: new PluginKey("looksOfNewText"),
      appendTransaction(transactions, before, after) {
        const { tr } = after;
        // A paper that our builder sets has one look, whatever is pasted into it.
        if (!before.doc.children.some(lookOf)) return transactions.some(isPasted) ? withoutLooks(tr) : null;
        if (transactions.some(isOwnChange)) takeLooks(tr, new Set(before.doc.children));
        const letters = lettersAt(after);
        // Behind all steps, for each of them forgets it.
        if (letters) tr.addStoredMark(letters);
        return tr.docChanged || letters ? tr : null;
      },
    }),
  ],
});

function withoutLooks(tr: Transaction): Transaction | null {
  const { doc } = tr;
  doc.descendants((node, position) => {
    if (lookOf(node)) tr.setNodeAttribute(position, "look", null);
    for (const { type, attrs } of node.marks) {
      // What was blacked out stays so, in a paper that knows no black ground.
      if (type.name === "textLook" && isBlackedOut(attrs)) {
        tr.insertText((node.text ?? "").replace(/\S/g, "█"), position, position + node.nodeSize);
      }
      if (type.name === "textLook" || type.name === "linkText") tr.removeMark(position, position + node.nodeSize, type);
    }
  });
  return tr.docChanged ? tr : null;
}

/** In a Word file that somebody else has set, new text and headings look like those that it has, as they are saved. */
import { Extension } from "@tiptap/core";
import type { Node } from "@tiptap/pm/model";
import { Plugin, PluginKey, type Transaction } from "@tiptap/pm/state";
import { isBlackedOut, type ParagraphLook } from "../../../shared/editor/word-look";

const lookOf = ({ attrs }: Node) => attrs.look as ParagraphLook | null | undefined;
const levelOf = (block: Node): number => (block.type.name === "heading" ? Number(block.attrs.level) : 0);

/** A block that shows how others of its form look: text is neither numbered nor set apart. */
const isModelFor = (block: Node, level: number) =>
  block.isTextblock &&
  levelOf(block) === level &&
  lookOf(block)?.of === level &&
  (level > 0 || (!lookOf(block)?.number && !block.attrs.textAlign && block.textContent !== ""));

/** How the block's neighbours of its form look: the nearest one before it, or else behind it. */
function modelFor(doc: Node, index: number, level = levelOf(doc.child(index))): ParagraphLook | undefined {
  const { children } = doc;
  const fits = (block: Node) => isModelFor(block, level);
  const model = children.slice(0, index).findLast(fits) ?? children.slice(index + 1).find(fits);
  return (model && lookOf(model)) ?? undefined;
}

/** How text looks around a block. */
export function usualLook(doc: Node, index: number): ParagraphLook | undefined {
  const look = modelFor(doc, index, 0);
  return look && { ...look, newPage: undefined };
}

const isOwn = (each: Transaction) => each.docChanged && each.getMeta("addToHistory") !== false;
const isPasted = (each: Transaction) => each.getMeta("uiEvent") === "paste" || each.getMeta("uiEvent") === "drop";

export const LooksOfNewText = Extension.create({
  name: "looksOfNewText",
  addProseMirrorPlugins: () => [
    new Plugin({
      key: new PluginKey("looksOfNewText"),
      appendTransaction(transactions, before, { doc, tr }) {
        if (!transactions.some(isOwn)) return null;
        // A paper that our builder sets has one look, whatever is pasted into it.
        if (!before.doc.children.some(lookOf)) return transactions.some(isPasted) ? withoutLooks(tr) : null;
        const known = new Set(before.doc.children);
        doc.forEach((block, position, index) => {
          if (!block.isTextblock || known.has(block) || lookOf(block)?.of === levelOf(block)) return;
          const look = modelFor(doc, index);
          if (look) tr.setNodeAttribute(position, "look", { ...look, newPage: undefined });
        });
        return tr.docChanged ? tr : null;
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

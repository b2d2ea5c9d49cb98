/** In a Word file that somebody else has set, new text and headings look like those that it has, as they are saved. */
import { Extension } from "@tiptap/core";
import type { Node } from "@tiptap/pm/model";
import { Plugin, PluginKey, type Transaction } from "@tiptap/pm/state";
import type { ParagraphLook } from "../../../shared/editor/word-look";

const lookOf = ({ attrs }: Node) => attrs.look as ParagraphLook | null | undefined;
const levelOf = (block: Node): number => (block.type.name === "heading" ? Number(block.attrs.level) : 0);

/** A block that shows how others of its form look: text is neither numbered nor set apart. */
const isModelFor = (block: Node, level: number) =>
  block.isTextblock &&
  levelOf(block) === level &&
  lookOf(block)?.of === level &&
  (level > 0 || (!lookOf(block)?.number && !block.attrs.textAlign && block.textContent !== ""));

/** The nearest one before it, or else behind it. */
function modelFor(doc: Node, index: number): ParagraphLook | undefined {
  const level = levelOf(doc.child(index));
  for (let at = index - 1; at >= 0; at--)
    if (isModelFor(doc.child(at), level)) return lookOf(doc.child(at)) ?? undefined;
  for (let at = index + 1; at < doc.childCount; at++) {
    if (isModelFor(doc.child(at), level)) return lookOf(doc.child(at)) ?? undefined;
  }
  return undefined;
}

export const LooksOfNewText = Extension.create({
  name: "looksOfNewText",
  addProseMirrorPlugins: () => [
    new Plugin({
      key: new PluginKey("looksOfNewText"),
      appendTransaction(transactions, before, { doc, tr }) {
        const isOwn = (each: Transaction) => each.docChanged && each.getMeta("addToHistory") !== false;
        if (!transactions.some(isOwn) || !doc.children.some(lookOf)) return null;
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

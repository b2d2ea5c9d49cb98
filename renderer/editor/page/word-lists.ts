/** Lists of a Word file that somebody else has set: its paragraphs are items by themselves, and leave the list as in Word. */
import { Extension } from "@tiptap/core";
import type { Node } from "@tiptap/pm/model";
import type { EditorState, Transaction } from "@tiptap/pm/state";
import type { ParagraphLook } from "../../../shared/editor/word-look";
import { usualLook } from "./word-looks";

declare module "@tiptap/core" {
  interface Commands<ReturnType> {
    wordLists: { toggleList: (type: "bulletList" | "orderedList") => ReturnType };
  }
}

const lookOf = ({ attrs }: Node) => attrs.look as ParagraphLook | null | undefined;

/** The list that a paragraph is in by its own properties. */
export function listOf(block: Node): "bulletList" | "orderedList" | undefined {
  const own = lookOf(block)?.number?.levels.at(-1);
  return own ? (own.format === "bullet" ? "bulletList" : "orderedList") : undefined;
}

/** Text again, set like the text around it. */
function leaveList(tr: Transaction, block: Node, position: number): void {
  const { number: _, ...own } = lookOf(block) ?? { of: 0 };
  const index = tr.doc.resolve(position).index(0);
  tr.setNodeAttribute(position, "look", usualLook(tr.doc, index) ?? own);
}

/** The item with the caret, when it stands where `isAt` says. */
function itemAt({ selection }: EditorState, isAt: (offset: number, size: number) => boolean) {
  const { $from, empty } = selection;
  const { parent } = $from;
  const isItem = empty && parent.isTextblock && listOf(parent) && isAt($from.parentOffset, parent.content.size);
  return isItem ? { block: parent, position: $from.before() } : undefined;
}

/** An item one level further in or out looks like those that the list has there. */
function lookAtLevel(doc: Node, { of, number }: ParagraphLook, step: 1 | -1): ParagraphLook | undefined {
  let found: ParagraphLook | undefined;
  doc.descendants((node) => {
    const look = node.isTextblock ? lookOf(node) : undefined;
    const isSame =
      look?.of === of &&
      look.number?.form === number?.form &&
      look.number?.levels.length === (number?.levels.length ?? 0) + step;
    if (isSame) found ??= look ?? undefined;
    return !found && !node.isTextblock;
  });
  return found;
}

export const WordLists = Extension.create({
  name: "wordLists",
  // Before the keys of paragraphs, which know nothing of these lists.
  priority: 150,
  addCommands: () => ({
    toggleList:
      (type) =>
      ({ state, tr, commands }) => {
        const items: [Node, number][] = [];
        for (const { $from, $to } of state.selection.ranges) {
          state.doc.nodesBetween($from.pos, $to.pos, (node, position) => {
            if (node.isTextblock && listOf(node) === type) items.push([node, position]);
          });
        }
        if (items.length === 0)
          return type === "bulletList" ? commands.toggleBulletList() : commands.toggleOrderedList();
        for (const [block, position] of items) leaveList(tr, block, position);
        return true;
      },
  }),
  addKeyboardShortcuts() {
    const leave = (isAt: (offset: number, size: number) => boolean) => () =>
      this.editor.commands.command(({ state, tr }) => {
        const item = itemAt(state, isAt);
        if (item) leaveList(tr, item.block, item.position);
        return item !== undefined;
      });
    const shift = (step: 1 | -1) => () =>
      this.editor.commands.command(({ state, tr }) => {
        const item = itemAt(state, (offset) => offset === 0);
        const own = item && lookOf(item.block);
        const look = own && lookAtLevel(state.doc, own, step);
        if (item && look) tr.setNodeAttribute(item.position, "look", look);
        return look !== undefined;
      });
    return {
      Enter: leave((_offset, size) => size === 0),
      Backspace: leave((offset) => offset === 0),
      Tab: shift(1),
      "Shift-Tab": shift(-1),
    };
  },
});

/** What people write into a proposal is their own: it neither waits for a decision nor goes with one. */
import { Extension } from "@tiptap/core";
import type { Node } from "@tiptap/pm/model";
import { Plugin, PluginKey, type Transaction } from "@tiptap/pm/state";
import { isSuggestionMark } from "../../../shared/editor/text-marks";

const LETTER = /[\p{L}\p{N}]/u;

/** Letters that go on with a proposed word correct it, and belong to it. */
function isCorrection(doc: Node, from: number, typed: string): boolean {
  const { nodeBefore } = doc.resolve(from);
  const isProposed = nodeBefore?.marks.some(({ type }) => type.name === "suggestionInsert");
  return Boolean(isProposed && LETTER.test(nodeBefore?.text?.at(-1) ?? "") && LETTER.test(typed.charAt(0)));
}

export function keepOwn(typed: Transaction, from: number, text: string): Transaction {
  if (isCorrection(typed.before, from, text)) return typed;
  const to = from + text.length;
  const { suggestionInsert, suggestionDelete } = typed.doc.type.schema.marks;
  for (const mark of [suggestionInsert, suggestionDelete]) typed.removeMark(from, to, mark);
  const place = typed.doc.resolve(from);
  for (let depth = place.depth; depth > 0; depth--) releaseBlock(typed, place.before(depth), from, to);
  return typed;
}

/** A proposed block in which somebody writes is there to stay; the other words in it are still proposed. */
function releaseBlock(typed: Transaction, position: number, from: number, to: number): void {
  const block = typed.doc.nodeAt(position);
  const { suggestion, suggestionId } = block?.attrs ?? {};
  const mark = typed.doc.type.schema.marks.suggestionInsert;
  if (!block || !suggestion || !mark) return;
  let isWordByWord = false;
  block.descendants(({ marks }) => {
    isWordByWord ||= mark.isInSet(marks) !== undefined;
    return !isWordByWord;
  });
  // Without a marked word, all that was in it before is proposed.
  if (suggestion === "insert" && !isWordByWord) {
    for (const [start, end] of [
      [position + 1, from],
      [to, position + block.nodeSize - 1],
    ] as const)
      typed.addMark(start, end, mark.create({ suggestionId }));
  }
  typed.setNodeAttribute(position, "suggestion", null).setNodeAttribute(position, "suggestionId", null);
}

export const OwnWords = Extension.create({
  name: "ownWords",
  // After the others that answer typed text.
  priority: 1,
  addProseMirrorPlugins: () => [
    new Plugin({
      key: new PluginKey("ownWords"),
      props: {
        handleTextInput({ state, dispatch }, from, to, text, insert) {
          const start = state.doc.resolve(from);
          const marks = state.storedMarks ?? (from === to ? start.marks() : start.marksAcross(state.doc.resolve(to)));
          const isInBlock = Array.from({ length: start.depth }, (_, depth) => start.node(depth + 1)).some(
            ({ attrs }) => attrs.suggestion,
          );
          if (!isInBlock && !marks?.some(isSuggestionMark)) return false;
          dispatch(keepOwn(insert(), from, text));
          return true;
        },
      },
    }),
  ],
});

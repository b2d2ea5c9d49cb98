/**
 * Gives the lists of another Word file names of their own when its clauses are pasted. Files name their lists 1, 2, 3, and
 * under one name two lists are counted as one: every number behind the pasted clauses would be wrong.
 */
import { Extension } from "@tiptap/core";
import { Fragment, type Node, Slice } from "@tiptap/pm/model";
import { Plugin } from "@tiptap/pm/state";
import type { ParagraphLook } from "../../../shared/editor/word-look";
import { isSameList, type NumberPlace } from "../../../shared/editor/word-numbering";

const numberOf = ({ attrs }: Node) => (attrs.look as ParagraphLook | null | undefined)?.number;

function numbersIn(content: Fragment): NumberPlace[] {
  const found: NumberPlace[] = [];
  content.descendants((node) => {
    const number = numberOf(node);
    if (number) found.push(number);
    return !node.isTextblock;
  });
  return found;
}

function withOwnNames(content: Fragment, known: readonly NumberPlace[]): Fragment {
  const isTaken = (number: NumberPlace) =>
    known.some(({ list, form }) => list === number.list || form === number.form) &&
    !known.some((each) => isSameList(each, number));
  const taken = new Set(numbersIn(content).flatMap((number) => (isTaken(number) ? [number.form] : [])));
  if (taken.size === 0) return content;
  const mark = crypto.randomUUID().slice(0, 8);
  const named = (node: Node): Node => {
    if (!node.isTextblock) return node.isLeaf ? node : node.copy(Fragment.fromArray(node.content.content.map(named)));
    const number = numberOf(node);
    if (!number || !taken.has(number.form)) return node;
    const own = { ...number, list: `${number.list}-${mark}`, form: `${number.form}-${mark}` };
    return node.type.create({ ...node.attrs, look: { ...node.attrs.look, number: own } }, node.content, node.marks);
  };
  return Fragment.fromArray(content.content.map(named));
}

export const PastedNumbers = Extension.create({
  name: "pastedNumbers",
  addProseMirrorPlugins: () => {
    /** What was cut out here is no other file's, though its list may have gone with it. */
    let copied: NumberPlace[] = [];
    return [
      new Plugin({
        props: {
          transformCopied(slice) {
            copied = numbersIn(slice.content);
            return slice;
          },
          transformPasted: ({ content, openStart, openEnd }, { state }) =>
            new Slice(withOwnNames(content, [...copied, ...numbersIn(state.doc.content)]), openStart, openEnd),
        },
      }),
    ];
  },
});

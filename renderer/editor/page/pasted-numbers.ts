/**
 * Gives the lists of another Word file names of their own when its clauses are pasted. Files name their lists 1, 2, 3, and
 * under one name two lists are counted as one: every number behind the pasted clauses would be wrong.
 */
import { Extension } from "@tiptap/core";
import { Fragment, type Node, Slice } from "@tiptap/pm/model";
import { Plugin } from "@tiptap/pm/state";
import type { ParagraphLook } from "../../../shared/editor/word-look";
import { isCountedWith, levelsTold, type NumberPlace } from "../../../shared/editor/word-numbering";
import { numbersIn } from "./word-numbers";

type Change = (number: NumberPlace) => NumberPlace;

function changeNumbers(content: Fragment, change: Change): Fragment {
  const changed = (node: Node): Node => {
    if (!node.isTextblock) return node.isLeaf ? node : node.copy(changeNumbers(node.content, change));
    const look = node.attrs.look as ParagraphLook | null | undefined;
    if (!look?.number) return node;
    const own = { ...look, number: change(look.number) };
    return node.type.create({ ...node.attrs, look: own }, node.content, node.marks);
  };
  return Fragment.fromArray(content.content.map(changed));
}

/** `known`: the numbers of the paper, and those that were copied from it. */
export function withOwnNames(content: Fragment, known: readonly NumberPlace[]): Fragment {
  const isKnown = isCountedWith(known);
  const foreign = new Set(numbersIn(content).flatMap((number) => (isKnown(number) ? [] : [number.form])));
  if (foreign.size === 0) return content;
  const mark = crypto.randomUUID().slice(0, 8);
  return changeNumbers(content, (number) =>
    foreign.has(number.form) ? { ...number, list: `${number.list}-${mark}`, form: `${number.form}-${mark}` } : number,
  );
}

/** What the paper's other paragraphs tell of a level isn't known where these are pasted. */
export function withAllLevels(content: Fragment, paper: readonly NumberPlace[]): Fragment {
  const told = levelsTold(paper);
  return changeNumbers(content, (number) => {
    const all = told(number);
    return { ...number, levels: number.levels.map((level, at) => level ?? all[at] ?? null) };
  });
}

export const PastedNumbers = Extension.create({
  name: "pastedNumbers",
  addProseMirrorPlugins: () => {
    /** What was cut out here is no other file's, though its list may have gone with it. */
    let copied: NumberPlace[] = [];
    return [
      new Plugin({
        props: {
          transformCopied({ content, openStart, openEnd }, { state }) {
            const whole = withAllLevels(content, numbersIn(state.doc));
            copied = numbersIn(whole);
            return new Slice(whole, openStart, openEnd);
          },
          transformPasted: ({ content, openStart, openEnd }, { state }) =>
            new Slice(withOwnNames(content, [...copied, ...numbersIn(state.doc)]), openStart, openEnd),
        },
      }),
    ];
  },
});

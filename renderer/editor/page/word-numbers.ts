/** Counts the paragraphs of a Word file as Word does, also those that somebody has just added, and draws their numbers. */
import { Extension } from "@tiptap/core";
import type { Fragment, Node } from "@tiptap/pm/model";
import { Plugin, PluginKey } from "@tiptap/pm/state";
import { Decoration, DecorationSet } from "@tiptap/pm/view";
import type { ParagraphLook } from "../../../shared/editor/word-look";
import { countNumbers, formsTold, type NumberPlace } from "../../../shared/editor/word-numbering";

const placeOf = ({ attrs }: Node) => (attrs.look as ParagraphLook | null | undefined)?.number;

/** Of the paragraphs in their order. */
export function numbersIn(content: Node | Fragment): NumberPlace[] {
  const found: NumberPlace[] = [];
  content.descendants((node) => {
    const place = node.isTextblock ? placeOf(node) : undefined;
    if (place) found.push(place);
    return !node.isTextblock;
  });
  return found;
}

type Numbers = {
  drawn: DecorationSet;
  /** How each list writes its numbers, also where the paragraph that told so is gone. */
  told: readonly NumberPlace[];
};

function drawNumbers(doc: Node, before: Numbers["told"] = []): Numbers {
  const told = formsTold([...numbersIn(doc), ...before]);
  const count = countNumbers(told);
  const drawn: Decoration[] = [];
  doc.descendants((node, position) => {
    const place = node.isTextblock ? placeOf(node) : undefined;
    const label = place && count(place)?.label;
    if (label) drawn.push(Decoration.node(position, position + node.nodeSize, { "data-number": label }));
    return !node.isTextblock;
  });
  return { drawn: onBlocks(DecorationSet.create(doc, drawn)), told };
}

/** For the words of each block, ProseMirror would look through the numbers of all: seconds for a page of typing. */
function onBlocks(drawn: DecorationSet): DecorationSet {
  if (drawn === DecorationSet.empty) return drawn;
  const forChild: DecorationSet["forChild"] = (offset, node) =>
    node.isTextblock ? DecorationSet.empty : DecorationSet.prototype.forChild.call(drawn, offset, node);
  return Object.assign(drawn, { forChild });
}

/** Letters change no number. */
function keepsNumbers(before: Node, after: Node): boolean {
  if (before === after) return true;
  if (before.isTextblock || after.isTextblock) return placeOf(before) === placeOf(after);
  if (before.childCount !== after.childCount) return false;
  return before.children.every((child, index) => keepsNumbers(child, after.child(index)));
}

export const WordNumbers = Extension.create({
  name: "wordNumbers",
  addProseMirrorPlugins: () => [
    new Plugin<Numbers>({
      key: new PluginKey("wordNumbers"),
      state: {
        init: (_config, { doc }) => drawNumbers(doc),
        apply: ({ docChanged, before, doc, mapping }, numbers) => {
          if (!docChanged) return numbers;
          const { drawn, told } = numbers;
          return keepsNumbers(before, doc)
            ? { drawn: onBlocks(drawn.map(mapping, doc)), told }
            : drawNumbers(doc, told);
        },
      },
      props: {
        decorations(state) {
          return this.getState(state)?.drawn;
        },
      },
    }),
  ],
});

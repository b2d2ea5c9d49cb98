/** Keeps a case number's letter, hyphen and digit on one line, as the filed paper does. */
import { Extension } from "@tiptap/core";
import type { Node } from "@tiptap/pm/model";
import { Plugin, PluginKey } from "@tiptap/pm/state";
import { Decoration, DecorationSet } from "@tiptap/pm/view";

const NO_WRAP = { style: "white-space: nowrap" };
/** Blocks are looked through once; most stay the same ones from letter to letter. */
const ranges = new WeakMap<Node, [number, number][]>();

function rangesIn(block: Node): [number, number][] {
  // A line break counts as one letter, so that places in the text are places in the block.
  const found = ranges.get(block) ?? unbreakableRanges(block.textBetween(0, block.content.size, undefined, "\ufffc"));
  ranges.set(block, found);
  return found;
}

function decorate(doc: Node): DecorationSet {
  const found: Decoration[] = [];
  doc.descendants((block, position) => {
    if (!block.isTextblock) return true;
    for (const [start, end] of rangesIn(block)) {
      found.push(Decoration.inline(position + 1 + start, position + 1 + end, NO_WRAP));
    }
    return false;
  });
  return found.length > 0 ? DecorationSet.create(doc, found) : DecorationSet.empty;
}

export const CourtLineBreaks = Extension.create({
  name: "courtLineBreaks",
  addProseMirrorPlugins: () => [
    new Plugin<DecorationSet>({
      key: new PluginKey("tdeCourtLines"),
      state: {
        init: (_config, { doc }) => decorate(doc),
        apply: (transaction, before) => (transaction.docChanged ? decorate(transaction.doc) : before),
      },
      props: {
        decorations(state) {
          return this.getState(state);
        },
      },
    }),
  ],
});

/** The places that stay together, as in "2024-CV-00123". */
export function unbreakableRanges(text: string): [number, number][] {
  return [...text.matchAll(/\p{L}-(?=\p{Nd})/gu)].map(({ 0: found, index }) => {
    const digit = text.codePointAt(index + found.length) ?? 0;
    return [index, index + found.length + (digit > 0xffff ? 2 : 1)];
  });
}

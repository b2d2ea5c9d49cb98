import { Extension } from "@tiptap/core";
import type { Node } from "@tiptap/pm/model";
import { Plugin, PluginKey } from "@tiptap/pm/state";
import { Decoration, DecorationSet } from "@tiptap/pm/view";
import { unbreakableRanges } from "../blocks/inline-text";

function decorate(doc: Node): DecorationSet {
  const found: Decoration[] = [];
  doc.descendants((block, position) => {
    if (!block.isTextblock) return true;
    // A line break counts as one letter, so that places in the text are places in the block.
    const text = block.textBetween(0, block.content.size, undefined, "\ufffc");
    for (const [start, end] of unbreakableRanges(text)) {
      const attributes = { style: "white-space: nowrap" };
      found.push(Decoration.inline(position + 1 + start, position + 1 + end, attributes));
    }
    return false;
  });
  return DecorationSet.create(doc, found);
}

/** Keeps a case number's letter, hyphen and digit on one line, as the filed paper does. */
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

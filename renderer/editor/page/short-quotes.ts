/** Spaces a quotation like the text where the court lets only longer ones stand closer. */
import { Extension } from "@tiptap/core";
import type { Node } from "@tiptap/pm/model";
import { Plugin, PluginKey } from "@tiptap/pm/state";
import { Decoration, DecorationSet } from "@tiptap/pm/view";

export const ShortQuotes = Extension.create<{ quoteWords: number }>({
  name: "shortQuotes",
  addOptions: () => ({ quoteWords: 0 }),
  addProseMirrorPlugins() {
    const { quoteWords } = this.options;
    // Without a limit no quotation is short, and no plugin is needed.
    if (quoteWords === 0) return [];
    return [
      new Plugin<DecorationSet>({
        key: new PluginKey("shortQuotes"),
        state: {
          init: (_config, { doc }) => markShort(doc, quoteWords),
          // Any change to the text can carry a quotation over the limit, so all are counted anew.
          // A mere move of the caret keeps the old set.
          apply: (transaction, before) => (transaction.docChanged ? markShort(transaction.doc, quoteWords) : before),
        },
        props: {
          decorations(state) {
            return this.getState(state);
          },
        },
      }),
    ];
  },
});

function markShort(doc: Node, quoteWords: number): DecorationSet {
  const short: Decoration[] = [];
  doc.forEach((quote, position) => {
    if (quote.type.name !== "blockquote") return;
    // The space between blocks keeps the last word of one paragraph and the first of the next from
    // counting as one.
    const words = quote.textBetween(0, quote.content.size, " ", " ").match(/\S+/g) ?? [];
    // With a limit of 50, a quotation of 49 words is marked and one of 50 is not.
    if (words.length >= quoteWords) return;
    short.push(Decoration.node(position, position + quote.nodeSize, { class: "tde-short-quote" }));
  });
  return DecorationSet.create(doc, short);
}

import { Extension } from "@tiptap/core";
import { Plugin, PluginKey } from "@tiptap/pm/state";
import { Decoration, DecorationSet } from "@tiptap/pm/view";
import { markPinnedWords } from "./pinned-words";

/** `words`: what is meant of a block that is one place in the text. */
type PinnedRange = { from: number; to: number; words?: string } | null;

declare module "@tiptap/core" {
  interface Commands<ReturnType> {
    pinnedHighlight: { setPinnedHighlight: (range: PinnedRange) => ReturnType };
  }
}

export const pinnedKey = new PluginKey<PinnedRange>("pinnedHighlight");

/** A passage marked in this window only: what the user has chosen, or what the assistant pointed at. */
export const PinnedHighlight = Extension.create({
  name: "pinnedHighlight",
  addCommands: () => ({
    setPinnedHighlight:
      (range) =>
      ({ tr, dispatch }) => {
        if (dispatch) tr.setMeta(pinnedKey, { range });
        return true;
      },
  }),
  addProseMirrorPlugins: () => [
    new Plugin<PinnedRange>({
      key: pinnedKey,
      state: {
        init: () => null,
        apply(transaction, before) {
          const given: { range: PinnedRange } | undefined = transaction.getMeta(pinnedKey);
          if (given) return given.range;
          if (!before) return null;
          const [from, to] = [transaction.mapping.mapResult(before.from), transaction.mapping.mapResult(before.to)];
          // Words typed over the marked ones are others.
          if (from.deletedAfter && to.deletedBefore) return null;
          return to.pos > from.pos ? { ...before, from: from.pos, to: to.pos } : null;
        },
      },
      view: (view) => markPinnedWords(view, (state) => pinnedKey.getState(state)),
      props: {
        decorations(state) {
          const range = this.getState(state);
          return (
            range && DecorationSet.create(state.doc, [Decoration.inline(range.from, range.to, { class: "tde-pinned" })])
          );
        },
      },
    }),
  ],
});

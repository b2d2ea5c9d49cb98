/** A table without headings has no head in the filed paper, so the page shows none either, until somebody writes one. */
import { type Editor, Extension } from "@tiptap/core";
import type { Node } from "@tiptap/pm/model";
import { type EditorState, Plugin, PluginKey, TextSelection } from "@tiptap/pm/state";
import { Decoration, DecorationSet } from "@tiptap/pm/view";

export const BLANK_HEAD = "tde-blank-head";

/** Tables of somebody else's Word file show all their rows. */
const hasBlankHead = ({ firstChild: head, childCount, attrs }: Node): boolean =>
  childCount > 1 &&
  !attrs.unlined &&
  !attrs.look &&
  (head?.children.every(({ type, textContent }) => type.name === "tableHeader" && !textContent.trim()) ?? false);

/** `open`: the table in whose head the caret stands. */
type State = { open: number | undefined; deco: DecorationSet };

function openHead({ selection: { $from } }: EditorState): number | undefined {
  const isInHead = $from.depth > 1 && $from.node(1).type.name === "table" && $from.index(1) === 0;
  return isInHead ? $from.before(1) : undefined;
}

function hide(doc: Node, open: number | undefined): State {
  const hidden: Decoration[] = [];
  doc.forEach((table, position) => {
    if (table.type.name !== "table" || position === open || !hasBlankHead(table)) return;
    const start = position + 1;
    hidden.push(Decoration.node(start, start + (table.firstChild?.nodeSize ?? 0), { class: BLANK_HEAD }));
  });
  return { open, deco: hidden.length > 0 ? DecorationSet.create(doc, hidden) : DecorationSet.empty };
}

export const BlankHeads = Extension.create({
  name: "blankHeads",
  addProseMirrorPlugins: () => [
    new Plugin<State>({
      key: new PluginKey("blankHeads"),
      state: {
        init: (_config, state) => hide(state.doc, undefined),
        apply(transaction, before, _old, state) {
          if (!transaction.docChanged && !transaction.selectionSet) return before;
          // A click moves nothing below the pointer, which would choose words on its way.
          const isClick = transaction.getMeta("pointer") === true;
          const open = openHead(state) ?? (isClick ? before.open : undefined);
          return transaction.docChanged || open !== before.open ? hide(state.doc, open) : before;
        },
      },
      props: {
        decorations(state) {
          return this.getState(state)?.deco;
        },
      },
    }),
  ],
});

/** Puts the caret into the head of the table around it, which shows the head. */
export function enterHead({ state, view }: Editor): void {
  const { $from } = state.selection;
  if ($from.depth < 1 || $from.node(1).type.name !== "table") return;
  view.dispatch(state.tr.setSelection(TextSelection.near(state.doc.resolve($from.start(1)))).scrollIntoView());
  view.focus();
}

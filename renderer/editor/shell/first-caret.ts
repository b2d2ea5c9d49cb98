import { Extension } from "@tiptap/core";
import { NodeSelection, Selection } from "@tiptap/pm/state";

/**
 * A paper opens with the caret in its first text. By itself it would open with a caption selected that it begins with,
 * and the first key would delete the court, the parties and the case number.
 */
export const FirstCaret = Extension.create({
  name: "firstCaret",
  priority: 200,
  onCreate() {
    const { state, view } = this.editor;
    const first = Selection.findFrom(state.doc.resolve(0), 1, true);
    if (first && state.selection instanceof NodeSelection) view.dispatch(state.tr.setSelection(first));
  },
  addKeyboardShortcuts() {
    return {
      /** Below a caption it would delete that whole, as if it were one letter. A page break is no more than that. */
      Backspace: () => {
        const { empty, $from } = this.editor.state.selection;
        if (!empty || $from.depth !== 1 || $from.parentOffset > 0 || $from.parent.content.size === 0) return false;
        const above = this.editor.state.doc.resolve($from.before()).nodeBefore;
        return above?.isAtom === true && above.type.name !== "pageBreak";
      },
    };
  },
});

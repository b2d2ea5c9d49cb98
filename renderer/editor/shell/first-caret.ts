import { Extension } from "@tiptap/core";
import { NodeSelection, Selection } from "@tiptap/pm/state";

/**
 * A paper opens with the caret in its first text. By itself it would open with a caption selected that it begins with,
 * and the first key would delete the court, the parties and the case number.
 */
export const FirstCaret = Extension.create({
  name: "firstCaret",
  onCreate() {
    const { state, view } = this.editor;
    const first = Selection.findFrom(state.doc.resolve(0), 1, true);
    if (first && state.selection instanceof NodeSelection) view.dispatch(state.tr.setSelection(first));
  },
});

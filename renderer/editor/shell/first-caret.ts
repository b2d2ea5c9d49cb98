import { Extension } from "@tiptap/core";
import { NodeSelection, Selection } from "@tiptap/pm/state";

/**
 * A paper opens with the caret in its first text. By itself it would open with a caption selected that it begins with,
 * and the first key would delete the court, the parties and the case number.
 */
export const FirstCaret = Extension.create({
  name: "firstCaret",
  // After lists, whose number Backspace takes off first.
  priority: 120,
  onCreate() {
    const { state, view } = this.editor;
    const first = Selection.findFrom(state.doc.resolve(0), 1, true);
    if (first && state.selection instanceof NodeSelection) view.dispatch(state.tr.setSelection(first));
  },
  addKeyboardShortcuts() {
    /** Below a caption it would delete that whole, as if it were one letter. A page break is no more than that. */
    const erase = () => {
      const { state, view } = this.editor;
      const { empty, $from } = state.selection;
      if (!empty || $from.depth !== 1 || $from.parentOffset > 0) return false;
      const above = state.doc.resolve($from.before()).nodeBefore;
      if (!above?.isAtom || above.type.name === "pageBreak") return false;
      if ($from.parent.content.size > 0) return true;
      // An empty line goes, but would leave the caption selected for the next press of a held key.
      const below = state.doc.resolve($from.after());
      const next = below.nodeAfter && !below.nodeAfter.isAtom && Selection.findFrom(below, 1, true);
      if (!next) return false;
      view.dispatch(state.tr.setSelection(next).delete($from.before(), $from.after()).scrollIntoView());
      return true;
    };
    return { Backspace: erase, "Mod-Backspace": erase, "Shift-Backspace": erase };
  },
});

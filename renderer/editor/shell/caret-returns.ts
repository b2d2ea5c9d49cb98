import { Extension } from "@tiptap/core";
import { Plugin, TextSelection } from "@tiptap/pm/state";
import type { EditorView } from "@tiptap/pm/view";

/**
 * Who comes back from another field and presses where the caret stood before finds it there again. The kit believes it
 * still set, though the browser has taken it away: the next words would go nowhere.
 */
export const CaretReturns = Extension.create({
  name: "caretReturns",
  onFocus() {
    const { view } = this.editor;
    // After the press that brought the focus, which may choose another place.
    setTimeout(() => {
      const place = document.getSelection()?.anchorNode;
      if (view.hasFocus() && !(place && view.dom.contains(place))) view.focus();
    });
  },
  addProseMirrorPlugins: () => [new Plugin({ props: { handleDOMEvents: { mousedown: dropOldSelection } } })],
});

/** The kit would take the press for one on the words selected before, and leave out the first letters of the new ones. */
function dropOldSelection(view: EditorView, press: MouseEvent): void {
  const { selection, tr } = view.state;
  if (view.hasFocus() || press.shiftKey || press.button !== 0 || selection.empty) return;
  view.dispatch(tr.setSelection(TextSelection.near(selection.$head)));
}

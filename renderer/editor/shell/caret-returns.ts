import { Extension } from "@tiptap/core";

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
});

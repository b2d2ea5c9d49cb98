import { Extension } from "@tiptap/core";
import { NodeSelection } from "@tiptap/pm/state";
import { enterBlock } from "../blocks/field-steps";

/**
 * In a paragraph Tab does nothing, so that whoever presses it to indent writes on. By itself it would lead into the
 * first field inside the paper, and the next words into the court's name. Lists and tables have their own use for it;
 * Shift+Tab and Escape lead out.
 */
export const TabStays = Extension.create({
  name: "tabStays",
  priority: 10,
  addKeyboardShortcuts() {
    return {
      Tab: () => {
        const { selection } = this.editor.state;
        const element = selection instanceof NodeSelection && this.editor.view.nodeDOM(selection.from);
        if (element instanceof Element) enterBlock(element);
        return true;
      },
    };
  },
});

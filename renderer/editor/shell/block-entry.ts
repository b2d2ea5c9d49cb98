import { Extension } from "@tiptap/core";
import type { Node } from "@tiptap/pm/model";
import { NodeSelection, Plugin, PluginKey } from "@tiptap/pm/state";
import { enterBlock } from "../blocks/field-steps";

/** Whoever works without a mouse selects a court block with the arrows and opens it with Return. */
export const BlockEntry = Extension.create({
  name: "blockEntry",
  priority: 200,
  addKeyboardShortcuts() {
    return {
      Enter: () => {
        const { selection } = this.editor.state;
        if (!(selection instanceof NodeSelection)) return false;
        const element = this.editor.view.nodeDOM(selection.from);
        return element instanceof Element && enterBlock(element);
      },
    };
  },
  addProseMirrorPlugins: () => [
    new Plugin({
      key: new PluginKey("blockEntry"),
      props: {
        /** A letter opens the block as well: it would otherwise take the place of the whole caption. */
        handleTextInput(view, from, _to, text) {
          const { selection } = view.state;
          if (!(selection instanceof NodeSelection) || !holdsWords(selection.node)) return false;
          const element = view.nodeDOM(from);
          if (element instanceof Element && enterBlock(element)) document.execCommand("insertText", false, text);
          return true;
        },
      },
    }),
  ],
});

const holdsWords = ({ isAtom, attrs }: Node) => isAtom && Boolean(attrs.data ?? attrs.items ?? attrs.options);

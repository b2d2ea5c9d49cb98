import { Extension } from "@tiptap/core";
import { Plugin, PluginKey } from "@tiptap/pm/state";

const EVENTS = ["copy", "cut", "paste"] as const;

/**
 * The browser drops a selection that begins with a caption or a signature, whose fields are editors of their own, and
 * tells the page instead of the paper that somebody copies: the clipboard would keep what it had before.
 */
export const CopyWholeBlocks = Extension.create({
  name: "copyWholeBlocks",
  addProseMirrorPlugins: () => [
    new Plugin({
      key: new PluginKey("copyWholeBlocks"),
      view(view) {
        const page = view.dom.ownerDocument;
        const handOn = (event: ClipboardEvent) => {
          if (event.target !== page.body || !view.hasFocus() || view.state.selection.empty) return;
          const { type, clipboardData } = event;
          const isFree = view.dom.dispatchEvent(new ClipboardEvent(type, { clipboardData, cancelable: true }));
          if (!isFree) event.preventDefault();
        };
        for (const name of EVENTS) page.addEventListener(name, handOn);
        return {
          destroy() {
            for (const name of EVENTS) page.removeEventListener(name, handOn);
          },
        };
      },
    }),
  ],
});

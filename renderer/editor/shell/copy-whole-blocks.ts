import { Extension } from "@tiptap/core";
import { DOMSerializer, type Node, type Schema } from "@tiptap/pm/model";
import { Plugin, PluginKey } from "@tiptap/pm/state";
import type { CourtPageStyle } from "../../../shared/editor/court-page";
import { COURT_BLOCKS, wordsAsElements } from "../blocks/block-words";
import { pageOf } from "../blocks/lines";
import { plainWords } from "./plain-words";

const EVENTS = ["copy", "cut", "paste"] as const;

/**
 * The browser drops a selection that begins with a caption or a signature, whose fields are editors of their own, and
 * tells the page instead of the paper that somebody copies: the clipboard would keep what it had before.
 */
export const CopyWholeBlocks = Extension.create({
  name: "copyWholeBlocks",
  addProseMirrorPlugins() {
    return [
      new Plugin({
        key: new PluginKey("copyWholeBlocks"),
        props: {
          clipboardSerializer: clipboardSerializer(this.editor.schema, pageOf(this.editor)),
          clipboardTextSerializer: () => plainWords(this.editor),
        },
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
    ];
  },
});

/** The record of a court block is for this editor alone; everybody else reads the words inside. */
function clipboardSerializer(schema: Schema, page: CourtPageStyle | null): DOMSerializer {
  const { nodes, marks } = DOMSerializer.fromSchema(schema);
  const withWords = Object.entries(nodes).map(([name, draw]) => [
    name,
    COURT_BLOCKS.includes(name)
      ? (block: Node) => [...(draw(block) as [string, object]), ...wordsAsElements(block, page)]
      : draw,
  ]);
  return new DOMSerializer(Object.fromEntries(withWords), marks);
}

/**
 * A table that is put into an item or a quotation comes to stand below it: a paper that our builder sets has no place for
 * it there, and would hold its words only. The list goes on behind it.
 */
import { Extension } from "@tiptap/core";
import { type Node, NodeRange } from "@tiptap/pm/model";
import { Plugin, PluginKey, type Transaction } from "@tiptap/pm/state";
import { isOwnChange } from "./own-changes";

/** The table, and all that stands behind it in its item. */
function findInside(doc: Node): NodeRange | undefined {
  let found: NodeRange | undefined;
  doc.descendants((node, position) => {
    if (found || node.isTextblock) return false;
    if (node.type.name !== "table") return true;
    const $from = doc.resolve(position + 1);
    const depth = $from.depth - 1;
    // Out of a list inside another one there is no way that leaves both whole.
    if (depth === 1 || (depth === 2 && $from.node(2).type.name === "listItem")) {
      found = new NodeRange($from, doc.resolve($from.end(depth) - 1), depth);
    }
    return false;
  });
  return found;
}

function takeOut(tr: Transaction, range: NodeRange): void {
  const { $from, $to, depth, parent, startIndex } = range;
  // An empty item in which the table was put has been waiting for it.
  const isAlone = startIndex === 1 && parent.firstChild?.content.size === 0;
  if (!isAlone) return void tr.lift(range, 0);
  const first = $from.start(depth);
  const steps = tr.steps.length;
  tr.lift(new NodeRange(tr.doc.resolve(first + 1), $to, depth), 0);
  const line = tr.mapping.slice(steps).map(first);
  tr.delete(line, line + 2);
}

export const TablesInLists = Extension.create({
  name: "tablesInLists",
  addProseMirrorPlugins: () => [
    new Plugin({
      key: new PluginKey("tablesInLists"),
      appendTransaction(transactions, _before, { doc, tr }) {
        // A Word file that somebody else has set can have it there.
        if (!transactions.some(isOwnChange) || doc.children.some(({ attrs }) => attrs.look)) return null;
        for (let range = findInside(doc); range; range = findInside(tr.doc)) takeOut(tr, range);
        return tr.docChanged ? tr : null;
      },
    }),
  ],
});

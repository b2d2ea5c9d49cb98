/** Parts merged cells of a table that is pasted: a filed paper has plain columns, and the page shows what is filed. */
import { Extension } from "@tiptap/core";
import { Fragment, type Node, Slice } from "@tiptap/pm/model";
import { Plugin } from "@tiptap/pm/state";
import { TableMap } from "@tiptap/pm/tables";

/** The words of a merged cell stay in its first place; the others are empty. */
export function withPlainCells(table: Node): Node {
  const { width, height, map } = TableMap.get(table);
  const seen = new Set<number>();
  const rows = Array.from({ length: height }, (_, row) => {
    const cells = map.slice(row * width, (row + 1) * width).map((position) => {
      const cell = table.nodeAt(position);
      if (!cell) throw new RangeError("The table has a place without a cell.");
      const attrs = { ...cell.attrs, colspan: 1, rowspan: 1, colwidth: null };
      const isFirst = !seen.has(position);
      seen.add(position);
      return isFirst ? cell.type.create(attrs, cell.content) : (cell.type.createAndFill(attrs) as Node);
    });
    return table.child(row).type.create(table.child(row).attrs, cells);
  });
  return table.type.create(table.attrs, rows);
}

function hasMergedCells(table: Node): boolean {
  let isFound = false;
  table.descendants(({ attrs }) => {
    isFound ||= attrs.colspan > 1 || attrs.rowspan > 1;
  });
  return isFound;
}

function partCells(content: Fragment): Fragment {
  return Fragment.fromArray(
    content.content.map((node) => {
      if (node.type.name === "table") return hasMergedCells(node) ? withPlainCells(node) : node;
      return node.isTextblock || node.isLeaf ? node : node.copy(partCells(node.content));
    }),
  );
}

export const PastedTables = Extension.create({
  name: "pastedTables",
  addProseMirrorPlugins: () => [
    new Plugin({
      props: {
        transformPasted: (slice) => new Slice(partCells(slice.content), slice.openStart, slice.openEnd),
      },
    }),
  ],
});

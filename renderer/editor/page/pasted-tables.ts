/**
 * Makes plain tables of those that are pasted, without merged cells or tables inside: a filed paper has plain columns, and
 * the page shows what is filed.
 */
import { Extension } from "@tiptap/core";
import { Fragment, type Node, Slice } from "@tiptap/pm/model";
import { type EditorState, Plugin } from "@tiptap/pm/state";
import { CellSelection, isInTable, TableMap } from "@tiptap/pm/tables";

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

/** The words of a table that would stand in another one stay in their order there: no file could say the rest. */
function withPlainTables(content: Fragment, isInCell: boolean): Fragment {
  const plain = (node: Node): readonly Node[] => {
    if (node.isTextblock || node.isLeaf) return [node];
    if (node.type.name !== "table") return [node.copy(withPlainTables(node.content, isInCell))];
    if (isInCell) return node.children.flatMap((row) => row.children.flatMap((cell) => cell.children.flatMap(plain)));
    const table = hasMergedCells(node) ? withPlainCells(node) : node;
    return [table.copy(withPlainTables(table.content, true))];
  };
  return Fragment.fromArray(content.content.flatMap(plain));
}

/** From a table to the blocks in its cells. */
const CELL_DEPTH = 3;

/** What a spreadsheet gives for one cell, which is meant as its words. */
const isOneCell = ({ childCount, firstChild: table }: Fragment) =>
  childCount === 1 && table?.type.name === "table" && table.childCount === 1 && table.firstChild?.childCount === 1;

const isBold = (cell: Node): boolean => {
  let hasWords = false;
  let isFound = true;
  cell.descendants(({ isText, text, marks }) => {
    if (!isText || !text?.trim()) return;
    hasWords = true;
    isFound &&= marks.some(({ type }) => type.name === "bold");
  });
  return hasWords && isFound;
};

/**
 * Our builder sets the first row as the table's head. One that is no head gets a blank one above it, which is neither shown
 * nor filed.
 */
function withHead(table: Node): Node {
  const { firstChild: first, type, attrs } = table;
  const { tableHeader } = type.schema.nodes;
  if (type.name !== "table" || attrs.unlined || !first || !tableHeader) return table;
  if (first.children.every((cell) => cell.type === tableHeader)) return table;
  const isHead = first.children.every(isBold);
  const head = first.children.map((cell) =>
    isHead ? tableHeader.create(cell.attrs, cell.content) : tableHeader.createAndFill(),
  );
  const rows = [first.type.create(null, head as Node[]), ...table.children.slice(isHead ? 1 : 0)];
  return type.create(attrs, rows);
}

function pasted({ content: words, openStart, openEnd }: Slice, state: EditorState): Slice {
  const isSetByBuilder = !state.doc.children.some(({ attrs }) => attrs.look);
  const content = isSetByBuilder && !isInTable(state) ? Fragment.fromArray(words.content.map(withHead)) : words;
  // As a cell it would take the place of the one with the caret, and of all that is written there.
  if (isInTable(state) && !(state.selection instanceof CellSelection) && isOneCell(content))
    return Slice.maxOpen(withPlainTables(content, true));
  // Nothing but cells goes into the cells that are there.
  const isInCell = isInTable(state) && content.childCount > 1;
  const open = (depth: number, node: Node | null) =>
    isInCell && node?.type.name === "table" ? Math.max(0, depth - CELL_DEPTH) : depth;
  return new Slice(
    withPlainTables(content, isInCell),
    open(openStart, content.firstChild),
    open(openEnd, content.lastChild),
  );
}

export const PastedTables = Extension.create({
  name: "pastedTables",
  addProseMirrorPlugins: () => [new Plugin({ props: { transformPasted: (slice, { state }) => pasted(slice, state) } })],
});

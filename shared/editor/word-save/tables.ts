/** Changes a table cell by cell. New rows and columns are set like those beside them. */
import type { Node } from "@tiptap/pm/model";
import { attributeOf, childOf, contentOf } from "../../xml";
import { type Edit, replace } from "../../xml-edits";
import { differences } from "../difference";
import type { WordCell, WordRow, WordTable } from "../word-blocks";
import { type Paper, writeBlocks } from "./blocks";
import { pairInPlace } from "./pairs";

/** `before`: the old table as the editor had it. */
export function changeTable(paper: Paper, table: WordTable, before: Node, after: Node): Edit[] {
  const { xml } = paper;
  // Worked out once for the whole table, so that the grid and the rows agree on which column went
  // where.
  const columns = pairColumns(before, after);
  const edits: Edit[] = columns.every(([old, now]) => old === now) ? [] : changeGrid(xml, table, columns);
  // Rows are found by the node object itself, which works because the pairs hand back the nodes
  // they were given. The editor's rows must stand in the same order as the file's.
  const rows = new Map(before.children.map((node, index) => [node, table.rows[index] as WordRow]));
  // `last` is the row that a new one is modelled on and `place` is where it goes. Rows that come
  // before any old one stand in front of the first and take it as their model.
  let last: WordRow | undefined = table.rows[0];
  let place = table.rows[0]?.element.start ?? table.element.contentEnd;
  for (const { before: old, after: now } of pairInPlace(before.children, after.children)) {
    const row = old && rows.get(old);
    // Moves on for a deleted row too, so that a row which comes later lands behind it and edits
    // stay in the order of the file.
    if (row) [last, place] = [row, row.element.end];
    if (row && old && now) {
      // An equal row is skipped only while there are no edits yet; once the grid has changed, it
      // goes through its cells as well.
      if (!old.eq(now) || edits.length > 0) edits.push(...changeRow(paper, row, old, now, columns));
    } else if (row) edits.push(replace(row.element, ""));
    else if (now) edits.push({ start: place, end: place, text: newRow(paper, now, last, columns) });
  }
  return edits;
}

/** Which old column each new one was, and -1 where there is none. */
type Columns = readonly (readonly [old: number, now: number])[];

function pairColumns(before: Node, after: Node): Columns {
  // A column is known by the text of its cells from top to bottom, and a row too short for it
  // counts as empty there.
  const textOf = (table: Node, column: number) =>
    table.children.map((row) => row.maybeChild(column)?.textContent ?? "").join("\n");
  const [old, now] = [before, after].map((table) =>
    Array.from({ length: table.firstChild?.childCount ?? 0 }, (_, column) => textOf(table, column)),
  ) as [string[], string[]];
  // With as many columns as before, each stays itself, whatever its words have become.
  if (old.length === now.length) return old.map((_, column) => [column, column] as const);
  const pairs: [number, number][] = [];
  let [place, target] = [0, 0];
  // The empty difference at the end makes the loop pair the equal columns behind the last real
  // one. If a column came in at 1 among three, the pairs are 0 to 0, -1 to 1, 1 to 2 and 2 to 3.
  for (const { from, to, start, end } of [
    ...differences(old, now),
    { from: old.length, to: old.length, start: now.length, end: now.length },
  ]) {
    for (; place < from; place++, target++) pairs.push([place, target]);
    // Changed columns stand in for each other as far as there are as many.
    while (place < to && target < end) pairs.push([place++, target++]);
    for (; place < to; place++) pairs.push([place, -1]);
    for (; target < end; target++) pairs.push([-1, target]);
    [place, target] = [to, Math.max(end, start)];
  }
  return pairs;
}

/** The table stays as wide as it was. */
function changeGrid(xml: string, table: WordTable, columns: Columns): Edit[] {
  const grid = childOf(table.element, "w:tblGrid");
  if (!grid) return [];
  const widths = grid.children.map((column) => Number(attributeOf(xml, column, "w:w") ?? 0));
  const total = widths.reduce((sum, width) => sum + width, 0);
  // A new column starts out with the average width, and then all are scaled to the old total.
  // Widths of 60 and 40 with a new column between them are 60, 50 and 40 at first, and end as 40,
  // 33 and 27.
  const usual = total / Math.max(1, widths.length);
  const kept = columns.filter(([, now]) => now !== -1).map(([old]) => widths[old] ?? usual);
  const share = total / kept.reduce((sum, width) => sum + width, 0);
  const cells = kept.map((width) => `<w:gridCol w:w="${Math.round(width * share)}"/>`);
  return [{ start: grid.contentStart, end: grid.contentEnd, text: cells.join("") }];
}

function changeRow(paper: Paper, row: WordRow, before: Node, after: Node, columns: Columns): Edit[] {
  const edits: Edit[] = [];
  let last = row.cells[0];
  let place = last?.element.start ?? row.element.contentEnd;
  // A -1 finds no cell on its side, so the three branches change, remove or add one. As with rows,
  // a new cell goes behind the last old one and is modelled on it.
  for (const [old, now] of columns) {
    const cell = row.cells[old];
    const wanted = after.maybeChild(now);
    if (cell) [last, place] = [cell, cell.element.end];
    if (cell && wanted) edits.push(...changeCell(paper, cell, before.child(old), wanted));
    else if (cell) edits.push(replace(cell.element, ""));
    else if (wanted) edits.push({ start: place, end: place, text: newCell(paper, wanted, last) });
  }
  return edits;
}

function changeCell(paper: Paper, cell: WordCell, before: Node, after: Node): Edit[] {
  // Counts on the editor's cell showing each line of the file's cell as one child, in the same
  // order.
  const old = cell.lines.map((block, index) => ({ block, node: before.child(index) }));
  return writeBlocks(paper, old, after.children, cell.element);
}

function newRow(paper: Paper, row: Node, model: WordRow | undefined, columns: Columns): string {
  const { xml } = paper;
  const properties = childOf(model?.element, "w:trPr");
  // Only the table's first rows are repeated on each page.
  const head = properties ? contentOf(xml, properties).replace(/<w:tblHeader\b[^>]*\/>/, "") : "";
  const cells = row.children.map((cell, column) => {
    // A cell in a new column, or in a new table, has no old column; it then takes after the last
    // cell of the model row, if there is one.
    const old = columns.find(([, now]) => now === column)?.[0] ?? -1;
    return newCell(paper, cell, model?.cells[old] ?? model?.cells.at(-1));
  });
  return `<w:tr>${head && `<w:trPr>${head}</w:trPr>`}${cells.join("")}</w:tr>`;
}

function newCell({ xml, models }: Paper, cell: Node, model: WordCell | undefined): string {
  // The cell's properties are copied whole, such as its shading, and the model's lines tell how
  // the new text should look.
  const properties = childOf(model?.element, "w:tcPr");
  const head = properties ? xml.slice(properties.start, properties.end) : "";
  const near = models.textsOf(model?.lines ?? []);
  return `<w:tc>${head}${cell.children.map((node) => models.newText(node, near)).join("")}</w:tc>`;
}

/**
 * The size counts in eighths of a point, so these lines are half a point thick.
 */
const LINES = ["top", "left", "bottom", "right", "insideH", "insideV"]
  .map((side) => `<w:${side} w:val="single" w:sz="4" w:space="0" w:color="auto"/>`)
  .join("");

/** As wide as the text. */
export function newTable(paper: Paper, table: Node): string {
  const columns = table.firstChild?.childCount ?? 1;
  const grid = Array.from({ length: columns }, () => `<w:gridCol w:w="${Math.round(TEXT_TWIPS / columns)}"/>`);
  const borders = table.attrs.unlined ? "" : `<w:tblBorders>${LINES}</w:tblBorders>`;
  // Without a model row or columns, the cells get no properties of their own.
  const rows = table.children.map((row) => newRow(paper, row, undefined, []));
  // A width in "pct" counts fiftieths of a percent, so 5000 is the full width.
  return `<w:tbl><w:tblPr><w:tblW w:w="5000" w:type="pct"/>${borders}</w:tblPr><w:tblGrid>${grid.join("")}</w:tblGrid>${rows.join("")}</w:tbl>`;
}

/**
 * In twentieths of a point; two columns get 4680 each.
 */
const TEXT_TWIPS = 9360;

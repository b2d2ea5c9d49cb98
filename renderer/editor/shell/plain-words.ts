/** What is selected in a paper as plain text, with the numbers of its lists and the columns of its tables. */
import { type Editor, getTextSerializersFromSchema } from "@tiptap/core";
import type { ResolvedPos } from "@tiptap/pm/model";
import { pageOf } from "../blocks/lines";
import { firstNumberOf } from "../page/counted-lists";

export function plainWords(editor: Editor): string {
  const { doc, schema, selection } = editor.state;
  const isCourt = pageOf(editor) !== null;
  const drawn = getTextSerializersFromSchema(schema);
  // Of a table each selected cell is a range of its own.
  const ranges = selection.ranges.map(({ $from, $to }) => ({ from: $from.pos, to: $to.pos }));
  ranges.sort((a, b) => a.from - b.from);
  const length = (ranges.at(-1)?.to ?? 0) - (ranges[0]?.from ?? 0);
  let text = "";
  let before: ResolvedPos | undefined;
  for (const range of ranges) {
    doc.nodesBetween(range.from, range.to, (node, pos, parent, index) => {
      const draw = drawn[node.type.name];
      if (node.isTextblock || (node.isBlock && draw)) {
        const place = doc.resolve(pos);
        if (before) text += gapBetween(before, place);
        before = place;
        // Words out of an item are no item.
        if (range.from <= pos + 1 && length > node.nodeSize) text += labelAt(place, isCourt);
      }
      if (draw && parent) text += draw({ node, pos, parent, index, range });
      else if (node.isText) text += node.text?.slice(Math.max(range.from - pos, 0), range.to - pos) ?? "";
      return !draw;
    });
  }
  return text;
}

const LISTS = ["orderedList", "bulletList"];

/** How deep the blocks around a place stand that are of these types, the innermost first. */
const depthsOf = (place: ResolvedPos, types: readonly string[]): number[] =>
  Array.from({ length: place.depth }, (_, outer) => place.depth - outer).filter((depth) =>
    types.includes(place.node(depth).type.name),
  );

/** A tab between cells, a line end between rows and between items, else an empty line. */
function gapBetween(a: ResolvedPos, b: ResolvedPos): string {
  const isShared = (depth: number) => a.depth >= depth && a.before(depth) === b.before(depth);
  const [row] = depthsOf(b, ["tableRow"]);
  if (row && isShared(row)) return isShared(row + 1) ? " " : "\t";
  return [...depthsOf(b, LISTS), ...depthsOf(b, ["table"])].some(isShared) ? "\n" : "\n\n";
}

/** "2. " before the first words of an item. */
function labelAt(place: ResolvedPos, isCourt: boolean): string {
  const [depth, ...around] = depthsOf(place, LISTS);
  if (depth === undefined || depth !== place.depth - 1 || place.index() > 0) return "";
  const list = place.node(depth);
  const number = firstNumberOf(place.doc, list, isCourt) + place.index(depth);
  return "   ".repeat(around.length) + (list.type.name === "bulletList" ? "• " : `${number}. `);
}

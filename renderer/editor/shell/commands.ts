/** Moves a block, adds to a table, and clears formatting without deciding on what the assistant proposes. */
import type { ChainedCommands, Editor } from "@tiptap/core";
import { TextSelection } from "@tiptap/pm/state";
import { selectedRect, TableMap } from "@tiptap/pm/tables";
import { SwapStep } from "../../../shared/editor/swap-step";
import { isSuggestionMark } from "../../../shared/editor/text-marks";

/** Trades the places of the block with the caret and its neighbour above or below. */
export function moveBlock(editor: Editor, direction: -1 | 1): void {
  const { doc, tr, selection } = editor.state;
  const index = selection.$from.index(0);
  const target = index + direction;
  if (target < 0 || target >= doc.childCount) return;
  const upper = Math.min(index, target);
  const [first, second] = [doc.child(upper), doc.child(upper + 1)];
  const start = doc.children.slice(0, upper).reduce((sum, block) => sum + block.nodeSize, 0);
  const middle = start + first.nodeSize;
  tr.step(new SwapStep(start, middle, middle + second.nodeSize));
  const moved = direction < 0 ? start : start + second.nodeSize;
  editor.view.dispatch(tr.setSelection(TextSelection.near(tr.doc.resolve(moved + 1))).scrollIntoView());
  editor.view.focus();
}

/** In the place of an empty line. Marks that wait there for letters would keep the table from taking it. */
export const insertTable = (chain: ChainedCommands): ChainedCommands =>
  chain
    .command(({ tr }) => {
      tr.setStoredMarks([]);
      return true;
    })
    .insertTable({ rows: 3, cols: 3, withHeaderRow: true });

/** The caret goes along, for what is typed next belongs there: into the row's first cell, or the next one of its row. */
export function addToTable(editor: Editor, what: "row" | "column"): void {
  const { tableStart, top, bottom, right } = selectedRect(editor.state);
  const chain = editor.chain().focus();
  (what === "row" ? chain.addRowAfter() : chain.addColumnAfter())
    .command(({ tr }) => {
      const table = tr.doc.nodeAt(tableStart - 1);
      if (!table) return false;
      const cell = TableMap.get(table).positionAt(what === "row" ? bottom : top, what === "row" ? 0 : right, table);
      tr.setSelection(TextSelection.near(tr.doc.resolve(tableStart + cell + 1)));
      return true;
    })
    .scrollIntoView()
    .run();
}

/** Proposals stay: without their marks the text would change before anybody has decided. */
export function clearFormatting(editor: Editor): void {
  const { schema, selection } = editor.state;
  const marks = Object.values(schema.marks).filter((mark) => !isSuggestionMark(mark.create()));
  editor
    .chain()
    .focus()
    .command(({ tr }) => {
      for (const { $from, $to } of selection.ranges) for (const mark of marks) tr.removeMark($from.pos, $to.pos, mark);
      return true;
    })
    .clearNodes()
    .run();
}

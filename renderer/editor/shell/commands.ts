/** Moves a block of the paper up or down, and clears formatting without deciding on what the assistant proposes. */
import type { Editor } from "@tiptap/core";
import { TextSelection } from "@tiptap/pm/state";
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

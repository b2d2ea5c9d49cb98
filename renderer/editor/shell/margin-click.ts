import { TextSelection } from "@tiptap/pm/state";
import type { EditorView } from "@tiptap/pm/view";

type Press = Pick<MouseEvent, "target" | "clientX" | "clientY">;

/** A press in the page's margin leads to the line beside it. What is typed next would otherwise go nowhere. */
export function writeFromMargin(view: EditorView, { target, clientX, clientY }: Press): void {
  const isMargin = target instanceof Element && target.classList.contains("tde-sheet");
  // Somebody may have marked words from there.
  if (!isMargin || !view.editable || !getSelection()?.isCollapsed) return;
  const { left, right, top, bottom } = view.dom.getBoundingClientRect();
  const within = (value: number, from: number, to: number) => Math.min(Math.max(value, from + 1), to - 1);
  const place = view.posAtCoords({ left: within(clientX, left, right), top: within(clientY, top, bottom) });
  const { doc, tr } = view.state;
  if (!place || !doc.resolve(place.pos).parent.inlineContent) return;
  view.dispatch(tr.setSelection(TextSelection.create(doc, place.pos)));
  view.focus();
}

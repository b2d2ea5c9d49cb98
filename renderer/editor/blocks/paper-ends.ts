/** The keys that lead to the first and the last place of a paper where one can write: Ctrl+Home and Ctrl+End. */
import { isMacOS } from "@tiptap/core";
import { Selection, TextSelection } from "@tiptap/pm/state";
import type { EditorView } from "@tiptap/pm/view";
import { enterBlock } from "./field-steps";

type Keys = Pick<KeyboardEvent, "key" | "altKey" | "ctrlKey" | "metaKey">;

export function paperEndOf({ key, altKey, ctrlKey, metaKey }: Keys): "start" | "end" | undefined {
  if (altKey || ctrlKey === isMacOS() || metaKey !== isMacOS()) return undefined;
  const [start, end] = isMacOS() ? ["ArrowUp", "ArrowDown"] : ["Home", "End"];
  return key === start ? "start" : key === end ? "end" : undefined;
}

/** The browser finds no way past a caption or a signature, whose words stand in fields of their own. */
export function goToPaperEnd(view: EditorView, end: "start" | "end", isSelecting: boolean): void {
  const { doc, selection, tr } = view.state;
  const [block, position] =
    end === "start" ? [doc.firstChild, 0] : [doc.lastChild, doc.content.size - (doc.lastChild?.nodeSize ?? 0)];
  const element = block?.isAtom && !isSelecting ? view.nodeDOM(position) : null;
  if (element instanceof Element && (enterBlock(element, end) || enterForm(element, end))) return;
  const place = Selection.findFrom(doc.resolve(end === "start" ? 0 : doc.content.size), end === "start" ? 1 : -1, true);
  if (!place) return;
  const isExtended = isSelecting && selection instanceof TextSelection;
  view.dispatch(
    tr.setSelection(isExtended ? TextSelection.create(doc, selection.anchor, place.head) : place).scrollIntoView(),
  );
  view.focus();
}

/** The lines and choices of a printed form are inputs, with keys of their own. */
function enterForm(form: Element, end: "start" | "end"): boolean {
  const inputs = form.querySelectorAll<HTMLInputElement | HTMLTextAreaElement>("input, textarea");
  const input = [...inputs].at(end === "start" ? 0 : -1);
  if (!input) return false;
  const caret = end === "start" ? 0 : input.value.length;
  input.focus();
  input.setSelectionRange(caret, caret);
  return true;
}

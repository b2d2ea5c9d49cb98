/** Places words in a text with formats, such as a paper: where its caret is, or was before it went elsewhere. */
import type { Editor, EditorEvents } from "@tiptap/core";
import { withBreaks } from "../../../shared/text/dictated";
import { fitBetween } from "./text-field";

type Span = { start: number; end: number };

export function createEditableWords(element: HTMLElement) {
  const { editor } = element as HTMLElement & { editor?: Editor };
  let caret = caretIn(element);
  const remember = () => {
    caret = caretIn(element) ?? caret;
  };
  document.addEventListener("selectionchange", remember);
  /** Meant to be replaced. What is selected only later was reached by a click with the talk keys down. */
  const hasSelected = editor ? !editor.state.selection.empty : caret !== undefined && caret.end > caret.start;

  /** Where the words belong. What is typed while they are still being written down stands behind them. */
  let due = editor ? caretOf(editor) : 0;
  const follow = ({ editor: now, transaction }: EditorEvents["transaction"]) => {
    if (transaction.docChanged) due = transaction.mapping.map(due, -1);
    else if (transaction.selectionSet) due = caretOf(now);
  };
  editor?.on("transaction", follow);

  return {
    /** The words of an earlier dictation are in their place: these follow them. */
    comeNext(): void {
      if (editor) due = caretOf(editor);
    },
    place(heard: string): boolean {
      if (!element.isConnected) return false;
      const paragraphs = editor ? withBreaks(heard).split(/\n+/) : [heard];
      const text = paragraphs.join(" ").trim();
      if (!hasSelected && editor && due !== caretOf(editor) && insertAt(editor, due, text)) return true;
      const isFocused = element.contains(document.activeElement);
      if (!hasSelected && editor) editor.commands.setTextSelection(caretOf(editor));
      else if (!hasSelected && isFocused) leaveSelection();
      if (editor && paragraphs.length > 1) return insertParagraphs(editor, paragraphs);
      if (isFocused) return typeHere(text);
      // An editor knows its caret better than the page does: it moves with what others write.
      if (editor) return insertInto(editor, text);
      return caret !== undefined && typeAt(element, hasSelected ? caret : { ...caret, start: caret.end }, text);
    },
    release() {
      document.removeEventListener("selectionchange", remember);
      editor?.off("transaction", follow);
    },
  };
}

/** Where the selection was begun, or in what was selected as a whole. */
function caretOf({ state: { doc, selection } }: Editor): number {
  let place = selection.anchor;
  while (place < doc.content.size && !doc.resolve(place).parent.inlineContent) place++;
  return place;
}

/** The caret goes back to where the selection was begun. */
function leaveSelection(): void {
  const selection = getSelection();
  if (selection?.anchorNode) selection.collapse(selection.anchorNode, selection.anchorOffset);
}

function typeHere(text: string): boolean {
  const range = rangeOf(getSelection());
  const before = range?.startContainer.textContent?.slice(0, range.startOffset) ?? "";
  const after = range?.endContainer.textContent?.slice(range.endOffset) ?? "";
  return document.execCommand("insertText", false, fitBetween(before, text, after));
}

/** Each begins as if Enter was pressed, so that it is set as the paper wants it. */
function insertParagraphs(editor: Editor, [first = "", ...more]: readonly string[]): boolean {
  if (first) insertInto(editor, first);
  for (const text of more) {
    editor.commands.enter();
    if (text) insertInto(editor, text);
  }
  return true;
}

function insertInto({ view }: Editor, text: string): boolean {
  const { $from, $to } = view.state.selection;
  const before = $from.parent.textBetween(0, $from.parentOffset, "\n", " ");
  const after = $to.parent.textBetween($to.parentOffset, $to.parent.content.size, "\n", " ");
  view.dispatch(view.state.tr.insertText(fitBetween(before, text, after)));
  return true;
}

/** The caret stays with what is being typed. */
function insertAt({ view }: Editor, place: number, text: string): boolean {
  const { doc, tr } = view.state;
  const { parent, parentOffset } = doc.resolve(Math.min(place, doc.content.size));
  if (!parent.inlineContent) return false;
  const before = parent.textBetween(0, parentOffset, "\n", " ");
  const after = parent.textBetween(parentOffset, parent.content.size, "\n", " ");
  view.dispatch(tr.insertText(fitBetween(before, text, after), place));
  return true;
}

/** Borrows the focus for the moment of typing. */
function typeAt(element: HTMLElement, caret: Span, text: string): boolean {
  const selection = getSelection();
  const focused = document.activeElement;
  const selected = rangeOf(selection)?.cloneRange();
  element.focus({ preventScroll: true });
  const [start, end] = [pointAt(element, caret.start), pointAt(element, caret.end)];
  selection?.setBaseAndExtent(...start, ...end);
  const isTyped = typeHere(text);
  element.blur();
  if (!(focused instanceof HTMLElement)) return isTyped;
  focused.focus({ preventScroll: true });
  if (selected && focused.isContentEditable) {
    selection?.removeAllRanges();
    selection?.addRange(selected);
  }
  return isTyped;
}

const rangeOf = (selection: Selection | null): Range | undefined =>
  selection && selection.rangeCount > 0 ? selection.getRangeAt(0) : undefined;

/** Counted in letters: the elements around them are drawn anew when the focus comes and goes. */
function caretIn(element: HTMLElement): Span | undefined {
  const range = rangeOf(getSelection());
  if (!range || !element.contains(range.commonAncestorContainer)) return undefined;
  const before = document.createRange();
  before.selectNodeContents(element);
  before.setEnd(range.startContainer, range.startOffset);
  const start = before.toString().length;
  return { start, end: start + range.toString().length };
}

function pointAt(element: HTMLElement, place: number): [Node, number] {
  const texts = document.createTreeWalker(element, NodeFilter.SHOW_TEXT);
  let left = place;
  for (let text = texts.nextNode(); text; text = texts.nextNode()) {
    const length = text.textContent?.length ?? 0;
    if (left <= length) return [text, left];
    left -= length;
  }
  return [element, element.childNodes.length];
}

/** Spoken words in a text field: they change while they are heard, and what is typed around them stays as it is. */
import { endsSentence } from "../../../shared/legal/sentence-ends";
import { goOnWith, withBreaks } from "../../../shared/text/dictated";
import { withoutPoints } from "../words/plain-words";
import type { TextField } from "./target";

/** What is added stands apart from the words around it, and is a part of their sentence. */
export function fitBetween(before: string, text: string, after: string): string {
  const words = goOnWith(before, /^\s*\p{Ll}/u.test(after) && closesSentence(text) ? text.slice(0, -1) : text);
  return (before === "" || /\s$/.test(before) ? "" : " ") + words + (/^[\p{L}\p{N}]/u.test(after) ? " " : "");
}

const closesSentence = (text: string): boolean =>
  text.endsWith(".") && endsSentence(text.slice(text.lastIndexOf(" ") + 1));

export function createFieldWords(field: TextField) {
  /** Meant to be replaced. What is selected only later was reached by a click with the talk keys down. */
  const selected = { from: field.selectionStart, to: field.selectionEnd };
  let at: number | undefined;
  let shown = "";
  /** What the words stand in for: it comes back when nothing takes its place after all. */
  let replaced = "";
  /** The user has changed the words, or two places look like them: from then on the text is the user's alone. */
  let isDetached = false;

  /** Changes of ours that the browser can take back, with nobody else's after them, and what stood there before. */
  let undoable = { steps: 0, at: 0, shown: "" };
  let isChanging = false;
  const noticeOthers = () => {
    if (!isChanging) undoable.steps = 0;
  };
  field.addEventListener("input", noticeOthers);

  const find = (): number | undefined => {
    const { value } = field;
    if (at === undefined || value.startsWith(shown, at)) return at;
    const found = shown ? value.indexOf(shown) : -1;
    return found >= 0 && found === value.lastIndexOf(shown) ? found : undefined;
  };

  const begin = (): number => {
    const { selectionStart, selectionEnd, value } = field;
    if (selectionStart === null || selectionEnd === null) return value.length;
    if (selectionStart === selected.from && selectionEnd === selected.to) {
      replaced = value.slice(selectionStart, selectionEnd);
      shown = replaced;
      field.setSelectionRange(selectionEnd, selectionEnd);
    }
    return selectionStart;
  };

  const write = (heard: string, isFinal: boolean): boolean => {
    const text = field instanceof HTMLInputElement ? asLine(heard, field.type) : withBreaks(heard);
    if (isDetached || !field.isConnected) return false;
    at = at === undefined ? begin() : find();
    if (at === undefined) {
      isDetached = true;
      return false;
    }
    const words = text ? fitBetween(field.value.slice(0, at), text, field.value.slice(at + shown.length)) : replaced;
    if (words === shown && !(isFinal && undoable.steps > 1)) return true;
    isChanging = true;
    try {
      change(at, words, isFinal);
    } finally {
      isChanging = false;
    }
    return shown !== "" || words === "";
  };

  const change = (start: number, words: string, isFinal: boolean) => {
    const restoreCaret = holdCaret(field, start, start + shown.length, words.length);
    if (undoable.steps === 0) undoable = { steps: 0, at: start, shown };
    // All the steps in which the words were heard are one for whoever takes them back.
    else if (isFinal && document.activeElement === field) {
      for (let step = 0; step < undoable.steps; step++) document.execCommand("undo");
      ({ at, shown } = undoable);
      undoable.steps = 0;
    }
    const from = at ?? start;
    const around = [field.value.slice(0, from), field.value.slice(from + shown.length)] as const;
    if (typeOver(field, from, from + shown.length, words)) undoable.steps += 1;
    else {
      field.setRangeText(words, from, from + shown.length);
      field.dispatchEvent(new InputEvent("input", { bubbles: true, inputType: "insertText", data: words }));
      undoable.steps = 0;
    }
    shown = formOf(words, field.value, ...around);
    if (shown === words) restoreCaret();
    else undoable.steps = 0;
  };

  const forget = () => {
    at = undefined;
    shown = "";
    replaced = "";
    undoable.steps = 0;
  };

  return {
    show: (text: string): boolean => write(text, false),
    /** True also when the text closed with all the words in it: the last answer often only adds points and capitals. */
    place(text: string): boolean {
      const isPlaced = write(text, true) || withoutPoints(shown) === withoutPoints(withBreaks(text));
      if (!isPlaced) write("", true);
      forget();
      return isPlaced;
    },
    clear(): void {
      if (at !== undefined) write("", true);
      forget();
    },
    release: () => field.removeEventListener("input", noticeOthers),
  };
}

/** Whatever is said is written down like a sentence; a name or a date has no point at its end, and nothing is found by one. */
const asLine = (text: string, type: string): string =>
  closesSentence(text) || (type === "search" && text.endsWith(".")) ? text.slice(0, -1) : text;

/**
 * How words stand in a field between two texts: a phone field gives a number its form, and puts the caret right, while it
 * is written. What a field cuts off at its limit is lost, and the rest is no form of the words.
 */
function formOf(words: string, value: string, before: string, after: string): string {
  const end = value.length - after.length;
  if (end < before.length || !value.startsWith(before) || !value.endsWith(after)) return words;
  const form = value.slice(before.length, end);
  return form && words.startsWith(form) ? words : form;
}

/** As if typed, so that the browser can take it back. It types only where the focus is. */
function typeOver(field: TextField, start: number, end: number, text: string): boolean {
  if (document.activeElement !== field) return false;
  field.setSelectionRange(start, end);
  return text ? document.execCommand("insertText", false, text) : start === end || document.execCommand("delete");
}

/** The caret goes along only where it stood behind the words: letters typed elsewhere must not land among them. */
function holdCaret(field: TextField, start: number, end: number, length: number): () => void {
  const { selectionStart, selectionEnd, selectionDirection, scrollTop } = field;
  const move = (place: number) => (place >= end ? place + length - (end - start) : Math.min(place, start + length));
  const isBehind = selectionStart === end && selectionEnd === end;
  return () => {
    if (selectionStart === null || selectionEnd === null) return;
    field.setSelectionRange(move(selectionStart), move(selectionEnd), selectionDirection ?? "none");
    if (!isBehind) field.scrollTop = scrollTop;
  };
}

/** Spoken words in a text field: they change while they are heard, and what is typed around them stays as it is. */
import type { TextField } from "./target";

/** Between what stands there and what is added. */
export const joinerAfter = (before: string): string => (before === "" || /\s$/.test(before) ? "" : " ");

export function createFieldWords(field: TextField) {
  let at: number | undefined;
  let shown = "";
  /** The user has changed the words, or two places look like them: from then on the text is the user's alone. */
  let isDetached = false;

  const find = (): number | undefined => {
    const { value } = field;
    if (at === undefined || value.startsWith(shown, at)) return at;
    const found = shown ? value.indexOf(shown) : -1;
    return found >= 0 && found === value.lastIndexOf(shown) ? found : undefined;
  };

  const replace = (text: string, change: (start: number, end: number, text: string) => void): boolean => {
    if (isDetached || !field.isConnected) return false;
    if (at === undefined) {
      at = field.selectionStart ?? field.value.length;
      shown = "";
    } else at = find();
    if (at === undefined) {
      isDetached = true;
      return false;
    }
    const words = text && joinerAfter(field.value.slice(0, at)) + text;
    change(at, at + shown.length, words);
    shown = words;
    return true;
  };

  const forget = () => {
    at = undefined;
    shown = "";
  };

  return {
    show: (text: string): boolean =>
      replace(text, (start, end, words) => {
        if (field.value.slice(start, end) !== words) replaceRange(field, start, end, words);
      }),
    /** For good, and in a way that can be undone. */
    place(text: string): boolean {
      const isPlaced = replace(text, (start, end, words) => typeRange(field, start, end, words));
      forget();
      return isPlaced;
    },
    clear(): void {
      if (at !== undefined) replace("", (start, end, words) => replaceRange(field, start, end, words));
      forget();
    },
  };
}

/** The caret goes along only where it stood behind the words: letters typed elsewhere must not land among them. */
function replaceRange(field: TextField, start: number, end: number, text: string): void {
  const move = (place: number) =>
    place >= end ? place + text.length - (end - start) : Math.min(place, start + text.length);
  const { selectionStart, selectionEnd, selectionDirection } = field;
  field.setRangeText(text, start, end, "preserve");
  if (selectionStart !== null && selectionEnd !== null) {
    field.setSelectionRange(move(selectionStart), move(selectionEnd), selectionDirection ?? "none");
  }
  field.dispatchEvent(new InputEvent("input", { bubbles: true, inputType: "insertText", data: text }));
}

/** As if typed at one stroke, which the browser can take back; it types only where the focus is. */
function typeRange(field: TextField, start: number, end: number, text: string): void {
  const caret = [field.selectionStart ?? end, field.selectionEnd ?? end] as const;
  replaceRange(field, start, end, "");
  field.setSelectionRange(start, start);
  const isTyped = document.activeElement === field && document.execCommand("insertText", false, text);
  if (!isTyped) replaceRange(field, start, start, text);
  const move = (place: number) => (place >= end ? place + text.length - (end - start) : place);
  field.setSelectionRange(move(caret[0]), move(caret[1]));
}

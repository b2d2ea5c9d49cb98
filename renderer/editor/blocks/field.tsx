/** A text of a court block that is edited where it stands on the paper. */
import { type CSSProperties, type HTMLAttributes, type KeyboardEvent, useLayoutEffect, useRef } from "react";
import { mergeChange } from "../../../shared/editor/merge";
import type { BlockEdit } from "./block-edit";
import { caretOffset, carryCaret, placeCaret } from "./caret";
import { handoffs, stepTo } from "./field-steps";
import { drawInline } from "./inline-text";
import { paperEndOf } from "./paper-ends";
import { getIn, keyOf, type ListPlace, listOf, type Path, setIn, textAt } from "./paths";

export type FieldProps = {
  edit: BlockEdit;
  path: Path;
  list?: ListPlace;
  /** The stretch of the value that is shown here; such a piece hands the caret on. */
  range?: [number, number];
  as?: "inline" | "line";
  /** Ends the lines of the text, without changing a letter, where they end on paper. Whoever edits it has it in one. */
  layOut?: ((text: string) => string) | undefined;
  /** Shown while the record has no text here. */
  fallback?: string;
  /** The value goes when it is left empty. */
  optional?: boolean;
  /** Each answers true when it has handled the key. */
  onEnter?: (isEmpty: boolean) => boolean;
  onBackspaceEmpty?: () => boolean;
  handoff?: (offset: number) => void;
  className?: string;
  style?: CSSProperties;
  attrs?: HTMLAttributes<HTMLElement> & Record<`data-${string}`, string | number | undefined>;
};

export function Field(props: FieldProps) {
  const {
    edit,
    path,
    range,
    as = "inline",
    layOut = (text) => text,
    optional,
    handoff,
    className = "",
    style,
    attrs,
  } = props;
  const Tag = as === "line" ? "div" : "span";
  const element = useRef<HTMLElement>(null);
  const isFocused = useRef(false);
  /** Meanwhile the browser sets the caret by the text it found under the pointer, which therefore must stay. */
  const isPressed = useRef(false);
  /** What stands in the field: a colleague's change may have come that has not been drawn yet. */
  const drawn = useRef("");
  const key = keyOf(path);
  const value = shownValue(props);
  const [from, to] = range ?? [0, value.length];
  const shown = value.slice(from, to);
  const isFixed = !edit.editable || handoff !== undefined;

  useLayoutEffect(() => {
    const field = element.current;
    if (!field) return;
    const before = drawn.current;
    drawn.current = shown;
    if (isFixed || !isFocused.current) drawInline(field, layOut(shown));
    else if (!isPressed.current && field.textContent !== shown) {
      const caret = caretOffset(field)?.start ?? before.length;
      field.textContent = shown;
      placeCaret(field, carryCaret(caret, before, shown));
    }
    if (handoff && edit.editable) handoffs.set(field, handoff);
    const wanted = edit.pending.current;
    if (wanted?.key !== key || !edit.editable) return;
    const fits = wanted.offset >= from && (wanted.offset < to || wanted.offset === value.length || from === to);
    if (!fits) return;
    edit.pending.current = undefined;
    if (handoff) return handoff(wanted.offset);
    field.focus();
    takeFocus();
    placeCaret(field, wanted.offset - from);
  });

  /** While the caret is in it, a field shows its markup as typed. */
  function takeFocus() {
    const field = element.current;
    if (!field) return;
    isFocused.current = true;
    const [before, text] = [field.textContent ?? "", drawn.current];
    if (isPressed.current || (before === text && field.childElementCount === 0)) return;
    const { start, end } = caretOffset(field) ?? { start: before.length, end: before.length };
    const places = [start, end].map((place) => carryCaret(place, before, text)) as [number, number];
    if (document.getSelection()?.direction === "backward") places.reverse();
    field.textContent = text;
    placeCaret(field, places[1], places[0]);
  }

  function press() {
    isPressed.current = true;
    const listeners = new AbortController();
    const release = () => {
      listeners.abort();
      isPressed.current = false;
      if (isFocused.current) takeFocus();
    };
    // A press that opens a menu or drags words away has no other end.
    for (const name of ["mouseup", "contextmenu", "keydown"])
      document.addEventListener(name, release, { capture: true, signal: listeners.signal });
  }

  if (isFixed) {
    const marks = edit.editable ? { "data-tde-field": key, "data-tde-base": from } : {};
    return (
      <Tag
        {...attrs}
        {...marks}
        ref={element as never}
        contentEditable={false}
        suppressContentEditableWarning
        className={className}
        style={style}
      />
    );
  }
  return (
    <Tag
      {...attrs}
      data-tde-field={key}
      ref={element as never}
      role="textbox"
      aria-label={labelOf(path)}
      tabIndex={0}
      spellCheck
      contentEditable="plaintext-only"
      suppressContentEditableWarning
      className={`tde-court-field ${className}`}
      style={style}
      onMouseDown={press}
      onFocus={takeFocus}
      onBlur={() => {
        isFocused.current = false;
        const field = element.current;
        if (optional && shownValue(props) === "" && getIn(edit.read(), path) !== undefined) {
          edit.update((record) => setIn(record, path, undefined));
        } else if (field) drawInline(field, layOut(shown));
      }}
      onInput={({ currentTarget }) => {
        const text = (currentTarget.textContent ?? "").replace(/\r\n|[\r\n]/g, " ");
        // A word is taken back whole, as in the text around.
        const burst = `${key}/${text.split(/\s+/).length}`;
        const before = drawn.current;
        drawn.current = text;
        edit.update((record) => {
          const current = getIn(record, path) ?? before;
          return setIn(withList(record, props.list), path, mergeChange(before, text, current));
        }, burst);
      }}
      onKeyDown={(event) => {
        if (element.current) handleKey(event, element.current, props);
      }}
    />
  );
}

/** "first/names/0" reads "first names 1". */
const labelOf = (path: Path) =>
  path
    .map((segment) =>
      typeof segment === "number" ? segment + 1 : segment.replace(/[A-Z]/g, (letter) => ` ${letter.toLowerCase()}`),
    )
    .join(" ");

const shownValue = ({ edit, ...place }: FieldProps): string => textAt(edit.read(), place);

/** The first change of a list that was only shown writes it down. */
const withList = <T,>(record: T, list: ListPlace | undefined): T =>
  list && !Array.isArray(getIn(record, list.path)) ? setIn(record, list.path, listOf(record, list)) : record;

function handleKey(event: KeyboardEvent, field: HTMLElement, props: FieldProps): void {
  const { edit, list } = props;
  if (paperEndOf(event)) return;
  const { key, shiftKey, altKey } = event;
  const done = () => event.preventDefault();
  const isCommand = event.ctrlKey || event.metaKey;
  const letter = key.toLowerCase();
  if (isCommand && (letter === "z" || letter === "y")) {
    done();
    if (letter === "y" || shiftKey) edit.redo();
    else edit.undo();
    // What was taken back may have been this very field.
    requestAnimationFrame(() => field.isConnected || edit.exit("select"));
    return;
  }
  if (isCommand && letter === "a") {
    // Chromium selects nothing in a field inside another editor.
    done();
    document.getSelection()?.selectAllChildren(field);
    return;
  }
  const caret = caretOffset(field);
  const length = field.textContent?.length ?? 0;
  const isAtStart = caret?.start === 0 && caret.end === 0;
  const isAtEnd = caret?.start === length && caret.end === length;
  const step = (direction: -1 | 1, end: "start" | "end") => stepTo(field, edit, direction, end);
  if (key === "Escape") {
    done();
    event.stopPropagation();
    field.blur();
    edit.exit("select");
  } else if (key === "Tab") {
    done();
    if (shiftKey) step(-1, "end");
    else step(1, "start");
  } else if ((key === "Home" || key === "End") && field.tagName === "SPAN" && !shiftKey) {
    // By itself the caret would leave the field for the end of the paper's line.
    done();
    placeCaret(field, key === "Home" ? 0 : length);
  } else if (altKey && list && (key === "ArrowUp" || key === "ArrowDown")) {
    done();
    moveItem(edit, list, key === "ArrowUp" ? -1 : 1, caret?.start ?? 0);
  } else if ((key === "ArrowUp" || key === "ArrowLeft") && isAtStart && !altKey && !shiftKey) {
    done();
    step(-1, "end");
  } else if ((key === "ArrowDown" || key === "ArrowRight") && isAtEnd && !altKey && !shiftKey) {
    done();
    step(1, "start");
  } else if (key === "Enter") {
    done();
    pressEnter(props, length === 0, caret ?? { start: 0, end: 0 }, step);
  } else if (key === "Backspace" && isAtStart) {
    if (pressBackspace(props, length === 0, step)) done();
  } else if (key === "Delete" && isAtEnd && list) {
    const items = listOf(edit.read(), list);
    const next = items[list.index + 1];
    if (next === undefined) return;
    done();
    changeList(edit, list, items.toSpliced(list.index, 2, (items[list.index] ?? "") + next), list.index, length);
  }
}

type Step = (direction: -1 | 1, end: "start" | "end") => void;

function pressEnter(
  { edit, list, onEnter }: FieldProps,
  isEmpty: boolean,
  caret: { start: number; end: number },
  step: Step,
) {
  if (!list) {
    if (!onEnter?.(isEmpty)) step(1, "start");
    return;
  }
  const items = listOf(edit.read(), list);
  if (isEmpty && list.index === items.length - 1 && onEnter?.(true)) return;
  const item = items[list.index] ?? "";
  const halves = [item.slice(0, caret.start), item.slice(Math.min(caret.end, item.length))];
  changeList(edit, list, items.toSpliced(list.index, 1, ...halves), list.index + 1, 0);
}

function pressBackspace({ edit, list, optional, onBackspaceEmpty }: FieldProps, isEmpty: boolean, step: Step): boolean {
  if (!list) {
    if (optional && isEmpty) step(-1, "end");
    else if (!(isEmpty && onBackspaceEmpty?.())) return false;
    return true;
  }
  const items = listOf(edit.read(), list);
  const { index, min = 1, dropWhenEmpty } = list;
  const before = items[index - 1];
  if (before !== undefined) {
    changeList(edit, list, items.toSpliced(index - 1, 2, before + (items[index] ?? "")), index - 1, before.length);
    return true;
  }
  if (isEmpty && (items.length > min || (dropWhenEmpty && items.length === 1))) {
    const left = items.slice(1);
    // The field before is looked for while this one still stands.
    if (left.length === 0) step(-1, "end");
    changeList(edit, list, left.length === 0 && dropWhenEmpty ? undefined : left, 0, 0);
    return true;
  }
  return isEmpty && onBackspaceEmpty?.() === true;
}

function moveItem(edit: BlockEdit, list: ListPlace, direction: -1 | 1, offset: number): void {
  const items = listOf(edit.read(), list);
  const [item, other] = [items[list.index], items[list.index + direction]];
  if (item === undefined || other === undefined) return;
  changeList(
    edit,
    list,
    items.with(list.index, other).with(list.index + direction, item),
    list.index + direction,
    offset,
  );
}

function changeList(edit: BlockEdit, { path }: ListPlace, items: string[] | undefined, index: number, offset: number) {
  if (items && items.length > 0) edit.focusLater([...path, index], offset);
  edit.update((record) => setIn(record, path, items));
}

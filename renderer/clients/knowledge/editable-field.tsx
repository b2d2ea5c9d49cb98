/** One value of a client's record. It reads as text until it is pressed, and each change is saved by itself. */
import { Trash2 } from "lucide-react";
import { type KeyboardEvent, useCallback, useEffect, useRef, useState } from "react";
import { shorten } from "../../../shared/text/cut-text";
import {
  Collapse,
  ConfirmModal,
  DateInput,
  errKind,
  FieldNote,
  formatCalendarDay,
  notify,
  parseDay,
  reportCaught,
  Understood,
  useEscapeKey,
  useLatest,
  useShown,
  useUnsaved,
} from "../../kit";
import { NewerTextChoice, newerWordsIn, tellUnsaved } from "../../platform/newer-text";
import { checkEdit, type Edit, type FieldKind } from "./check-edited-value";

type EditableFieldProps = {
  label: string;
  /**
   * Undefined is treated as "", so a value that was never given and an emptied one look and behave
   * alike.
   */
  value: string | undefined;
  /** `from` is what the edit began with. Answers with false when the user has given the change up. */
  onSave: (text: string, from: string) => Promise<unknown>;
  canEdit?: boolean;
  kind?: FieldKind;
  /** Makes it a list to choose from. */
  options?: readonly string[];
  /** Can't be emptied. */
  required?: boolean;
  placeholder?: string;
  /** Opens the field as soon as it is true. */
  autoEdit?: boolean;
  /**
   * Called when an edit closes by a save, by leaving it unchanged or by Escape. A refused or
   * failed save keeps the field open and doesn't call it.
   */
  onEditEnd?: () => void;
  multiline?: boolean;
  emptyText?: string;
  /** What is taken off the record: "this name". */
  removeNoun?: string;
  className?: string;
};

/**
 * Longest piece of a value quoted in the removal dialog or in a notice. What is saved is not cut.
 */
const MOST_SHOWN = 160;

/**
 * Draws the value as a button, or as a control while `useEdit` holds a draft, with the error, the
 * choice about newer words and the removal dialog around it. Removing goes straight to `onSave`
 * with "" and the present value, without a draft.
 */
export function EditableField(props: EditableFieldProps) {
  const { label, value = "", canEdit = true, required = false, multiline = false, className = "" } = props;
  const edit = useEdit(props, value);
  const [isRemoving, setIsRemoving] = useState(false);
  // A stored date that can't be parsed is shown just as it is stored.
  const day = props.kind === "date" ? parseDay(value) : undefined;
  const words = day === undefined ? value : formatCalendarDay(day);
  const shown = words || <span className="text-muted">{props.emptyText}</span>;
  const text = `min-w-0 wrap-anywhere ${multiline ? "whitespace-pre-wrap" : ""} ${className}`;
  // Stands after the hooks, since React needs them called in the same order when `canEdit` changes
  // between renders.
  if (!canEdit) return <div className={text}>{shown}</div>;

  // The dashed box invites a first note. It goes away once editing begins or there is text.
  const isEmptyBox = multiline && value === "" && !edit.draft;
  const frame = multiline
    ? `min-h-18 rounded-control border p-3 ${isEmptyBox ? "border-dashed border-line-field" : "border-transparent"} ${value === "" ? "" : "-mt-2 -ml-[13px]"}`
    : "-mx-2 -my-1 rounded-control border border-transparent px-[7px] py-[3px]";
  const inEdit = edit.error ? "border-danger! bg-surface" : "border-line-field! bg-surface";
  return (
    <div className="grid min-w-0 grid-cols-[minmax(0,1fr)]">
      <div className="group/field flex min-w-0 items-start gap-1">
        {edit.draft ? (
          <div className={`min-w-0 ${multiline ? "flex-1" : "max-w-full"} ${frame} ${inEdit}`}>
            <EditControl {...props} edit={edit} draft={edit.draft} />
          </div>
        ) : (
          <button
            ref={edit.opener}
            type="button"
            onClick={edit.begin}
            className={`${text} ${frame} text-left hover:border-line-field hover:bg-surface ${multiline ? "flex-1" : ""}`}
          >
            <span className="sr-only">Edit {label}: </span>
            <span
              key={edit.saves}
              className={`rounded-mark ${edit.saves > 0 && value ? "animate-flash [animation-duration:0.9s]" : ""}`}
            >
              {shown}
            </span>
          </button>
        )}
        {!required && value !== "" && !edit.draft && (
          <button
            type="button"
            aria-label={`Remove ${label}`}
            data-tip="Remove"
            onClick={() => setIsRemoving(true)}
            className={`grid size-6 flex-none place-items-center rounded-control text-muted opacity-0 group-hover/field:opacity-100 hover:bg-sunken hover:text-danger focus-visible:opacity-100 ${multiline ? "mt-1" : "-my-0.5 ml-1"}`}
          >
            <Trash2 aria-hidden="true" className="icon size-3.5!" />
          </button>
        )}
      </div>
      <Collapse open={edit.error !== undefined} openMs={200} closeMs={160}>
        <FieldNote error={edit.error} className="pt-1.5" />
      </Collapse>
      {edit.newer && edit.draft && (
        <NewerTextChoice
          words={edit.newer}
          edit={edit.draft}
          save={props.onSave}
          onDone={() => edit.settle(edit.draft?.text)}
        />
      )}
      <ConfirmModal
        open={isRemoving}
        tone="danger"
        title={`Remove ${props.removeNoun ?? label.toLowerCase()}?`}
        body={
          <>
            <strong>{shorten(words, MOST_SHOWN)}</strong> will be taken off the record. You can add it again later.
          </>
        }
        confirmLabel="Remove"
        busyLabel="Removing…"
        onConfirm={() => props.onSave("", value)}
        onClose={() => setIsRemoving(false)}
      />
    </div>
  );
}

type Editing = ReturnType<typeof useEdit>;

/**
 * Picks a select when there are options, then a date input, a textarea or a plain input. It keeps
 * no text of its own: each control shows the draft and hands changes back to `useEdit`. It is
 * mounted when a draft begins and removed when the draft ends.
 */
function EditControl(props: EditableFieldProps & { edit: Editing; draft: Edit }) {
  const { label, options, kind = "text", multiline, edit, draft, className = "" } = props;
  // The intersection type lets one ref fit whichever of the three elements is drawn.
  const control = useRef<HTMLInputElement & HTMLTextAreaElement & HTMLSelectElement>(null);
  // Runs once for each opening. The huge position is clamped to the length of the text, which puts
  // the caret at the end; a select has no `setSelectionRange` and is only focused.
  useEffect(() => {
    const field = control.current;
    field?.focus();
    if (field && "setSelectionRange" in field) field.setSelectionRange(9e9, 9e9);
  }, []);
  const look = `block max-w-full bg-transparent outline-none disabled:text-muted ${className}`;
  // Disabled during a save, so the text can't drift away from what was sent.
  const shared = { ref: control, "aria-label": label, disabled: edit.isBusy, value: draft.text };
  // A choice is a finished edit, so it is saved at once. Leaving the list without choosing has
  // nothing to save and merely ends the edit.
  if (options) {
    return (
      <select
        {...shared}
        onChange={({ target }) => edit.commit(target.value)}
        onBlur={() => edit.end()}
        className={look}
      >
        <option value="">Not on record</option>
        {options.map((option) => (
          <option key={option} value={option}>
            {option}
          </option>
        ))}
      </select>
    );
  }
  const typed = {
    ...shared,
    placeholder: props.placeholder,
    "aria-invalid": edit.error ? (true as const) : undefined,
  };
  // Leaving a text field saves it. The text is read from the element itself, so it doesn't depend
  // on the last render of the draft.
  const onBlur = ({ target }: { target: HTMLInputElement | HTMLTextAreaElement }) => edit.commit(target.value);
  const onKeyDown = (press: KeyboardEvent<HTMLInputElement | HTMLTextAreaElement>) => {
    // An Enter that confirms a character being composed, as in Japanese input, belongs to the
    // input method and must not save.
    if (press.key !== "Enter" || press.nativeEvent.isComposing) return;
    // In a multiline field plain Enter makes a new line; Ctrl or Cmd with Enter saves.
    if (multiline && !press.ctrlKey && !press.metaKey) return;
    press.preventDefault();
    // For a date the draft is what counts, as it is in `onLeave`. The `true` marks an ending by
    // key, which later returns focus to the button.
    edit.commit(kind === "date" ? draft.text : press.currentTarget.value, true);
  };
  if (kind === "date") {
    const date = { value: draft.text, lies: "birth" } as const;
    return (
      <>
        <DateInput
          {...typed}
          {...date}
          onChange={edit.type}
          onLeave={() => edit.commit(draft.text)}
          onKeyDown={onKeyDown}
          className={`w-44 pr-9 ${look}`}
        />
        <span className="text-small text-muted">
          <Understood {...date} />
        </span>
      </>
    );
  }
  if (multiline) {
    return (
      <textarea
        {...typed}
        onBlur={onBlur}
        rows={2}
        onChange={({ target }) => edit.type(target.value)}
        onKeyDown={onKeyDown}
        className={`field-sizing-content w-full resize-none overflow-hidden ${look}`}
      />
    );
  }
  return (
    <input
      {...typed}
      type="text"
      inputMode={kind === "email" ? "email" : undefined}
      onBlur={onBlur}
      onChange={(event) => edit.type(event.target.value)}
      onKeyDown={onKeyDown}
      className={`field-sizing-content min-w-10 ${look}`}
    />
  );
}

/**
 * Holds one edit from opening to its end. `begin` makes the draft, `type` changes it, `commit`
 * checks and saves it, and `end` drops it. A failure keeps the draft, either with an error or with
 * a colleague's newer words, which `settle` then resolves. Unmounting is the last chance to save
 * what is left.
 */
function useEdit(props: EditableFieldProps, value: string) {
  const { label, canEdit = true, autoEdit = false, required = false, kind = "text" } = props;
  const [draft, setDraft] = useState<Edit>();
  const [isBusy, setIsBusy] = useState(false);
  const [error, setError] = useState<string>();
  const [saves, setSaves] = useState(0);
  /** What somebody else has saved since the edit began: the user decides, and nothing saves itself until then. */
  const [newer, setNewer] = useState<ReturnType<typeof newerWordsIn>>();
  const opener = useRef<HTMLButtonElement>(null);
  // Kept in a ref because it must outlast the render that removes the control, without causing
  // one.
  const takesFocusBack = useRef(false);
  const isShown = useShown();
  // Handlers that go on after an await, and the cleanup on unmounting, read from here; their own
  // closures would hold the values of an older render.
  const latest = useLatest({ ...props, value, draft, isBusy, newer });
  // Opening a field without changing it doesn't count as unsaved work.
  useUnsaved(draft !== undefined && draft.text !== draft.from);

  const begin = () => {
    // An edit already open is kept, so a second call can't replace typed words with the stored
    // value.
    if (!canEdit || draft) return;
    setError(undefined);
    // `from` stays as it was at the opening while `text` changes, so a save can tell what the
    // writer had seen even if the stored value has moved on.
    setDraft({ text: value, from: value });
  };
  // biome-ignore lint/correctness/useExhaustiveDependencies: opened once each time that it turns true
  useEffect(() => {
    if (autoEdit) begin();
  }, [autoEdit]);

  // Closes the edit whether it was saved or not, and clears whatever belonged to it. `byKey` says
  // whether focus should go back to the button; after a blur it stays where the user went.
  const end = (byKey = false) => {
    takesFocusBack.current = byKey;
    setDraft(undefined);
    setIsBusy(false);
    setError(undefined);
    setNewer(undefined);
    latest.current.onEditEnd?.();
  };
  // Escape throws the draft away unsaved. It is off during a save, which can no longer be taken
  // back.
  useEscapeKey(() => end(true), draft !== undefined && !isBusy);
  // The button is drawn only once the draft is gone, so focus has to wait for this effect; at the
  // time of `end` there is nothing to focus.
  useEffect(() => {
    if (draft || !takesFocusBack.current) return;
    takesFocusBack.current = false;
    opener.current?.focus();
  }, [draft]);

  // For a save that fails after the field has left the screen, where no error line can be shown.
  // It passes on the words and the save function, so that the notice can offer another try.
  const tellGone = useCallback(
    (failure: unknown, left: Edit, save: EditableFieldProps["onSave"]) => {
      reportCaught("editable-field-save", errKind(failure));
      tellUnsaved(label, failure, left, save);
    },
    [label],
  );

  // Checks the typed text, then leaves, refuses or saves. With "2/14/80" typed over "1979-02-14",
  // the check gives "1980-02-14", and that is what `onSave` gets along with the old date.
  const commit = async (typed: string, byKey = false) => {
    const now = latest.current;
    // One edit can ask to be saved twice, as by Enter and then the blur that follows. Once newer
    // words have come in, a blur must not save over them before the user has chosen.
    if (now.isBusy || !now.draft || now.newer) return;
    const { from } = now.draft;
    const result = checkEdit({ text: typed, from }, { value: now.value, required, kind });
    if (result.step === "leave") return end(byKey);
    if (result.step === "refuse") return setError(result.problem);
    setIsBusy(true);
    setError(undefined);
    // A select never calls `type`, so its choice reaches the draft here and stays visible during
    // the save.
    setDraft({ text: typed, from });
    try {
      // Only an answer of exactly false means given up; undefined counts as saved. Raising the
      // count gives the shown text a new key, which restarts the flash.
      if ((await now.onSave(result.text, from)) !== false) setSaves((count) => count + 1);
      end(byKey);
    } catch (failure) {
      if (!isShown.current) return tellGone(failure, { text: result.text, from }, now.onSave);
      const words = newerWordsIn(failure);
      if (words) {
        // The draft stays and the field becomes usable again, so the user can write on while
        // deciding.
        setIsBusy(false);
        return setNewer(words);
      }
      reportCaught("editable-field-save", errKind(failure));
      setIsBusy(false);
      setError("That didn't save. Try again.");
    }
  };
  const type = (text: string) => {
    // Does nothing when the edit has already ended, so a late change can't open it again.
    setDraft((now) => now && { ...now, text });
    setError(undefined);
  };

  // Leaving the screen by a key takes the field away without leaving the field.
  useEffect(
    () => () => {
      const { draft: left, isBusy: isSaving, value: stored, onSave } = latest.current;
      // A save under way reports its own failure from `commit`; saving here too would send the
      // words twice.
      if (!left || isSaving) return;
      const result = checkEdit(left, { value: stored, required, kind });
      // The field would have said so below itself.
      if (result.step === "refuse") {
        notify(`${label} “${shorten(left.text, MOST_SHOWN)}” was not saved. ${result.problem}`, { tone: "bad" });
      }
      // What is left passes silently if it needs no save, such as text that was never changed.
      if (result.step !== "save") return;
      const edit = { text: result.text, from: left.from };
      // Nothing can wait for this promise any more, so its failure is caught here and told as a
      // notice.
      onSave(edit.text, edit.from).catch((failure) => tellGone(failure, edit, onSave));
    },
    [latest, label, required, kind, tellGone],
  );
  // Called when the words held up by newer ones have been dealt with, with the draft text that was
  // decided on. If “Mine” was saved but the field now reads “Mine, and more”, the field stays
  // open, and with `newer` cleared it can save again.
  const settle = (decided?: string) => {
    setNewer(undefined);
    // Whoever has written on meanwhile has new words to save.
    if (latest.current.draft?.text !== decided) return;
    setSaves((count) => count + 1);
    end();
  };
  return { draft, isBusy, error, newer, settle, saves, opener, begin, end, commit, type };
}

/** Text that is its own field: it saves when one leaves it or presses Return, and Escape brings the old text back. */
import { type KeyboardEvent, useEffect, useRef, useState } from "react";
import { useLatest } from "../held-values";
import { useEscapeKey } from "../layers/overlay-stack";
import { notify } from "../layers/passing-notices";
import { SaveNote, useSaving } from "../saving";
import { useUnsaved } from "../unsaved";
import { FieldNote } from "./fields";

type EditableValueProps = {
  label: string;
  value: string;
  /** A failure of it is shown, and the typed text stays. */
  onSave: (value: string) => Promise<unknown>;
  /** What stands there while the value is empty. */
  placeholder?: string;
  /** Return makes a new line instead of saving. */
  multiline?: boolean;
  readOnly?: boolean;
  /** What is wrong with a value, before it is sent. */
  check?: (value: string) => string | undefined;
  /** The type: `text-title font-semibold`, `font-serif text-read`. */
  className?: string;
};

export function EditableValue(props: EditableValueProps) {
  const { label, value, multiline = false, readOnly = false, className = "" } = props;
  const field = useRef<HTMLTextAreaElement>(null);
  // Held from the first moment in the field, so that nobody else's change replaces the text under the caret.
  const [draft, setDraft] = useState<{ text: string; from: string }>();
  const [isInField, setIsInField] = useState(false);
  const [wrong, setWrong] = useState<string>();
  const { saving, save, forget } = useSaving("edit-value");
  const hasChanged = draft !== undefined && draft.text.trim() !== draft.from.trim();
  useUnsaved(hasChanged);

  const settle = (text: string) => {
    const isHeld = document.activeElement === field.current;
    setDraft((now) => (now && (isHeld || now.text !== text) ? { text: now.text, from: text } : undefined));
  };
  const commit = async () => {
    if (!draft || saving.state === "saving") return;
    if (!hasChanged) {
      setWrong(undefined);
      if (saving.state === "failed") forget();
      settle(draft.text);
      return;
    }
    const text = draft.text.trim();
    const problem = props.check?.(text);
    setWrong(problem);
    if (problem) return;
    await save(async () => {
      await props.onSave(text);
      settle(draft.text);
    });
  };
  const revert = () => {
    setDraft(draft && { text: draft.from, from: draft.from });
    setWrong(undefined);
    forget();
  };
  useEscapeKey(revert, hasChanged && isInField);
  // What was written while the save before it ran.
  const latestCommit = useLatest(commit);
  useEffect(() => {
    if (saving.state === "saved" && document.activeElement !== field.current) void latestCommit.current();
  }, [saving, latestCommit]);

  // Leaving the screen takes the field away without leaving the field.
  const unsaved = useLatest(
    hasChanged && saving.state !== "saving" && !props.check?.(draft.text.trim()) ? draft : undefined,
  );
  const latestSave = useLatest(props.onSave);
  useEffect(
    () => () => {
      const left = unsaved.current;
      if (!left) return;
      const save = () => latestSave.current(left.text.trim());
      save().catch(() =>
        notify(`“${label}” was not saved.`, { tone: "bad", action: { label: "Try again", run: save } }),
      );
    },
    [unsaved, latestSave, label],
  );

  const onKeyDown = (press: KeyboardEvent) => {
    if (press.key !== "Enter" || press.nativeEvent.isComposing) return;
    if (multiline && !press.ctrlKey && !press.metaKey) return;
    press.preventDefault();
    void commit();
  };
  return (
    <div className="grid min-w-0 grid-cols-[minmax(0,1fr)]">
      <textarea
        ref={field}
        rows={multiline ? 2 : 1}
        aria-label={label}
        aria-invalid={wrong ? true : undefined}
        readOnly={readOnly}
        placeholder={props.placeholder}
        value={draft?.text ?? value}
        onFocus={() => {
          setIsInField(true);
          if (!readOnly && !draft) setDraft({ text: value, from: value });
        }}
        onChange={({ target }) => {
          const text = multiline ? target.value : target.value.replace(/\n+/g, " ");
          setDraft({ text, from: draft?.from ?? value });
        }}
        onBlur={() => {
          setIsInField(false);
          void commit();
        }}
        onKeyDown={onKeyDown}
        className={`-mx-2 -my-1 field-sizing-content block w-[calc(100%+1rem)] resize-none rounded-control border border-transparent bg-transparent px-[7px] py-[3px] wrap-anywhere focus:outline-2 focus:-outline-offset-1 focus:outline-focus aria-invalid:border-danger ${
          readOnly ? "cursor-text focus:outline-none" : "not-focus:hover:border-line-field focus:bg-surface"
        } ${className}`}
      />
      <FieldNote error={wrong} className="pt-1.5" />
      {!wrong && <SaveNote saving={saving} onRetry={() => void commit()} className="pt-1.5" />}
    </div>
  );
}

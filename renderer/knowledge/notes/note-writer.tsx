import { type RefObject, useRef, useState } from "react";
import { VoiceFieldStatus } from "../../chat/compose/voice-field";
import { FieldNote, INPUT, PlainButton, PrimaryButton } from "../../kit";

/** Writes a note: Return saves it, Escape gives up. */
export function NoteWriter(props: {
  field: RefObject<HTMLTextAreaElement | null>;
  label: string;
  placeholder?: string;
  value: string;
  onChange: (text: string) => void;
  onSave: () => void;
  onCancel: () => void;
  canSave: boolean;
  /** What is typed while the text is on its way would be lost when the writer closes, and the text if it then fails. */
  isBusy: boolean;
  saveLabel?: string;
  problem?: string;
}) {
  return (
    <div className="grid grid-cols-[minmax(0,1fr)] gap-2">
      <VoiceFieldStatus field={props.field} />
      <textarea
        ref={props.field}
        rows={2}
        aria-label={props.label}
        placeholder={props.placeholder}
        value={props.value}
        readOnly={props.isBusy}
        onChange={({ target }) => props.onChange(target.value)}
        onKeyDown={(event) => {
          // While an input method composes a word, both keys are for that word.
          if (event.nativeEvent.isComposing) return;
          if (event.key === "Escape" && !props.isBusy) props.onCancel();
          if (event.key !== "Enter" || event.shiftKey) return;
          event.preventDefault();
          props.onSave();
        }}
        className={`resize-y py-2 ${INPUT}`}
      />
      {props.problem && <FieldNote error={props.problem} />}
      <div className="flex justify-end gap-2">
        <PlainButton size="sm" disabled={props.isBusy} onClick={props.onCancel}>
          Cancel
        </PlainButton>
        <PrimaryButton size="sm" disabled={!props.canSave} onClick={props.onSave}>
          {props.saveLabel ?? "Save"}
        </PrimaryButton>
      </div>
    </div>
  );
}

/** Runs one save at a time. */
export function useOneAtATime() {
  const [isBusy, setIsBusy] = useState(false);
  const running = useRef(false);
  const run = async (save: () => Promise<void>) => {
    if (running.current) return;
    running.current = true;
    setIsBusy(true);
    try {
      await save();
    } finally {
      running.current = false;
      setIsBusy(false);
    }
  };
  return { isBusy, run };
}

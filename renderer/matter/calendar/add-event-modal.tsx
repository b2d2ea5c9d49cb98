/** Puts a date, such as a filing deadline, on the matter's calendar. */
import { type FormEvent, useState, useTransition } from "react";
import {
  BaseModal,
  Choices,
  DateField,
  Field,
  ModalCancelButton,
  ModalError,
  ModalSubmitButton,
  notify,
  parseDay,
  runAction,
  TextAreaField,
  TextField,
  useModalExit,
  useShown,
} from "../../kit";
import { useSay } from "../../platform/firm";
import { EVENT_TYPES, type EventType } from "../../platform/matter/calendar-events";
import type { NewEvent } from "./use-matter-events";

/**
 * Labels are still untranslated here, because `say` comes from a hook and can only be applied
 * during rendering.
 */
const TYPES = EVENT_TYPES.map(({ type, label }) => ({ value: type, label }));

type AddEventModalProps = {
  /** "2027-01-19", for the day that was pressed. */
  defaultDay?: string;
  /**
   * Must reject when the event could not be added; that is what keeps the dialog open and brings
   * up the message.
   */
  onAdd: (event: NewEvent) => Promise<unknown>;
  onClose: () => void;
};

export function AddEventModal({ defaultDay = "", onAdd, onClose }: AddEventModalProps) {
  const say = useSay();
  const { isExiting, beginExit } = useModalExit(onClose);
  // True from the start of the adding until it settles; it locks both buttons and counts in
  // isReady.
  const [isAdding, startTransition] = useTransition();
  // A ref, so that a failure arriving late reads the present state and not that of the render in
  // which submit ran.
  const isShown = useShown();
  const [error, setError] = useState<string>();
  const [title, setTitle] = useState("");
  const [eventType, setEventType] = useState<EventType>("filing_deadline");
  // The pressed day only seeds the field; a later change of the prop doesn't overwrite what the
  // user chose.
  const [day, setDay] = useState(defaultDay);
  const [notes, setNotes] = useState("");
  // A title of spaces counts as empty. isAdding belongs here because submit checks this value too,
  // so pressing Enter again doesn't add the event twice.
  const isReady = title.trim() !== "" && day !== "" && !isAdding;
  const submit = (press: FormEvent) => {
    press.preventDefault();
    if (!isReady) return;
    const startAt = parseDay(day);
    // Compared with undefined and not tested for truth, so a time of 0 would still count as a
    // date.
    if (startAt === undefined) return setError("Enter a valid date");
    // Spreading an empty string adds nothing, so blank notes leave the description out altogether.
    const event = { title: title.trim(), eventType, startAt, ...(notes.trim() && { description: notes.trim() }) };
    // The exit hangs on the success of onAdd: after a failure the dialog stays with all its fields
    // as they were.
    runAction(startTransition, () => onAdd(event).then(beginExit), {
      area: "calendar",
      fallback: "Could not add that date — try again.",
      onStart: () => setError(undefined),
      // The dialog can be closed while the call is under way. An error inside it would then go
      // unseen, so a notification names the event instead.
      onError: (problem) => {
        if (isShown.current) setError(problem);
        else notify(`“${event.title}” is not on the calendar: ${problem}`, { tone: "bad" });
      },
    });
  };
  return (
    <BaseModal
      eyebrow="Schedule"
      title="Add calendar event"
      zIndex={125}
      maxWidth="max-w-lg"
      isExiting={isExiting}
      onRequestClose={beginExit}
      onSubmit={submit}
      footer={
        <>
          <ModalCancelButton onClick={beginExit} disabled={isAdding} />
          <ModalSubmitButton disabled={!isReady} isBusy={isAdding} busyLabel="Adding…">
            Add event
          </ModalSubmitButton>
        </>
      }
    >
      <TextField label="Title" autoFocus placeholder="e.g. Answer due" value={title} onChange={setTitle} />
      <Field label="Type">
        {(aria) => (
          <Choices
            {...aria}
            columns={3}
            value={eventType}
            onChange={setEventType}
            options={TYPES.map(({ value, label }) => ({ value, label: say(label) }))}
          />
        )}
      </Field>
      <DateField label="Date" lies="ahead" value={day} onChange={setDay} />
      <TextAreaField
        label="Notes"
        optional
        rows={2}
        placeholder="Context for this event"
        value={notes}
        onChange={setNotes}
      />
      {error && <ModalError>{error}</ModalError>}
    </BaseModal>
  );
}

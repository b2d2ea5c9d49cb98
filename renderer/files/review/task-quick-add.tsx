/*
 * Shows a small form for one task and sends it to the backend, with the matter and source it was
 * opened for passed on untouched. Title, day and notes live in the component until the form is
 * submitted. Success starts the closing of the dialog; failure leaves it open with the text still
 * in it, or, when it is no longer on screen, is told in a notification.
 */
import { useMutation } from "convex/react";
import type { FunctionArgs } from "convex/server";
import { type FormEvent, useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import {
  BaseModal,
  DateField,
  extractError,
  ModalCancelButton,
  ModalError,
  ModalSubmitButton,
  notify,
  TextAreaField,
  TextField,
  useModalExit,
  useShown,
} from "../../kit";

/**
 * The three picked fields take their types from the backend's own arguments, so a change there
 * shows up here when types are checked.
 */
type TaskQuickAddProps = Pick<FunctionArgs<typeof backend.tasks.create>, "matterId" | "sourceRef" | "sourceKey"> & {
  initialTitle?: string;
  onClose: () => void;
};

/** Writes down one task; `sourceKey` lets the screen that proposed it find it again. */
export function TaskQuickAdd({ matterId, initialTitle = "", sourceRef, sourceKey, onClose }: TaskQuickAddProps) {
  const create = useMutation(backend.tasks.create);
  const { isExiting, beginExit } = useModalExit(onClose);
  const [title, setTitle] = useState(initialTitle);
  const [day, setDay] = useState("");
  const [notes, setNotes] = useState("");
  const [isAdding, setIsAdding] = useState(false);
  const [error, setError] = useState<string>();
  const isShown = useShown();
  // A title of nothing but spaces counts as empty. While a task is being added this is false as
  // well, which keeps a second press of Enter from creating the task twice.
  const isReady = title.trim() !== "" && !isAdding;
  const submit = async (press: FormEvent) => {
    press.preventDefault();
    if (!isReady) return;
    setIsAdding(true);
    setError(undefined);
    try {
      // Blank notes and an unset day go out as undefined, not as empty text. A day such as
      // 2026-03-04 becomes 2026-03-04T12:00:00, which has no zone and is therefore read as local
      // time.
      await create({
        matterId,
        title: title.trim(),
        description: notes.trim() || undefined,
        // Noon stands for the day: no clock change moves it to another one.
        dueAt: day ? new Date(`${day}T12:00:00`).getTime() : undefined,
        sourceRef,
        sourceKey,
      });
      // `isAdding` stays true on this path, so the form can't be sent again while the dialog is
      // closing.
      beginExit();
    } catch (failure) {
      const problem = extractError(failure) ?? "Could not add task";
      // Read after the wait, because the dialog may have gone in the meantime; an error put into
      // its state would then be seen by nobody.
      if (isShown.current) setError(problem);
      else notify(`“${title.trim()}” is not on the task list: ${problem}`, { tone: "bad" });
      // Makes the button usable again, so that the same entry can be retried.
      setIsAdding(false);
    }
  };
  return (
    <BaseModal
      eyebrow="Tasks"
      title="New task"
      description={matterId ? "On this matter" : "Personal task"}
      zIndex={125}
      isExiting={isExiting}
      onRequestClose={beginExit}
      onSubmit={submit}
      footer={
        <>
          <ModalCancelButton onClick={beginExit} disabled={isAdding} />
          <ModalSubmitButton disabled={!isReady} isBusy={isAdding} busyLabel="Adding…">
            Add task
          </ModalSubmitButton>
        </>
      }
    >
      <TextField
        label="Title"
        autoFocus
        placeholder="e.g. Obtain the 2025 bonus plan document"
        value={title}
        onChange={setTitle}
      />
      <DateField
        label="Due date"
        optional
        lies="ahead"
        hint="A task with a date also shows on Today, in the week it is due."
        value={day}
        onChange={setDay}
      />
      <TextAreaField label="Notes" optional rows={2} value={notes} onChange={setNotes} />
      {error && <ModalError>{error}</ModalError>}
    </BaseModal>
  );
}

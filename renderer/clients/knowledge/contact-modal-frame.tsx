/** What the dialogs for numbers, addresses and web sites share: their rows, how they save, and their frame. */
import { type FormEvent, type ReactNode, useId, useState } from "react";
import { flushSync } from "react-dom";
import {
  BaseModal,
  errKind,
  ModalCancelButton,
  ModalError,
  ModalSubmitButton,
  RADIO,
  reportCaught,
  useModalExit,
} from "../../kit";
import { withAddedMeanwhile } from "../../people/party/added-meanwhile";
import { useSay } from "../../platform/firm";
import type { Client } from "../page/client-facts";

/**
 * Holds the working parts of the contact dialogs. useRows copies the stored entries into local
 * rows that are edited freely; nothing is written until the form is submitted. ContactModal then
 * calls submit from useSave, which runs the caller's mutation and closes the dialog, or keeps it
 * open with an error. useAddedMeanwhile is used inside that mutation, to bring in entries that
 * were stored while the dialog was open.
 */
export type ContactModalProps = { client: Client; isCompany: boolean; onClose: () => void };
const NOT_SAVED = "That didn't save. Try again.";

/** The rows as they are in the dialog; each keeps its place while others come and go. */
export function useRows<Row extends { preferred?: boolean }>(stored: readonly Row[], blank: (isFirst: boolean) => Row) {
  // Read once, at the first render, so later changes of the stored list do not disturb what is
  // being typed. With nothing stored, one blank row stands ready. Only a preferred of exactly true
  // counts, which gives each row a definite boolean.
  const [rows, setRows] = useState(() =>
    (stored.length > 0 ? stored : [blank(true)]).map((row, id) => ({ ...row, preferred: row.preferred === true, id })),
  );
  // Stored rows take the ids 0 to n-1, so the next is n. Ids are not used again after a removal:
  // with rows 0, 1, 2 and row 1 removed, the next row gets 3, and React never mistakes it for an
  // old one.
  const [nextId, setNextId] = useState(rows.length);
  return {
    rows,
    group: useId(),
    change: (id: number, change: Partial<Row>) =>
      setRows(rows.map((row) => (row.id === id ? { ...row, ...change } : row))),
    prefer: (id: number) => setRows(rows.map((row) => ({ ...row, preferred: row.id === id }))),
    remove: (id: number) => setRows(rows.filter((row) => row.id !== id)),
    add: () => {
      // After all rows have been removed, the next one is again made as a first row.
      const row = blank(rows.length === 0);
      setRows([...rows, { ...row, preferred: row.preferred === true, id: nextId }]);
      setNextId(nextId + 1);
    },
  };
}

export function useAddedMeanwhile<Entry>(stored: readonly Entry[], keyOf: (entry: Entry) => string) {
  // Keeps the list as it was at opening, while stored follows each render; the difference between
  // the two shows what was added since.
  const [opened] = useState(stored);
  return (rows: readonly Entry[]): Entry[] => withAddedMeanwhile(rows, opened, stored, keyOf);
}

export function useSave(onClose: () => void, run: () => Promise<unknown>, notSaved = NOT_SAVED) {
  const { isExiting, beginExit } = useModalExit(onClose);
  const [isBusy, setIsBusy] = useState(false);
  const [error, setError] = useState<string>();
  const submit = async (event: FormEvent) => {
    event.preventDefault();
    if (isBusy) return;
    setIsBusy(true);
    setError(undefined);
    try {
      await run();
      // isBusy stays true after success, so the form cannot be sent a second time while the dialog
      // closes.
      beginExit();
    } catch (failure) {
      reportCaught("client-knowledge-save", errKind(failure));
      setError(notSaved);
      // Only a failure unlocks the form again, with the rows as they were typed.
      setIsBusy(false);
    }
  };
  return { isExiting, beginExit, isBusy, error, submit };
}

export function ContactModal(props: {
  title: string;
  description: string;
  save: ReturnType<typeof useSave>;
  submitLabel?: string;
  isReady?: boolean;
  addLabel?: string;
  onAdd?: () => void;
  maxWidth?: "max-w-lg" | "max-w-3xl";
  children: ReactNode;
}) {
  const say = useSay();
  const { save, submitLabel = "Save", isReady = true } = props;
  return (
    <BaseModal
      eyebrow={say("Client knowledge")}
      title={props.title}
      description={props.description}
      maxWidth={props.maxWidth ?? "max-w-3xl"}
      isExiting={save.isExiting}
      onRequestClose={save.beginExit}
      onSubmit={(event) => (isReady ? save.submit(event) : event.preventDefault())}
      footer={
        <>
          <ModalCancelButton onClick={save.beginExit} disabled={save.isBusy} />
          <ModalSubmitButton disabled={save.isBusy || !isReady} isBusy={save.isBusy} busyLabel="Saving…">
            {submitLabel}
          </ModalSubmitButton>
        </>
      }
    >
      {props.children}
      {props.onAdd && (
        <button
          type="button"
          disabled={save.isBusy}
          onClick={({ currentTarget }) => {
            // The new row must be in the DOM before the query below, or the focus would go to the
            // row before it.
            flushSync(() => props.onAdd?.());
            const fields = currentTarget.parentElement?.querySelectorAll<HTMLElement>("[data-first-focus]") ?? [];
            [...fields].at(-1)?.focus();
          }}
          className="h-9 rounded-control border border-dashed border-line-field text-ui font-medium text-soft hover:border-action hover:text-ink"
        >
          {props.addLabel}
        </button>
      )}
      {save.error && <ModalError>{save.error}</ModalError>}
    </BaseModal>
  );
}

/**
 * Radios exclude each other by a shared name, so all rows of one dialog must pass the same one.
 */
export const OneOfRows = (props: { name: string; label: string; isOn: boolean; onChoose: () => void }) => (
  <label className="inline-flex flex-none cursor-pointer items-start gap-2 px-1 text-ui">
    <input type="radio" name={props.name} checked={props.isOn} onChange={props.onChoose} className={RADIO} />
    {props.label}
  </label>
);

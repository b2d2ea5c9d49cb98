/** The dialogs over the Files page. Each waits for its action and closes only when that went through. */
import { type FormEvent, type ReactNode, useId, useState } from "react";
import { counted } from "../../../shared/text/counted";
import {
  BaseModal,
  describeMutationError,
  formatMoment,
  INPUT,
  ModalCancelButton,
  ModalError,
  ModalSubmitButton,
  PrimaryButton,
  RADIO,
  SecondaryButton,
  TextField,
  useModalExit,
} from "../../kit";
import type { LiteDoc } from "../../platform/matter/lite-docs";

/** A form that sends what was chosen; a failure leaves it open with the choice in it. */
function useDialogForm(area: string, onClose: () => void) {
  const { isExiting, beginExit } = useModalExit(onClose);
  const [isBusy, setIsBusy] = useState(false);
  const [error, setError] = useState<string>();
  // Takes the readiness and the action on each render and gives back the form's handler, so what
  // is sent are the values of the render that the user last saw.
  const submit = (isReady: boolean, send: () => Promise<unknown>) => async (event: FormEvent) => {
    // Without this the browser would carry out the form's own submit and load a page in place of
    // the app.
    event.preventDefault();
    // Checked here as well as on the button, so that a submit event arriving by another way, or
    // while the first one is still under way, sends nothing.
    if (!isReady || isBusy) return;
    setIsBusy(true);
    setError(undefined);
    try {
      // The exit begins only once this promise is fulfilled; a rejection skips it and leaves the
      // dialog open. An action that swallows its own failure would close the dialog as if it had
      // gone through.
      await send();
      beginExit();
    } catch (failure) {
      setError(describeMutationError(area, failure));
    }
    // Reached after success and failure alike; after a failure it frees the buttons for another
    // try.
    setIsBusy(false);
  };
  return { isExiting, beginExit, isBusy, error, submit };
}

/**
 * Which radio button is chosen. The name of a new folder is not part of it but stands in
 * `newName`, so it survives a change to another folder and back.
 */
type Target = { kind: "root" } | { kind: "folder"; path: string } | { kind: "new" };

/**
 * Asks for a destination and hands `onSubmit` a single string: empty for the top of the case file,
 * the path of an existing folder, or the new name. The paths in `existingFolders` must differ from
 * one another, since each is the React key of its row.
 */
export function MoveToFolderModal(props: {
  count: number;
  existingFolders: readonly string[];
  onSubmit: (folder: string) => Promise<unknown>;
  onClose: () => void;
}) {
  const { count } = props;
  const form = useDialogForm("documents-move-folder", props.onClose);
  const [target, setTarget] = useState<Target>({ kind: "root" });
  const [newName, setNewName] = useState("");
  // Radio buttons exclude each other by sharing a `name`; a generated one keeps this group apart
  // from others in the window.
  const group = useId();
  // All three answers are put together and the chosen kind picks one. With "  Exhibits " typed,
  // the new folder gives "Exhibits", while the root still gives an empty string and ignores the
  // text.
  const folder = { root: "", folder: target.kind === "folder" ? target.path : "", new: newName.trim() }[target.kind];
  // An empty string is a proper answer for the root, so only a new folder must have a name.
  // Without this check a blank name would send the documents to the root.
  const isReady = target.kind !== "new" || folder !== "";
  // One row of the group. The label belongs to the first control inside it, the radio button, so a
  // click anywhere on the row chooses it. The text field in the last row takes its own clicks,
  // which is why its focus handler sets the target.
  const choice = (isChosen: boolean, next: Target, label: ReactNode) => (
    <label
      key={next.kind === "folder" ? next.path : next.kind}
      className="flex min-h-9 min-w-0 cursor-pointer items-center gap-3 rounded-control px-2 hover:bg-hover has-checked:bg-action-soft"
    >
      <input
        type="radio"
        name={group}
        checked={isChosen}
        onChange={() => setTarget(next)}
        className={RADIO.replace("mt-0.5 ", "")}
      />
      {label}
    </label>
  );
  return (
    <BaseModal
      title="Move to folder"
      description={`Move ${counted(count, "document")}. The files themselves don't change — only where they sit in the case file.`}
      isExiting={form.isExiting}
      onRequestClose={form.beginExit}
      onSubmit={form.submit(isReady, () => props.onSubmit(folder))}
      footer={
        <>
          <ModalCancelButton onClick={form.beginExit} disabled={form.isBusy} />
          <ModalSubmitButton disabled={!isReady || form.isBusy} isBusy={form.isBusy} busyLabel="Moving…">
            Move
          </ModalSubmitButton>
        </>
      }
    >
      <fieldset className="-mx-2 grid grid-cols-[minmax(0,1fr)]">
        <legend className="sr-only">Folder</legend>
        {choice(target.kind === "root", { kind: "root" }, "Case file root")}
        {props.existingFolders.map((path) =>
          choice(
            target.kind === "folder" && target.path === path,
            { kind: "folder", path },
            <bdi title={path} className="min-w-0 truncate">
              {path}
            </bdi>,
          ),
        )}
        {choice(
          target.kind === "new",
          { kind: "new" },
          <>
            <span className="flex-none">New folder:</span>
            <input
              type="text"
              aria-label="Folder name"
              placeholder="Folder name"
              value={newName}
              onFocus={() => setTarget({ kind: "new" })}
              onChange={(event) => setNewName(event.target.value)}
              className={`h-8 min-w-0 ${INPUT}`}
            />
          </>,
        )}
      </fieldset>
      {form.error && <ModalError>{form.error}</ModalError>}
    </BaseModal>
  );
}

export function SetNameModal(props: {
  title: string;
  description?: string;
  submitLabel: string;
  busyLabel: string;
  initialName: string;
  onSubmit: (name: string) => Promise<unknown>;
  onClose: () => void;
}) {
  const { submitLabel, busyLabel } = props;
  const form = useDialogForm("documents-set-name", props.onClose);
  // The prop is read only when the dialog is mounted; a later change of `initialName` doesn't
  // overwrite what is in the field.
  const [name, setName] = useState(props.initialName);
  // Spaces alone count as no name, in step with the trimmed name that is sent.
  const isReady = name.trim() !== "";
  return (
    <BaseModal
      title={props.title}
      description={props.description}
      isExiting={form.isExiting}
      onRequestClose={form.beginExit}
      onSubmit={form.submit(isReady, () => props.onSubmit(name.trim()))}
      footer={
        <>
          <ModalCancelButton onClick={form.beginExit} disabled={form.isBusy} />
          <ModalSubmitButton disabled={!isReady || form.isBusy} isBusy={form.isBusy} busyLabel={busyLabel}>
            {submitLabel}
          </ModalSubmitButton>
        </>
      }
    >
      <TextField label="Name" placeholder="Set name" autoFocus value={name} onChange={setName} />
      {form.error && <ModalError>{form.error}</ModalError>}
    </BaseModal>
  );
}

/** Deleting is for good, so the way that can be taken back stands beside it. */
export function DeleteDocumentModal(props: {
  /**
   * May be absent: the dialog then shows no description, but its buttons work as before.
   */
  document?: Pick<LiteDoc, "filename" | "createdAt">;
  onArchive: () => void;
  onDelete: () => void;
  onClose: () => void;
}) {
  const { document } = props;
  const { isExiting, beginExit } = useModalExit(props.onClose);
  // Runs the action and starts closing at once, without waiting for a result as the forms do. A
  // failure that comes later can't be shown in this dialog.
  const choose = (act: () => void) => () => {
    act();
    beginExit();
  };
  return (
    <BaseModal
      title="Permanently delete this document?"
      description={
        document && (
          <>
            <bdi className="wrap-anywhere">{document.filename}</bdi>, added {formatMoment(document.createdAt)}
          </>
        )
      }
      maxWidth="max-w-lg"
      isExiting={isExiting}
      onRequestClose={beginExit}
      footer={
        <>
          <ModalCancelButton onClick={beginExit} />
          <SecondaryButton data-first-focus="" onClick={choose(props.onArchive)}>
            Archive instead
          </SecondaryButton>
          <PrimaryButton tone="danger" onClick={choose(props.onDelete)}>
            Delete permanently
          </PrimaryButton>
        </>
      }
    >
      <p>
        This removes the document, its extracted text, and its stored file for{" "}
        <strong className="font-semibold">everyone on the matter — permanently</strong>. If this document was ever part
        of the record, deleting it can look like spoliation.
      </p>
      <p>
        <strong className="font-semibold">Archive is almost always the right choice</strong> — it takes the document out
        of Tolvo's working corpus but keeps it recoverable, folders intact.
      </p>
    </BaseModal>
  );
}

/** Saves the edits of a draft as a new version, or drops them. */
import { useAction, useMutation } from "convex/react";
import type { FunctionArgs, FunctionReturnType } from "convex/server";
import { Check } from "lucide-react";
import { useState } from "react";
import { api } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import {
  BaseModal,
  guardAction,
  ModalCancelButton,
  ModalError,
  ModalSubmitButton,
  PrimaryButton,
  SecondaryButton,
  SteadyLabel,
  useModalExit,
} from "../../kit";
import { isOnline } from "../../platform/session/connection-health";
import { dropOwnEdits, hasOthersUnsavedEdits, sendOwnEdits } from "../sync/open-drafts";
import { DangerBand } from "./open-for-editing";
import type { SaveIssues } from "./state";
import { useRun } from "./use-run";

type Save = (
  args: FunctionArgs<typeof api.liveDraftsNode.saveVersion>,
) => Promise<FunctionReturnType<typeof api.liveDraftsNode.saveVersion>>;
type OnSaveIssues = (issues: SaveIssues | null) => void;

/** True when a new version was saved. */
export async function runSave(
  save: Save,
  documentId: string,
  onSaveIssues: OnSaveIssues,
  setError: (message: string | undefined) => void,
): Promise<boolean> {
  setError(undefined);
  let isSaved = false;
  await guardAction(
    async () => {
      // A call without a connection would wait for it, and the user with it.
      if (!isOnline()) throw new Error("There is no connection.");
      // The backend saves what it has: this window's last words go first.
      await sendOwnEdits(documentId);
      const { failures = [], checkedAgainst, superseded } = await save({ documentId: documentId as Id<"documents"> });
      onSaveIssues(failures.length > 0 ? { failures, ...(checkedAgainst && { checkedAgainst }) } : null);
      if (failures.length > 0) setError("Not saved — it would break the court's rules");
      else if (superseded) setError("Not saved: the draft changed while it was saving. Check it, then save again.");
      else isSaved = true;
    },
    { area: "live-draft-save", ids: { documentId }, onError: setError },
  );
  return isSaved;
}

type SaveProps = { documentId: string; onSaveIssues: OnSaveIssues };

export function LiveDraftSave({ documentId, onSaveIssues }: SaveProps) {
  const save = useAction(api.liveDraftsNode.saveVersion);
  const [error, setError] = useState<string>();
  const [isSaving, setIsSaving] = useState(false);
  const press = async () => {
    setIsSaving(true);
    await runSave(save, documentId, onSaveIssues, setError);
    setIsSaving(false);
  };
  return (
    // An update waits for what is not saved.
    <span data-restart-blocker="unsaved-draft" className="flex min-w-0 items-center gap-2">
      {error && (
        <span role="alert" data-tip={error} className="min-w-0 truncate text-small text-danger">
          {error}
        </span>
      )}
      <PrimaryButton
        size="sm"
        disabled={isSaving}
        data-tip="Save the draft as a new version — the Word file, preview and search follow"
        onClick={press}
      >
        <Check aria-hidden="true" className="icon size-4" />
        <SteadyLabel show={isSaving ? "Saving…" : "Save Doc"} labels={["Saving…", "Save Doc"]} />
      </PrimaryButton>
    </span>
  );
}

export const SaveIssuesNotice = ({ issues: { failures, checkedAgainst } }: { issues: SaveIssues }) => (
  <DangerBand
    title="Not saved — this version would break the court's rules:"
    items={failures.map(({ message }) => message)}
    note={checkedAgainst && `Checked against ${checkedAgainst}. A judge's standing order may add requirements.`}
  />
);

type CloseProps = SaveProps & { onClosed: () => void; onCancel: () => void };

/** Asked when a viewer is closed in which somebody has typed and not saved. */
export function SaveBeforeClose({ documentId, onClosed, onCancel, onSaveIssues }: CloseProps) {
  const save = useAction(api.liveDraftsNode.saveVersion);
  const discard = useMutation(api.liveDrafts.discardEdits);
  const { run, running, error, setError } = useRun(documentId);
  const [closes, setCloses] = useState(false);
  const { isExiting, beginExit } = useModalExit(() => (closes ? onClosed() : onCancel()));
  const [isShared, setIsShared] = useState(() => hasOthersUnsavedEdits(documentId));
  const end = (isClosing: boolean) => {
    setCloses(isClosing);
    beginExit();
  };
  const dropEdits = async () => {
    // A colleague's edits can't be told from these any more: they all stay, and nothing of theirs is lost.
    if (isShared) return end(true);
    let isDropped = false;
    const isAnswered = await run("live-draft-discard-on-close", async () => {
      const id = documentId as Id<"documents">;
      isDropped = await dropOwnEdits(documentId, (clientIds) => discard({ documentId: id, clientIds }));
    });
    if (isDropped) return end(true);
    if (!isAnswered) return;
    setIsShared(true);
    setError("Somebody else has just written in this draft. Nothing was dropped.");
  };
  const saveEdits = async () => {
    let isSaved = false;
    let isRefused = false;
    const onIssues = (issues: SaveIssues | null) => {
      isRefused = issues !== null;
      onSaveIssues(issues);
    };
    await run("live-draft-save", async () => {
      isSaved = await runSave(save, documentId, onIssues, setError);
    });
    // What the court's rules have against it stands above the draft; every other failure can be read only here.
    if (isSaved || isRefused) end(isSaved);
  };
  const isBusy = running !== undefined;
  const isDiscarding = running === "live-draft-discard-on-close";
  return (
    <BaseModal
      eyebrow="Draft"
      title="Save your edits?"
      description={
        isShared
          ? "This draft has edits that aren't saved yet, yours and others'. Save them as a new version, or close without saving: the edits stay in the draft for everyone."
          : "This draft has edits that aren't saved yet. Save them as a new version, or close without saving and the draft goes back to its last saved version."
      }
      closeOnBackdrop
      isExiting={isExiting}
      onRequestClose={() => isBusy || end(false)}
      footer={
        <>
          <ModalCancelButton disabled={isBusy} onClick={() => end(false)} />
          <SecondaryButton disabled={isBusy} onClick={dropEdits}>
            <SteadyLabel
              show={isDiscarding ? "Discarding…" : "Close without saving"}
              labels={["Discarding…", "Close without saving"]}
            />
          </SecondaryButton>
          <ModalSubmitButton disabled={isBusy} onClick={saveEdits}>
            <SteadyLabel
              show={running === "live-draft-save" ? "Saving…" : "Save and close"}
              labels={["Saving…", "Save and close"]}
            />
          </ModalSubmitButton>
        </>
      }
    >
      {error && <ModalError>{error}</ModalError>}
    </BaseModal>
  );
}

/*
 * Offers three ways out of a viewer with unsaved edits: save and close, close without saving, or
 * stay. Saving and dropping share one `useRun`, so while either is under way all three buttons and
 * the backdrop are blocked. Each way out goes through `end`, which notes whether the viewer is to
 * close and then starts the dialog's exit; the exit callback calls `onClosed` or `onCancel`
 * accordingly. A failure that has no other place to appear keeps the dialog open with its message.
 */
import { useAction, useMutation } from "convex/react";
import { useState } from "react";
import { api } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import {
  BaseModal,
  ModalCancelButton,
  ModalError,
  ModalSubmitButton,
  SecondaryButton,
  SteadyLabel,
  useModalExit,
} from "../../kit";
import { dropOwnEdits, hasOthersUnsavedEdits } from "../sync/open-drafts";
import { runSave, type SaveProps } from "./save";
import type { SaveIssues } from "./state";
import { useRun } from "./use-run";

type CloseProps = SaveProps & { onClosed: () => void; onCancel: () => void };

/** Asked when a viewer is closed in which somebody has typed and not saved. */
export function SaveBeforeClose({ documentId, onClosed, onCancel, onSaveIssues }: CloseProps) {
  const save = useAction(api.liveDraftsNode.saveVersion);
  const discard = useMutation(api.liveDrafts.discardEdits);
  const { run, running, error, setError } = useRun(documentId);
  const [closes, setCloses] = useState(false);
  const { isExiting, beginExit } = useModalExit(() => (closes ? onClosed() : onCancel()));
  // Read once on mount. Afterwards it only ever turns true, when dropping finds that somebody else
  // has written too.
  const [isShared, setIsShared] = useState(() => hasOthersUnsavedEdits(documentId));
  const end = (isClosing: boolean) => {
    setCloses(isClosing);
    beginExit();
  };
  const dropEdits = async () => {
    // A colleague's edits can't be told from these any more: they all stay, and nothing of theirs is lost.
    if (isShared) return end(true);
    // Kept apart from `isAnswered` because there are three outcomes: dropped, so the viewer
    // closes; the call failed, so `run` has already set the error; or it was answered but nothing
    // was dropped.
    let isDropped = false;
    const isAnswered = await run("live-draft-discard-on-close", async () => {
      const id = documentId as Id<"documents">;
      isDropped = await dropOwnEdits(documentId, (clientIds) => discard({ documentId: id, clientIds }));
    });
    if (isDropped) return end(true);
    if (!isAnswered) return;
    // Changes the description as well, and a second press on "Close without saving" then closes at
    // once and leaves the edits in the draft.
    setIsShared(true);
    setError("Somebody else has just written in this draft. Nothing was dropped.");
  };
  // Saved edits close the viewer. A refusal under the court's rules closes only the dialog,
  // through `onCancel`, so that the issues above the draft can be read.
  const saveEdits = async () => {
    let isSaved = false;
    let isRefused = false;
    const onIssues = (issues: SaveIssues | null) => {
      // `runSave` reports null when there are no issues, so only a real list counts as a refusal.
      isRefused = issues !== null;
      onSaveIssues(issues);
    };
    await run("live-draft-save", async () => {
      // The result of `run` is not used: `runSave` passes its failures to `setError` itself, and
      // only its own answer tells whether a version was saved.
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

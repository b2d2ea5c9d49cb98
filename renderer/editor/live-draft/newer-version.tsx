/** Tells of a newer version that the editor did not take in: keep editing, or drop the edits and load it. */
import { useMutation } from "convex/react";
import { useState } from "react";
import { api } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import { PlainButton, SecondaryButton } from "../../kit";
import { heldCopy } from "./newer-version-words";
import { useRun } from "./use-run";

type Props = {
  documentId: string;
  versionNumber: number;
  /** Why the editor did not take it in. */
  held: string;
  /**
   * Without it the notice keeps its text but shows none of the buttons.
   */
  canEdit: boolean;
  /** While the viewer shows that newer version itself. */
  viewing?: boolean;
};

/**
 * Words come from the reason held, and so do the buttons: trying again for a failed load,
 * discarding for the kinds in canDiscard, and keeping the draft for all. The notice never hides
 * itself; it goes away when the parent stops rendering it.
 */
export function ExternalVersionNotice({ documentId, versionNumber, held, canEdit, viewing = false }: Props) {
  const { lead, next, viewingLead, viewingNext } = heldCopy(held);
  // The name of the running action tells which button shows progress, so the names passed to run
  // have to match those compared in the markup. Any running action disables all the buttons.
  const { run, running, error } = useRun(documentId);
  const [isAsking, setIsAsking] = useState(false);
  const dismiss = useMutation(api.liveDrafts.dismissExternalVersion);
  const discard = useMutation(api.liveDrafts.discardEditsForExternal);
  const retry = useMutation(api.liveDrafts.retryExternalVersion);
  const args = { documentId: documentId as Id<"documents"> };
  // The kinds where local edits or suggestions stand in the way of loading. For the others the
  // notice offers no discard.
  const canDiscard = ["edits-refused", "unsaved-edits", "undecided"].includes(held);
  const isBusy = running !== undefined;
  // Discarding takes two presses. The first only turns the label into a question; the second runs
  // the mutation.
  const pressDiscard = async () => {
    if (!isAsking) return setIsAsking(true);
    await run("live-draft-discard", () => discard(args));
    // Reset after a refused attempt as well, so trying again needs both presses once more.
    setIsAsking(false);
  };
  // For version 7 the button reads "Discard edits, load v7" and, after one press, "Discard my
  // edits?".
  const discardLabel = isAsking ? "Discard my edits?" : `Discard edits, load v${versionNumber}`;
  // Only the label differs; both wordings run the same dismiss mutation.
  const keepLabel = viewing ? "Edit the earlier draft" : "Keep editing";
  return (
    <section
      aria-label="Newer version"
      className="flex flex-none flex-wrap items-center gap-x-4 gap-y-1.5 border-b border-accent-line bg-accent-soft px-5 py-2"
    >
      <div className="min-w-0 flex-1 basis-60 text-ui">
        <p role="status" className="font-semibold">
          {(viewing ? viewingLead : lead)(versionNumber)}
        </p>
        <p className="text-small text-muted">{viewing ? viewingNext : next}</p>
        {error && (
          <p role="alert" className="text-small text-danger">
            {error}
          </p>
        )}
      </div>
      {canEdit && (
        <div className="flex flex-none items-center gap-1">
          {held === "load-failed" && (
            <SecondaryButton
              size="sm"
              disabled={isBusy}
              onClick={() => run("live-draft-retry-load", () => retry(args))}
            >
              {running === "live-draft-retry-load" ? "Loading…" : "Try again"}
            </SecondaryButton>
          )}
          {canDiscard && (
            <SecondaryButton
              size="sm"
              className={isAsking ? "text-danger" : ""}
              disabled={isBusy}
              onClick={pressDiscard}
            >
              {running === "live-draft-discard" ? "Loading…" : discardLabel}
            </SecondaryButton>
          )}
          <PlainButton size="sm" disabled={isBusy} onClick={() => run("live-draft-dismiss", () => dismiss(args))}>
            {running === "live-draft-dismiss" ? "…" : keepLabel}
          </PlainButton>
        </div>
      )}
    </section>
  );
}

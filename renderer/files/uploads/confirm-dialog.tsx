/*
 * Asks the user to agree before a prepared set is uploaded, naming the client and matter it goes
 * to and listing what is left out. Agreeing records the consent and confirms the batch; cancelling
 * or closing discards it. The dialog has no open state of its own and depends on its parent to
 * take it away once the batch is gone. If there is nothing to upload, confirming merely brings up
 * the notices on the files left out.
 */
import { useMutation, useQuery } from "convex/react";
import { Check, X } from "lucide-react";
import { useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import { BaseModal, errName, ofFirstPress, PlainButton, PrimaryButton, reportCaught, Stamp } from "../../kit";
import { useSay } from "../../platform/firm";
import { confirmBatch, discardBatch, type IntakePrep } from ".";
import { leftOutLines } from "./prepare";

/**
 * Fifteen minutes: a matter made 10 minutes before the dialog opened is marked as new, one made 20
 * minutes before is not.
 */
const NEW_MATTER_MS = 15 * 60_000;

/** Where a prepared set of files goes and what stays behind; nothing is uploaded before the user has agreed. */
export function UploadConfirmDialog(props: {
  matterId: Id<"projects">;
  intake?: boolean;
  /**
   * `prep` is required here, so a batch that is still being prepared can't be shown.
   */
  batch: { id: string; prep: IntakePrep };
}) {
  const say = useSay();
  const { matterId, batch } = props;
  const { toUpload } = batch.prep;
  const matter = useQuery(backend.projects.get, { matterId });
  // Undefined until the matter has loaded, and also when it has no client; the query below is
  // skipped in both cases, and the dialog shows "…" for the name.
  const clientId = matter?.clientPartyId;
  const client = useQuery(backend.parties.get, clientId ? { partyId: clientId } : "skip");
  const recordConsent = useMutation(backend.documents.recordUploadConsent);
  // The function itself is passed, so the time is taken once, at the first render. The mark for a
  // new matter then can't vanish while the user is reading.
  const [openedAt] = useState(Date.now);
  // Stays undefined while the matter is unknown, so the record doesn't claim that an old matter
  // was shown when nothing was known yet.
  const isNew = matter ? openedAt - matter.createdAt < NEW_MATTER_MS : undefined;
  // Also decides about the buttons: with no file to upload and nothing left out there is nothing
  // to confirm, and Cancel alone remains.
  const leftOut = leftOutLines(batch.prep);

  // The consent is sent without waiting for the answer. If recording it fails, that is reported
  // and the upload goes on all the same; anyone who needs the record to exist first would have to
  // wait for it here.
  const process = () => {
    recordConsent({
      matterId,
      decision: "upload_confirmed",
      fileCount: toUpload.length,
      totalSizeBytes: toUpload.reduce((sum, { file }) => sum + file.size, 0),
      shownClientName: client?.name,
      shownMatterName: matter?.name,
      shownAsNewMatter: isNew,
    }).catch((error: unknown) => reportCaught("upload-review", errName(error)));
    // Comes after the record is put together, which still needs the files of this batch.
    confirmBatch(batch.id);
  };
  // Serves the Cancel button and every other way the modal asks to be closed, so leaving the
  // dialog never counts as agreement.
  const cancel = () => discardBatch(batch.id);
  // The next set of files may be asked about in the same place.
  return (
    <BaseModal
      title={toUpload.length === 1 ? "Confirm file upload" : "Confirm file uploads"}
      onRequestClose={cancel}
      footer={
        <>
          <PlainButton onClick={ofFirstPress(cancel)} className="mr-auto -ml-3.5 text-danger!">
            <X aria-hidden="true" className="icon" />
            Cancel
          </PlainButton>
          {toUpload.length > 0 ? (
            <PrimaryButton data-first-focus="" onClick={ofFirstPress(process)}>
              <Check aria-hidden="true" className="icon" />
              Process
            </PrimaryButton>
          ) : (
            leftOut.length > 0 && (
              <PrimaryButton data-first-focus="" onClick={ofFirstPress(() => void confirmBatch(batch.id))}>
                Show details
              </PrimaryButton>
            )
          )}
        </>
      }
    >
      {toUpload.length === 0 ? (
        <p>Nothing new to upload</p>
      ) : (
        <>
          <p>
            You're adding <strong className="font-semibold">{toUpload.length}</strong>{" "}
            {toUpload.length === 1 ? "file" : "files"} to:
          </p>
          <div className="rounded-card bg-sunken px-4 py-3">
            {props.intake ? (
              say("a new client intake, private to you until you confirm it.")
            ) : (
              <dl className="grid grid-cols-[auto_minmax(0,1fr)] gap-x-6 gap-y-1.5">
                <dt className="text-ui text-soft">{say("Client")}</dt>
                <dd dir="auto" className="text-left font-semibold wrap-anywhere">
                  {client?.name ?? "…"}
                </dd>
                <dt className="text-ui text-soft">Matter</dt>
                <dd className="text-left font-semibold wrap-anywhere">
                  <bdi>{matter?.name ?? "…"}</bdi>
                  {isNew && (
                    <span className="ml-2">
                      <Stamp tone="gold">New</Stamp>
                    </span>
                  )}
                </dd>
              </dl>
            )}
          </div>
          <p>Are you sure?</p>
        </>
      )}
      <ul className="grid gap-1 border-t border-line pt-3.5 text-ui text-soft">
        {(leftOut.length > 0 ? leftOut : ["No duplicates or skipped files found"]).map((line) => (
          <li key={line}>{line}</li>
        ))}
      </ul>
    </BaseModal>
  );
}

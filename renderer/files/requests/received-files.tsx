/**
 * Files that came in by a request's link: none joins the case file before somebody accepts it, and a declined one is
 * deleted.
 */
import { useAction } from "convex/react";
import type { FunctionReturnType } from "convex/server";
import { useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import {
  ConfirmModal,
  errName,
  extractError,
  FileTypeIcon,
  formatSize,
  ofFirstPress,
  PlainButton,
  relativeTime,
  reportCaught,
  Spinner,
} from "../../kit";
import { useMayWrite } from "../../platform/matter/use-may-write";

/**
 * One entry of the pending list, typed from the query that the parent runs.
 */
type Upload = FunctionReturnType<typeof backend.fileRequests.listByMatter>["pending"][number];

/**
 * Keeps no copy of the list: a row goes away when the parent passes a pending list without it, so
 * neither accepting nor declining removes anything here.
 */
export function ReceivedFiles({ matterId, pending }: { matterId: Id<"projects">; pending: readonly Upload[] }) {
  // The two rights are nested in the row: Accept needs mayWrite, and Decline needs mayErase on top
  // of it, because declining deletes the file.
  const { mayWrite, mayErase } = useMayWrite(matterId);
  const acceptUpload = useAction(backend.fileRequestsNode.acceptUpload);
  const declineUpload = useAction(backend.fileRequestsNode.declineUpload);
  // The upload being accepted. Its row shows the spinner and has both buttons disabled, while the
  // other rows stay usable.
  const [busyId, setBusyId] = useState<Upload["_id"]>();
  // One message for the whole list, shown below it and cleared when the next accept begins.
  // Failures of declining do not come here, since that promise is handed to the dialog.
  const [error, setError] = useState<string>();
  // Holds the whole upload and not just its id, so the dialog can still name the file if the row
  // leaves the list while the dialog is open. Undefined means that no dialog is shown.
  const [declined, setDeclined] = useState<Upload>();
  // Catches its own failures, which is why the button can drop the promise with void and leave no
  // rejection unhandled.
  const accept = async (uploadId: Upload["_id"]) => {
    setBusyId(uploadId);
    setError(undefined);
    try {
      await acceptUpload({ uploadId });
    } catch (failure) {
      // The report gets the error's name and the upload's id, but not the filename; the reader
      // gets the extracted message below.
      reportCaught("documents", errName(failure), { uploadId });
      // An error without a readable message still has to show something, hence the general
      // sentence.
      setError(extractError(failure) ?? "Something went wrong");
    } finally {
      // Runs after success and failure alike; without it a failed row would keep its spinner and
      // could not be tried again.
      setBusyId(undefined);
    }
  };
  return (
    <>
      {/* Somebody may send a hundred photographs, and the case file begins below them. */}
      <ul className="max-h-96 overflow-y-auto">
        {pending.map((upload) => (
          <li key={upload._id} className="flex min-h-11 items-center gap-3 py-1 pr-4 pl-4">
            <span className="grid w-6 flex-none place-items-center">
              <FileTypeIcon filename={upload.filename} size={22} />
            </span>
            <span className="min-w-0 flex-1">
              <strong className="block truncate font-semibold" title={upload.filename}>
                {upload.filename}
              </strong>
              <span className="block truncate text-small text-muted">
                from {upload.fromName} · {relativeTime(upload.uploadedAt)} · {formatSize(upload.sizeBytes)}
              </span>
            </span>
            {busyId === upload._id && <Spinner />}
            {mayWrite && (
              <span className="flex flex-none gap-1.5">
                <PlainButton
                  size="sm"
                  className="bg-success-soft! text-success!"
                  disabled={busyId === upload._id}
                  data-tip="Add to the case file — extraction starts right away"
                  onClick={ofFirstPress(() => void accept(upload._id))}
                >
                  Accept
                </PlainButton>
                {mayErase && (
                  <PlainButton
                    size="sm"
                    className="text-danger!"
                    disabled={busyId === upload._id}
                    onClick={() => setDeclined(upload)}
                  >
                    Decline
                  </PlainButton>
                )}
              </span>
            )}
          </li>
        ))}
      </ul>
      {error && (
        <p role="alert" className="pr-4 pb-1.5 pl-13 text-ui text-danger">
          {error}
        </p>
      )}
      {declined && (
        <ConfirmModal
          open
          title="Decline and delete this file?"
          body={
            <>
              <strong>{declined.filename}</strong> will be deleted without joining the case file. The sender is not
              notified.
            </>
          }
          confirmLabel="Decline and delete"
          busyLabel="Deleting…"
          tone="danger"
          onConfirm={() => declineUpload({ uploadId: declined._id })}
          onClose={() => setDeclined(undefined)}
        />
      )}
    </>
  );
}

/** A request for files that still runs: whom it was sent to, when it expires, and copying or revoking its link. */
import { useMutation } from "convex/react";
import type { FunctionReturnType } from "convex/server";
import { useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import { formatDate, PlainButton, SteadyLabel, tellFailure, useCopied } from "../../kit";
import { RevokeModal } from "./revoke-modal";

/**
 * Taken from the query's own return type, so a field changed in the backend shows up here as a
 * type error.
 */
type FileRequest = FunctionReturnType<typeof backend.fileRequests.listByMatter>["requests"][number];

/**
 * The order counts, because the button picks its label by index: 1 while a link is being issued, 2
 * just after copying, otherwise 0. Issuing is asked first, so a second press soon after a copy
 * shows "Issuing…" and not "Copied".
 */
const LINK_LABELS = ["Copy link", "Issuing…", "Copied"] as const;

export function OpenRequest({ request, canWrite }: { request: FileRequest; canWrite: boolean }) {
  const { _id: requestId, recipientName, recipientEmail, createdAt, expiresAt, lastUploadAt } = request;
  const rotate = useMutation(backend.fileRequests.rotateLink);
  const { isCopied, copy } = useCopied();
  // Disables the copy button while a rotation runs, so that two presses do not rotate the link
  // twice.
  const [isIssuing, setIsIssuing] = useState(false);
  const [isRevoking, setIsRevoking] = useState(false);
  // Copying is not a plain read: every press has the backend rotate the link, and what reaches the
  // clipboard is the link from that answer. The link sent earlier stops working, as the button's
  // tip says.
  const copyLink = async () => {
    setIsIssuing(true);
    try {
      // The rotation has to finish first, since its answer carries the text to copy. A failure of
      // either step lands in the same catch and gets the same message.
      await copy((await rotate({ requestId })).dropUrl);
    } catch (error) {
      const fallback = "The link could not be copied. Try again.";
      tellFailure("file-requests", { requestId, op: "copy-link" }, fallback)(error);
    } finally {
      setIsIssuing(false);
    }
  };
  // The row's buttons need canWrite; the rest is shown to everyone. An upload time that is
  // undefined means no "files received" mark.
  return (
    <li className="flex min-h-9 flex-wrap items-center gap-x-3 gap-y-1 py-1 pr-4 pl-13 text-ui">
      <span title={recipientName} className="max-w-60 truncate font-semibold">
        {recipientName}
      </span>
      <span className="min-w-0 truncate text-soft">{recipientEmail}</span>
      <span className="text-small text-muted">
        sent {formatDate(createdAt)} · expires {formatDate(expiresAt)}
      </span>
      {lastUploadAt !== undefined && <span className="text-small text-success">files received</span>}
      {canWrite && (
        <span className="ml-auto flex gap-1.5">
          <PlainButton
            size="sm"
            disabled={isIssuing}
            data-tip="Issues a fresh upload link (the previous one stops working) and re-sends the email"
            onClick={copyLink}
          >
            <SteadyLabel show={LINK_LABELS[isIssuing ? 1 : isCopied ? 2 : 0]} labels={LINK_LABELS} />
          </PlainButton>
          <PlainButton size="sm" className="text-danger!" onClick={() => setIsRevoking(true)}>
            Revoke
          </PlainButton>
        </span>
      )}
      {isRevoking && (
        <RevokeModal
          requestId={requestId}
          title="Revoke this upload link?"
          body={
            <>
              <strong>{recipientName}</strong> will no longer be able to send files with this link. Anything already
              received stays in your review queue.
            </>
          }
          onClose={() => setIsRevoking(false)}
        />
      )}
    </li>
  );
}

import { useAction, useMutation, useQuery } from "convex/react";
import type { FunctionReturnType } from "convex/server";
import { Inbox, Link } from "lucide-react";
import { useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import { askedCount } from "../../../shared/review-queue";
import {
  ConfirmModal,
  errName,
  extractError,
  FileTypeIcon,
  formatDate,
  formatSize,
  ofFirstPress,
  PlainButton,
  relativeTime,
  reportCaught,
  Spinner,
  SteadyLabel,
  tellFailure,
  useCopied,
  WaitingBand,
  Waits,
} from "../../kit";
import { RevokeModal } from "./revoke-modal";

type Listing = FunctionReturnType<typeof backend.fileRequests.listByMatter>;
type FileRequest = Listing["requests"][number];
type Upload = Listing["pending"][number];

const LINK_LABELS = ["Copy link", "Issuing…", "Copied"] as const;

/** Open requests for files, and what came in by them until somebody lets it into the case file. */
export function AwaitingReviewBand({ matterId, canWrite }: { matterId: Id<"projects">; canWrite: boolean }) {
  const listing = useQuery(backend.fileRequests.listByMatter, { matterId });
  const live = listing?.requests.filter((request) => request.live) ?? [];
  const pending = listing?.pending ?? [];
  if (live.length === 0 && pending.length === 0) return null;
  return (
    <>
      {live.length > 0 && (
        <WaitingBand glyph={<Link className="icon" />} label="Open file requests" count={live.length}>
          <ul>
            {live.map((request) => (
              <OpenRequest key={request._id} request={request} canWrite={canWrite} />
            ))}
          </ul>
        </WaitingBand>
      )}
      <WaitingBand
        glyph={<Inbox className="icon" />}
        label="Awaiting review"
        count={pending.length > 0 ? <Waits>{askedCount(pending.length)}</Waits> : 0}
      >
        <Received pending={pending} canWrite={canWrite} />
      </WaitingBand>
    </>
  );
}

function OpenRequest({ request, canWrite }: { request: FileRequest; canWrite: boolean }) {
  const { _id: requestId, recipientName, recipientEmail, createdAt, expiresAt, lastUploadAt } = request;
  const rotate = useMutation(backend.fileRequests.rotateLink);
  const { isCopied, copy } = useCopied();
  const [isIssuing, setIsIssuing] = useState(false);
  const [isRevoking, setIsRevoking] = useState(false);
  const copyLink = async () => {
    setIsIssuing(true);
    try {
      await copy((await rotate({ requestId })).dropUrl);
    } catch (error) {
      const fallback = "The link could not be copied. Try again.";
      tellFailure("file-requests", { requestId, op: "copy-link" }, fallback)(error);
    } finally {
      setIsIssuing(false);
    }
  };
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

function Received({ pending, canWrite }: { pending: readonly Upload[]; canWrite: boolean }) {
  const acceptUpload = useAction(backend.fileRequestsNode.acceptUpload);
  const declineUpload = useAction(backend.fileRequestsNode.declineUpload);
  const [busyId, setBusyId] = useState<Upload["_id"]>();
  const [error, setError] = useState<string>();
  const [declined, setDeclined] = useState<Upload>();
  const accept = async (uploadId: Upload["_id"]) => {
    setBusyId(uploadId);
    setError(undefined);
    try {
      await acceptUpload({ uploadId });
    } catch (failure) {
      reportCaught("documents", errName(failure), { uploadId });
      setError(extractError(failure) ?? "Something went wrong");
    } finally {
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
            {canWrite && (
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
                <PlainButton
                  size="sm"
                  className="text-danger!"
                  disabled={busyId === upload._id}
                  onClick={() => setDeclined(upload)}
                >
                  Decline
                </PlainButton>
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

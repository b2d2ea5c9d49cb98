/** Asks before the upload link of a request for files stops working. */
import { useMutation } from "convex/react";
import type { ReactNode } from "react";
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import { ConfirmModal } from "../../kit";

/**
 * Open for as long as it is mounted, so the caller has to unmount it in onClose. Title and body
 * come from the caller, as the places that revoke word them differently.
 */
export function RevokeModal(props: {
  requestId: Id<"fileRequests">;
  title: string;
  body: ReactNode;
  onClose: () => void;
}) {
  // The confirm handler returns this promise to ConfirmModal and catches nothing itself.
  const revoke = useMutation(backend.fileRequests.revoke);
  return (
    <ConfirmModal
      open
      title={props.title}
      body={props.body}
      confirmLabel="Revoke link"
      busyLabel="Revoking…"
      tone="danger"
      onConfirm={() => revoke({ requestId: props.requestId })}
      onClose={props.onClose}
    />
  );
}

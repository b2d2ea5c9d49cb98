/** Asks before work product is deleted for the whole team, which can't be undone. */
import { ConfirmModal } from "../../kit";

type DeleteDocModalProps = { filename: string; onConfirm: () => Promise<unknown>; onClose: () => void };

/**
 * Shown for as long as it is mounted, because `open` is fixed: the caller has to render it on
 * demand and take it away in `onClose`. The deletion itself is the caller's too, handed in as a
 * promise.
 */
export const DeleteDocModal = ({ filename, onConfirm, onClose }: DeleteDocModalProps) => (
  <ConfirmModal
    open
    title="Delete this work product?"
    description="It will be removed for the whole team."
    body={
      <>
        <strong>{filename}</strong> will be permanently deleted — removed from the matter, cloud storage, and every
        teammate's view. This can't be undone.
      </>
    }
    confirmLabel="Delete"
    busyLabel="Deleting…"
    tone="danger"
    fallback="Could not delete the document"
    onConfirm={onConfirm}
    onClose={onClose}
  />
);

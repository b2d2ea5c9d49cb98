import { useState } from "react";
import {
  BaseModal,
  extractError,
  ModalCancelButton,
  ModalError,
  PrimaryButton,
  SteadyLabel,
  useModalExit,
} from "../../kit";

type DeleteDocModalProps = { filename: string; onConfirm: () => Promise<unknown>; onClose: () => void };

export function DeleteDocModal({ filename, onConfirm, onClose }: DeleteDocModalProps) {
  const { isExiting, beginExit } = useModalExit(onClose);
  const [isDeleting, setIsDeleting] = useState(false);
  const [error, setError] = useState<string>();
  const confirm = async () => {
    setIsDeleting(true);
    setError(undefined);
    try {
      await onConfirm();
      beginExit();
    } catch (failure) {
      setError(extractError(failure) ?? "Could not delete the document");
      setIsDeleting(false);
    }
  };
  return (
    <BaseModal
      title="Delete this work product?"
      description="It will be removed for the whole team."
      zIndex={130}
      closeOnBackdrop={false}
      isExiting={isExiting}
      onRequestClose={beginExit}
      footer={
        <>
          <ModalCancelButton onClick={beginExit} disabled={isDeleting} />
          <PrimaryButton tone="danger" onClick={confirm} disabled={isDeleting}>
            <SteadyLabel show={isDeleting ? "Deleting…" : "Delete"} labels={["Delete", "Deleting…"]} />
          </PrimaryButton>
        </>
      }
    >
      <p className="wrap-anywhere">
        <strong>{filename}</strong> will be permanently deleted — removed from the matter, cloud storage, and every
        teammate's view. This can't be undone.
      </p>
      {error && <ModalError>{error}</ModalError>}
    </BaseModal>
  );
}

/*
 * Shows a confirmation dialog with up to three ways out: cancel, archive or delete. The dialog
 * does no backend work itself; it calls the handlers it was given and then starts its own exit.
 * Cancelling and closing go straight to that exit, so neither handler runs.
 */
import { BaseModal, ModalCancelButton, PrimaryButton, SecondaryButton, useModalExit } from "../../kit";

type DeleteLibraryDocumentProps = {
  /**
   * `archivedAt` decides whether archiving is offered: the button appears while it is undefined
   * and is left out for a document that is archived already.
   */
  document: { filename: string; archivedAt?: number };
  clientName: string;
  isCompany: boolean;
  onArchive: () => void;
  onDelete: () => void;
  onClose: () => void;
};

/** Asks before a client's document is deleted for good on every matter, and offers to archive it instead. */
export function DeleteLibraryDocument(props: DeleteLibraryDocumentProps) {
  const { document, clientName, isCompany } = props;
  const { isExiting, beginExit } = useModalExit(props.onClose);
  // Runs the choice first and starts closing right after, without waiting for a result. The dialog
  // therefore can't show a failure; whoever supplies the handler has to show it elsewhere.
  const leaveWith = (action: () => void) => () => {
    action();
    beginExit();
  };
  return (
    <BaseModal
      title={`Permanently delete this ${isCompany ? "company" : "client"} document?`}
      description={document.filename}
      maxWidth="max-w-lg"
      isExiting={isExiting}
      onRequestClose={beginExit}
      footer={
        <>
          <ModalCancelButton onClick={beginExit} />
          {document.archivedAt === undefined && (
            <SecondaryButton onClick={leaveWith(props.onArchive)}>Archive instead</SecondaryButton>
          )}
          <PrimaryButton tone="danger" onClick={leaveWith(props.onDelete)}>
            Delete permanently
          </PrimaryButton>
        </>
      }
    >
      <p>
        This removes the document, its extracted text, and its stored file from{" "}
        <strong>every matter for {clientName} — permanently</strong>. If it was ever part of a record, deleting it can
        look like spoliation.
      </p>
      <p>
        <strong>Archive is almost always the right choice</strong> — it takes the document out of Tolvo's working corpus
        on every matter but keeps it recoverable.
      </p>
    </BaseModal>
  );
}

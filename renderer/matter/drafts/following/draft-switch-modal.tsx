/** Asks whether the draft that Tolvo has just saved should open in place of the one that is being read. */
import { BaseModal, ModalCancelButton, PrimaryButton, SecondaryButton, useModalExit } from "../../../kit";

type DraftSwitchModalProps = {
  filename: string;
  /**
   * Without a name the text speaks of "the document you have open".
   */
  openFilename?: string;
  onSwitch: () => void;
  onAlways: () => void;
  onStay: () => void;
};

/**
 * Stores nothing and opens nothing: switching, remembering the preference and removing the modal
 * are up to the caller's handlers.
 */
export function DraftSwitchModal({ filename, openFilename, onSwitch, onAlways, onStay }: DraftSwitchModalProps) {
  // Closing the modal counts as staying, since the "Stay here" button and a request to close both
  // take this exit, which was given `onStay`. `onSwitch` and `onAlways` are called directly and
  // don't pass through it, so their handlers have to end the question themselves.
  const { isExiting, beginExit } = useModalExit(onStay);
  return (
    <BaseModal
      title="Tolvo is working on a different draft"
      description="Switch to it, or stay with the one you have open?"
      isExiting={isExiting}
      onRequestClose={beginExit}
      footer={
        <>
          <ModalCancelButton onClick={beginExit}>Stay here</ModalCancelButton>
          <SecondaryButton onClick={onAlways}>Always switch</SecondaryButton>
          <PrimaryButton data-first-focus="" onClick={onSwitch}>
            Switch
          </PrimaryButton>
        </>
      }
    >
      <p className="wrap-anywhere">
        Tolvo just saved <strong>{filename}</strong>.{" "}
        {openFilename ? (
          <>
            You have <strong>{openFilename}</strong> open, and it is unchanged.
          </>
        ) : (
          "The document you have open is unchanged."
        )}
      </p>
      <p className="text-small text-muted">
        Always switch: from now on, the draft Tolvo is working on opens over whatever you are reading, without asking.
        Each time it does, the document says so and offers to stop.
      </p>
    </BaseModal>
  );
}

/*
 * Shows a dialog to a user whose seat in a firm has ended, and moves them into their active
 * organization when they go on. Meanwhile it has their unsent drafts secured, and mentions that
 * these are kept only after that has worked. The dialog has no open state of its own: it stands
 * for as long as useEndedSeat gives a seat and there is an active organization.
 */
import { useEffect, useState } from "react";
import { withStop } from "../../../shared/text/with-stop";
import { BaseModal, describeMutationError, ModalError, ModalSubmitButton, reportOnly } from "../../kit";
import { useEndedSeat, useEnterFirm, useUser } from "../../platform/session/user";
import { secureDrafts } from "../../platform/unsent-text";

/** Tells people whose firm has ended their access what happened, until they go on in the place they have left. */
export function EndedAccess() {
  const ended = useEndedSeat();
  const { activeOrg } = useUser();
  const workIn = useEnterFirm();
  const [isBusy, setIsBusy] = useState(false);
  const [error, setError] = useState<string>();
  // As a boolean it keeps the effect from running again when the seat arrives as a new object with
  // the same meaning.
  const hasEnded = Boolean(ended);
  const [isKept, setIsKept] = useState(false);
  useEffect(() => {
    // If securing fails, the failure goes to reportOnly and isKept stays false, so the dialog
    // makes no promise about the message.
    if (hasEnded) secureDrafts().then(() => setIsKept(true), reportOnly("storage", { key: "drafts" }));
  }, [hasEnded]);
  if (!ended || !activeOrg) return null;
  const goOn = async () => {
    // Closing the dialog calls goOn as well, and the button's disabled state does not cover that
    // way in.
    if (isBusy) return;
    setIsBusy(true);
    setError(undefined);
    try {
      await workIn({ organizationId: activeOrg._id });
    } catch (failure) {
      // The dialog stays open with the message, and the button is freed below for another try.
      setError(describeMutationError("ended-access", failure, undefined, "That didn’t go through. Try again."));
    } finally {
      setIsBusy(false);
    }
  };
  return (
    <BaseModal
      title={`Your access to ${ended.firmName} has ended`}
      onRequestClose={goOn}
      footer={
        <ModalSubmitButton onClick={goOn} disabled={isBusy} isBusy={isBusy} busyLabel="Opening…">
          {activeOrg.isPersonal ? "Go to my own workspace" : `Go to ${activeOrg.name}`}
        </ModalSubmitButton>
      }
    >
      <p>
        Somebody who manages {ended.firmName} has ended it. What you worked on stays there, under your name.
        {isKept &&
          " A message that you typed and had not sent is kept on this computer until somebody else signs in here, and is there again if you are let back in."}
      </p>
      <p>
        If this is a mistake, or you still need something from there, ask{" "}
        {ended.ownerName ? `${ended.ownerName} or another administrator` : "an administrator"} of{" "}
        {withStop(ended.firmName)}
      </p>
      {error && <ModalError>{error}</ModalError>}
    </BaseModal>
  );
}

/*
 * Saves another role for a party on one matter through a single mutation. A save refused because
 * of a role conflict puts that conflict in state, which brings up a notice with a field for the
 * reason; the same button then sends the role again together with the reason. Other failures end
 * as an error line under the choices. Picking a role drops the conflict and the reason, since both
 * belong to the role that was refused.
 */
import { useMutation } from "convex/react";
import { type FormEvent, useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import { isReason } from "../../../shared/matters/conflict-reason";
import {
  BaseModal,
  Choices,
  describeMutationError,
  ModalCancelButton,
  ModalError,
  ModalSubmitButton,
  useModalExit,
} from "../../kit";
import { useSay } from "../../platform/firm";
import { type RoleConflict, RoleConflictNotice, reasonFor, roleConflictFromError } from "../conflicts/role-conflict";
import { type PartyRole, ROLES } from "../party-roles";

/** Changes what a party is on one matter. */
export function ChangeRoleModal(props: {
  matterPartyId: Id<"matterParties">;
  partyName: string;
  matterName: string;
  currentRole: string;
  onClose: () => void;
}) {
  const say = useSay();
  const { matterPartyId, currentRole } = props;
  const { isExiting, beginExit } = useModalExit(props.onClose);
  const update = useMutation(backend.matterParties.update);
  // A stored role that ROLES does not list starts out as "other". As canSave compares with the
  // stored value itself, such a party can be saved as "other" without another choice.
  const [role, setRole] = useState<PartyRole>(ROLES.find(({ id }) => id === currentRole)?.id ?? "other");
  const [conflict, setConflict] = useState<RoleConflict>();
  const [reason, setReason] = useState("");
  const [isBusy, setIsBusy] = useState(false);
  const [error, setError] = useState<string>();
  // Once a conflict is known, saving stays off until isReason accepts the text.
  const canSave = role !== currentRole && !isBusy && (!conflict || isReason(reason));

  const save = async (event: FormEvent) => {
    event.preventDefault();
    if (!canSave) return;
    setIsBusy(true);
    // Only the error is cleared here: the conflict and its reason must outlast a second try, as
    // they are what it sends.
    setError(undefined);
    try {
      await update({ id: matterPartyId, role, via: "client_page", ...reasonFor(conflict, reason) });
      // Reached only when the update went through, so a refused or failed save leaves the dialog
      // open with its choices.
      beginExit();
    } catch (failure) {
      const refused = roleConflictFromError(failure);
      if (refused) setConflict(refused);
      else {
        const fallback = "Couldn't change the role — please try again.";
        setError(describeMutationError("party-role-change", failure, { matterPartyId }, fallback));
      }
    }
    // Runs after success and failure alike, because the catch above throws nothing on.
    setIsBusy(false);
  };
  return (
    <BaseModal
      eyebrow="People"
      title={`${props.partyName} on ${props.matterName}`}
      description="Change what this person is on this matter. The change and who made it go into the matter's activity."
      maxWidth="max-w-lg"
      isExiting={isExiting}
      onRequestClose={beginExit}
      onSubmit={save}
      footer={
        <>
          <ModalCancelButton onClick={beginExit} disabled={isBusy} />
          <ModalSubmitButton disabled={!canSave} isBusy={isBusy} busyLabel="Saving…">
            Save role
          </ModalSubmitButton>
        </>
      }
    >
      <Choices
        label="Role on this matter"
        columns={2}
        value={role}
        onChange={(chosen) => {
          setRole(chosen);
          setConflict(undefined);
          setReason("");
        }}
        options={ROLES.map(({ id, label, hint }) => ({
          value: id,
          hint: say(hint),
          label: (
            <>
              {say(label)}
              {id === currentRole && <span className="font-mono text-stamp uppercase opacity-80"> now</span>}
            </>
          ),
        }))}
      />
      {conflict && <RoleConflictNotice conflict={conflict} reason={reason} onReasonChange={setReason} />}
      {error && <ModalError>{error}</ModalError>}
    </BaseModal>
  );
}

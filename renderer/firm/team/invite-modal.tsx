/** Invites somebody to the firm by email, as a member or an admin. */
import { useMutation } from "convex/react";
import { type FormEvent, useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import {
  BaseModal,
  describeMutationError,
  ModalCancelButton,
  ModalError,
  ModalSubmitButton,
  SelectField,
  TextField,
  useModalExit,
} from "../../kit";
import { useSay } from "../../platform/firm";

/**
 * The values match the two roles that `send` can pass on, and "member" is also the initial choice.
 */
const ROLES = [
  { value: "member", label: "Member" },
  { value: "admin", label: "Admin" },
];

/**
 * Cancelling, a close request and a successful send all go through `beginExit`. `onClose` is
 * handed to `useModalExit` and not called directly, so that the exit can be shown.
 */
export function InviteModal(props: { organizationId: Id<"organizations">; onClose: () => void }) {
  const say = useSay();
  const { organizationId } = props;
  const create = useMutation(backend.teamInvites.create);
  const { isExiting, beginExit } = useModalExit(props.onClose);
  const [email, setEmail] = useState("");
  const [role, setRole] = useState("member");
  const [isSending, setIsSending] = useState(false);
  const [error, setError] = useState<string>();
  // Trimmed once for both the check and the request, so a field holding only spaces counts as
  // empty and stray spaces are not sent.
  const address = email.trim();

  const send = async (event: FormEvent) => {
    event.preventDefault();
    // Matches the disabled state of the submit button, and also stops a submit that reaches the
    // form another way while a request is running.
    if (!address || isSending) return;
    setIsSending(true);
    setError(undefined);
    try {
      // `role` is held as a plain string. The comparison narrows it to the two literals, and
      // whatever is not "admin" goes out as "member".
      await create({ organizationId, email: address, role: role === "admin" ? "admin" : "member" });
      // `isSending` stays true here on purpose of the flow: the buttons remain disabled while the
      // modal leaves, so the same invitation can't be sent twice.
      beginExit();
    } catch (failure) {
      const fallback = "Could not send the invitation — try again.";
      setError(describeMutationError("team-invite-create", failure, { organizationId }, fallback));
      // Only a failure releases the form, with the address and role still filled in for another
      // try.
      setIsSending(false);
    }
  };
  return (
    <BaseModal
      eyebrow={say("Firm")}
      title={say("Invite to the firm")}
      isExiting={isExiting}
      onRequestClose={beginExit}
      onSubmit={send}
      footer={
        <>
          <ModalCancelButton onClick={beginExit} disabled={isSending} />
          <ModalSubmitButton disabled={!address || isSending} isBusy={isSending} busyLabel="Sending…">
            Send invite
          </ModalSubmitButton>
        </>
      }
    >
      {error && <ModalError>{error}</ModalError>}
      <TextField
        label="Email"
        type="email"
        autoFocus
        placeholder={say("colleague@firm.example")}
        value={email}
        onChange={setEmail}
      />
      <SelectField label="Role" value={role} onChange={setRole} options={ROLES} />
    </BaseModal>
  );
}

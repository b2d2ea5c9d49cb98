/** Invitations to the firm that nobody has taken up yet: when each expires, and the way to revoke it. */
import { useMutation } from "convex/react";
import type { FunctionReturnType } from "convex/server";
import { AtSign } from "lucide-react";
import { useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import { GroupHead, guardAction, ListRow, ofFirstPress, Paper, PlainButton, RowName, Rows } from "../../kit";

/**
 * Members need no entry, because the row falls back to "Member" for a role that isn't listed here.
 */
const ROLE_WORD: Partial<Record<string, string>> = { owner: "Owner", admin: "Admin" };

/**
 * The parent supplies the invitations and this card only reads them. Undefined, as before they
 * have loaded, is treated as none.
 */
export function PendingInvitesCard(props: {
  invites: FunctionReturnType<typeof backend.teamInvites.listByOrg> | undefined;
}) {
  const revoke = useMutation(backend.teamInvites.revoke);
  const [busyId, setBusyId] = useState<string>();
  const [error, setError] = useState<string>();
  // The list can hold invitations in other states. Only pending ones are shown, and the count in
  // the heading is taken after this filter.
  const pending = props.invites?.filter(({ status }) => status === "pending") ?? [];
  // Placed after the hooks, so the card can come and go with the list without changing their
  // order.
  if (pending.length === 0) return null;

  // Revokes one invitation. The row is not taken out here: it goes when the parent passes a list
  // in which the invitation is no longer pending.
  const takeBack = async (inviteId: Id<"teamInvites">) => {
    // Disables the button of this row only; the other invitations can still be revoked.
    setBusyId(inviteId);
    const ids = { inviteId, action: "revoke" };
    const onStart = () => setError(undefined);
    // A failure ends up in the message below the list, and `onStart` removes the one from an
    // earlier try.
    await guardAction(() => revoke({ inviteId }), { area: "firm-people", ids, onStart, onError: setError });
    setBusyId(undefined);
  };
  // The expiry is shown as a date without a time, in the format and time zone of the viewer's
  // computer.
  return (
    <section className="grid gap-2.5">
      <GroupHead label="Invited" count={pending.length} />
      <Paper>
        <Rows label="Invited">
          {pending.map(({ _id, email, role, expiresAt }) => (
            <ListRow key={_id} lines={2}>
              <span className="grid size-9 flex-none place-items-center rounded-control border border-dashed border-line-strong text-muted">
                <AtSign aria-hidden="true" className="icon icon-sm" />
              </span>
              <RowName
                name={email}
                facts={`${ROLE_WORD[role] ?? "Member"} · expires ${new Date(expiresAt).toLocaleDateString()}`}
              />
              <PlainButton
                size="sm"
                aria-label={`Revoke the invitation of ${email}`}
                className="not-disabled:hover:text-danger!"
                disabled={busyId === _id}
                onClick={ofFirstPress(() => void takeBack(_id))}
              >
                Revoke
              </PlainButton>
            </ListRow>
          ))}
        </Rows>
      </Paper>
      {error && (
        <p role="alert" className="text-ui text-danger">
          {error}
        </p>
      )}
    </section>
  );
}

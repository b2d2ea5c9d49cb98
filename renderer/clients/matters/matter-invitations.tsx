/*
 * Shows the pending invitations and lets the user accept them one at a time. The live query
 * supplies the rows, the mutation takes the id of one of them, and busyId links the running call
 * to its button. No row is taken out by hand: the list changes when the query delivers a new
 * result.
 */
import { useMutation, useQuery } from "convex/react";
import { useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import { GroupHead, PrimaryButton, SteadyLabel, tellFailure } from "../../kit";

/** Invitations to matters of other people, from any firm. */
export function MatterInvitations() {
  const invites = useQuery(backend.projectInvites.listMyPending);
  const acceptOwn = useMutation(backend.projectInvites.acceptOwn);
  const [busyId, setBusyId] = useState<Id<"projectInvites">>();
  // The result is undefined while the query loads. That and an empty list both draw nothing, so
  // the page has no heading without rows below it.
  if (!invites || invites.length === 0) return null;
  const accept = async (inviteId: Id<"projectInvites">) => {
    setBusyId(inviteId);
    // A rejected call ends in the handler that tellFailure returns, so the busy mark is cleared
    // afterwards and the button can be pressed again.
    await acceptOwn({ inviteId }).catch(tellFailure("guest-invite-accept", { inviteId }));
    setBusyId(undefined);
  };
  return (
    <section className="mt-4 grid gap-2">
      <GroupHead label="Shared with you" count={invites.length} />
      <ul className="rounded-card border border-accent-line bg-accent-soft">
        {invites.map(({ _id, inviterName, inviterEmail, matterName, firmName }) => (
          <li key={_id} className="flex min-h-11 items-center gap-3 border-accent-line px-3.5 py-2 not-first:border-t">
            <span className="min-w-0 flex-1">
              {inviterName} invited you to <strong className="font-semibold">{matterName}</strong> — {firmName}
              <span className="block truncate text-small text-muted">{inviterEmail}</span>
            </span>
            <PrimaryButton size="sm" disabled={busyId === _id} onClick={() => accept(_id)}>
              <SteadyLabel show={busyId === _id ? "Accepting…" : "Accept"} labels={["Accepting…", "Accept"]} />
            </PrimaryButton>
          </li>
        ))}
      </ul>
    </section>
  );
}

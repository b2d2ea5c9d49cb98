/*
 * Lists the people waiting to be let into the firm and lets the viewer approve or decline each
 * one. Both buttons go through `answer`, which marks the row as busy, runs the chosen mutation
 * through `guardAction` and puts a failure in one message below the list. Answered people are not
 * removed locally: the list follows the query.
 */
import { useMutation, useQuery } from "convex/react";
import { useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import { counted } from "../../../shared/text/counted";
import { guardAction, PlainButton, PrimaryButton, SteadyLabel } from "../../kit";
import { Avatar } from "../../platform/avatar";

/** People who asked to join the firm. They have no access until somebody approves them. */
export function JoinRequests({ organizationId }: { organizationId: Id<"organizations"> }) {
  // A live query, so a request that is answered or added elsewhere changes the list without a
  // reload.
  const requests = useQuery(backend.joinRequests.listForFirm, { organizationId });
  const approve = useMutation(backend.joinRequests.approve);
  const decline = useMutation(backend.joinRequests.decline);
  // Holds the id of the person being answered. Both buttons of that row are disabled, so approve
  // and decline can't be pressed one after the other for the same person, while other rows stay
  // usable.
  const [busyId, setBusyId] = useState<string>();
  const [error, setError] = useState<string>();
  // Covers loading and an empty list alike, so the section takes no space until somebody is
  // waiting.
  if (!requests?.length) return null;

  // The two mutations take the same arguments, so the caller passes the one to run.
  const answer = async (act: typeof approve | typeof decline, userId: Id<"users">) => {
    setBusyId(userId);
    await guardAction(() => act({ organizationId, userId }), {
      area: "firm-members",
      ids: { organizationId, userId },
      // Clears the message of an earlier attempt, which may belong to another row, since all rows
      // share it.
      onStart: () => setError(undefined),
      onError: setError,
    });
    // Reached only when `guardAction` resolves, so this counts on failures arriving through
    // `onError` and not as a throw.
    setBusyId(undefined);
  };
  return (
    <section className="rounded-card border border-accent-line bg-accent-soft px-4 py-2.5">
      <h2 className="text-ui">
        <span className="text-muted">§ </span>
        <span className="font-semibold">Join requests</span>{" "}
        <span className="text-soft">
          {counted(requests.length, "person", "people")} asked to join — they have no access until you approve.
        </span>
      </h2>
      <ul>
        {requests.map(({ userId, name, email, guestOf }) => (
          <li key={userId} className="flex items-center gap-3 pt-2">
            <Avatar size="md" name={name || email} />
            <div className="min-w-0 flex-1">
              <p className="truncate font-medium">{name || email}</p>
              {name && <p className="truncate text-small text-muted">{email}</p>}
              {guestOf.length > 0 && (
                <p className="text-small text-soft">
                  Guest on {guestOf.join(", ")}. That ends when you approve: put them on the team there afterwards.
                </p>
              )}
            </div>
            <PlainButton
              size="sm"
              className="not-disabled:hover:text-danger!"
              disabled={busyId === userId}
              onClick={() => answer(decline, userId)}
            >
              Decline
            </PlainButton>
            <PrimaryButton size="sm" disabled={busyId === userId} onClick={() => answer(approve, userId)}>
              <SteadyLabel show={busyId === userId ? "…" : "Approve"} labels={["Approve", "…"]} />
            </PrimaryButton>
          </li>
        ))}
      </ul>
      {error && (
        <p role="alert" className="pt-2 text-ui text-danger">
          {error}
        </p>
      )}
    </section>
  );
}

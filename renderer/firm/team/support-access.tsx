/** Which of Tolvo's staff can see the firm, and the firm's say in it. */
import { useMutation, useQuery } from "convex/react";
import type { FunctionReturnType } from "convex/server";
import { type ReactNode, useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import { counted } from "../../../shared/text/counted";
import { withStop } from "../../../shared/text/with-stop";
import { ConfirmModal, formatDate, GroupHead, guardAction, PrimaryButton, SecondaryButton } from "../../kit";
import { Avatar } from "../../platform/avatar";
import { useSay } from "../../platform/firm";

/**
 * Taken from the query's return type, so the rows follow the backend. A row is either a grant,
 * with a status and an initiator, or a membership, whose _id is the id of a firm member.
 */
type SupportAccessRow = FunctionReturnType<typeof backend.supportAccess.listForFirm>[number];
type Grant = Extract<SupportAccessRow, { kind: "grant" }>;

/**
 * Lists who from the staff has or seeks access, and lets the firm answer. Pending grants are
 * settled at once by `answer`; access that already exists ends by way of `ending`, the confirm
 * dialog and then `endAccess`.
 */
export function SupportAccessBanner({ organizationId }: { organizationId: Id<"organizations"> }) {
  const say = useSay();
  const rows = useQuery(backend.supportAccess.listForFirm, { organizationId });
  // The query gives undefined while it loads, so the viewer counts as no owner until the role
  // arrives and Revoke stays hidden that long.
  const isOwner = useQuery(backend.organizationMembers.myRole, { organizationId }) === "owner";
  const approveByFirm = useMutation(backend.supportAccess.approveByFirm);
  const revoke = useMutation(backend.supportAccess.revoke);
  const removeMember = useMutation(backend.organizationMembers.remove);
  // The id of the row whose answer is on its way; only that row's buttons are disabled, the others
  // stay usable.
  const [busyId, setBusyId] = useState<string>();
  const [error, setError] = useState<string>();
  // Keeps the whole row and not just its id, since the dialog shows the name and `endAccess` needs
  // the kind. Undefined closes the dialog.
  const [ending, setEnding] = useState<SupportAccessRow>();

  const answer = async (action: "approve" | "decline", grantId: Grant["_id"]) => {
    setBusyId(grantId);
    // Declining a pending grant is the same mutation as revoking an active one; only approval has
    // its own. The action word also completes the fallback text, so "decline" reads "Couldn't
    // decline — try again."
    await guardAction(() => (action === "approve" ? approveByFirm : revoke)({ grantId }), {
      area: "support-access",
      ids: { organizationId, action },
      fallback: `Couldn't ${action} — try again.`,
      onStart: () => setError(undefined),
      onError: setError,
    });
    // Relies on guardAction resolving after a failure too: if it rejected, this line would be
    // passed over and the row's buttons would stay disabled.
    setBusyId(undefined);
  };
  // The two kinds end through different mutations: a grant is revoked, a standing member is
  // removed from the firm's members as in the suspend dialog. The promise goes back to the confirm
  // dialog.
  const endAccess = (row: SupportAccessRow) =>
    row.kind === "grant" ? revoke({ grantId: row._id }) : removeMember({ organizationId, memberId: row._id });

  // Chooses a row's buttons by its kind and status. A pending grant can always be declined here,
  // but approved only if staff proposed it, because a request from the firm itself waits for the
  // other side. Neither answer checks for an owner, unlike Revoke below.
  const buttons = (row: SupportAccessRow): ReactNode => {
    const isBusy = busyId === row._id;
    if (row.kind === "grant" && row.status === "pending") {
      return (
        <>
          {row.initiatedBy === "staff" && (
            <PrimaryButton size="sm" disabled={isBusy} onClick={() => answer("approve", row._id)}>
              Approve
            </PrimaryButton>
          )}
          <SecondaryButton size="sm" disabled={isBusy} onClick={() => answer("decline", row._id)}>
            Decline
          </SecondaryButton>
        </>
      );
    }
    // Reached by memberships and by grants that are no longer pending. For anyone but an owner the
    // result is false, which React renders as nothing.
    return (
      isOwner && (
        <SecondaryButton size="sm" disabled={isBusy} onClick={() => setEnding(row)}>
          Revoke
        </SecondaryButton>
      )
    );
  };

  // Loading and an empty list look the same: no section at all. The error stands outside the
  // section, so it can still be read when the last row has gone.
  return (
    <>
      {rows && rows.length > 0 && (
        <section className="grid gap-2.5">
          <GroupHead label="Tolvo staff access" count={rows.length} />
          <div className="rounded-card border border-line bg-surface">
            <p className="px-4 py-2.5 text-ui text-muted">
              {say(
                "Access lasts until you revoke it, or until its end date when one is set. Every use is logged in your firm’s audit log.",
              )}
            </p>
            <ul>
              {rows.map((row) => (
                <li key={row._id} className="flex min-h-12 items-center gap-3 border-t border-line px-4 py-2.5">
                  {row.kind === "membership" ? <StandingMember name={row.staffName} /> : <GrantText grant={row} />}
                  <div className="ml-auto flex flex-none gap-2">{buttons(row)}</div>
                </li>
              ))}
            </ul>
          </div>
        </section>
      )}
      {error && (
        <p role="alert" className="text-ui text-danger">
          {error}
        </p>
      )}
      <ConfirmModal
        open={ending !== undefined}
        title="Revoke Tolvo support access"
        body={
          <>
            End <strong className="font-semibold">{ending?.staffName}</strong>
            {say(
              "’s access to your firm? They immediately lose the ability to see or work on your matters, and any support work in progress stops. Everything they did stays in your firm, and this action is logged. You can grant access again later if needed.",
            )}
          </>
        }
        confirmLabel="Revoke access"
        busyLabel="Revoking…"
        tone="danger"
        onConfirm={() => ending && endAccess(ending)}
        onClose={() => setEnding(undefined)}
      />
    </>
  );
}

const StandingMember = ({ name }: { name: string }) => {
  const say = useSay();
  return (
    <>
      <Avatar size="md" name={name} />
      <div className="min-w-0">
        <p className="truncate font-medium">{name}</p>
        <p className="text-small text-muted">{say("Standing member · added by your firm · no expiry")}</p>
      </div>
    </>
  );
};

/**
 * Knows two wordings: one for active, and one for everything else, which is read as pending.
 * `buttons` tests for pending instead, so a further status would need a look at both places.
 */
function GrantText({ grant }: { grant: Grant }) {
  const { staffName, reason, expiresAt, scopedMatterCount: matters } = grant;
  const bold = (words: string) => <strong className="font-semibold">{words}</strong>;
  if (grant.status === "active") {
    // Without an end date the text reads "until revoked". The scope is left out when the matter
    // count is missing or 0; a count of 3 adds it in brackets.
    return (
      <p className="min-w-0 wrap-anywhere">
        Tolvo support ({bold(staffName)}) has access{" "}
        {expiresAt ? <>until {bold(formatDate(expiresAt, { year: true }))}</> : bold("until revoked")} — reason:{" "}
        {reason}
        {matters ? ` (scoped to ${counted(matters, "matter")})` : ""}
      </p>
    );
  }
  return (
    <p className="min-w-0 wrap-anywhere">
      {grant.initiatedBy === "staff" ? (
        <>
          Tolvo proposes support access for {bold(staffName)} — reason: {withStop(reason)} Nothing is granted until you
          approve.
        </>
      ) : (
        `Support requested — awaiting Tolvo (reason: ${reason})`
      )}
    </p>
  );
}

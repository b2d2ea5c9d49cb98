/*
 * Shows a member's role as a badge, or as a select with a suspend button where the role rules
 * allow the viewer to act. A pick of member or admin goes straight to the changeRole mutation. A
 * pick of owner, like the suspend button, only sets `asks`, and the dialog that this opens does
 * the work. The select is bound to the member prop and not to local state, so a new role shows
 * only once the parent passes a changed member.
 */
import { useMutation } from "convex/react";
import { ChevronDown } from "lucide-react";
import { useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import { ConfirmModal, describeMutationError, PlainButton, Stamp } from "../../kit";
import { useSay } from "../../platform/firm";
import { canSuspend, displayName, type FirmMember, type FirmRole, roleChoices, type Viewer } from "./role-rules";
import { SuspendModal } from "./suspend-member";

const ROLE_LABEL: Record<FirmRole, string> = { member: "Member", admin: "Admin", owner: "Owner" };

export const RoleBadge = ({ role }: { role: string }) => (
  <Stamp tone={role === "owner" ? "gold" : role === "admin" ? "slate" : "plain"}>{role}</Stamp>
);

/** The member's role: a badge, or a choice for whoever may change it. It always shows what the firm's list says. */
export function RoleControl(props: { organizationId: Id<"organizations">; member: FirmMember; viewer: Viewer }) {
  const say = useSay();
  const { organizationId, member, viewer } = props;
  const changeRole = useMutation(backend.organizationMembers.changeRole);
  const [isBusy, setIsBusy] = useState(false);
  const [error, setError] = useState<string>();
  // One value names the open question, so the owner dialog and the suspend dialog can never stand
  // open together; undefined means neither.
  const [asks, setAsks] = useState<"owner" | "suspend">();
  const choices = roleChoices(viewer, member);
  // This return must stay below the hooks: the choices can become empty or filled between two
  // renders when a role changes, and React needs the same hooks in the same order each time. An
  // admin looking at an owner gets an empty list, and so does anyone looking at themselves.
  if (choices.length === 0) return <RoleBadge role={member.role} />;

  const name = displayName(member);
  // Hands back the mutation's promise: `choose` awaits it and words the failure itself, while the
  // owner dialog receives it through onConfirm.
  const setRole = (newRole: FirmRole) => changeRole({ organizationId, memberId: member._id, newRole });
  const choose = async (role: FirmRole) => {
    if (role === member.role) return;
    // Nothing is sent yet. Because the select is bound to member.role, it falls back to the old
    // role while the dialog asks.
    if (role === "owner") return setAsks("owner");
    // Locks both the select and the suspend button until the request settles, so no second change
    // can start from this row in between.
    setIsBusy(true);
    setError(undefined);
    try {
      await setRole(role);
    } catch (failure) {
      setError(describeMutationError("firm-members", failure, { action: "changeRole" }, "Could not change role"));
    } finally {
      setIsBusy(false);
    }
  };
  return (
    // Above the row's own button, which lies over the whole row.
    <div className="relative flex flex-none items-center gap-2">
      {error && (
        <p role="alert" title={error} className="max-w-48 truncate text-small text-danger">
          {error}
        </p>
      )}
      {canSuspend(viewer, member) && (
        <PlainButton
          size="sm"
          data-tip={say("Suspend from firm")}
          disabled={isBusy}
          onClick={() => setAsks("suspend")}
          // It stands below the row as well; the name has no other place.
          className="@max-md:hidden"
        >
          Suspend
        </PlainButton>
      )}
      <span className="relative">
        <select
          aria-label={`Role of ${name}`}
          value={member.role}
          disabled={isBusy}
          onChange={(event) => choose(event.target.value as FirmRole)}
          className="h-8 w-[5.75rem] cursor-pointer appearance-none rounded-control border border-line-strong bg-surface pr-7 pl-2.5 text-ui font-medium hover:border-line-field disabled:cursor-not-allowed disabled:opacity-50"
        >
          {choices.map((role) => (
            <option key={role} value={role}>
              {ROLE_LABEL[role]}
            </option>
          ))}
        </select>
        <ChevronDown
          aria-hidden="true"
          className="icon pointer-events-none absolute top-2 right-2 size-3.5! text-muted"
        />
      </span>
      <ConfirmModal
        open={asks === "owner"}
        title="Make owner"
        body={
          <>
            Make <strong className="font-semibold">{name}</strong>
            {say(" an owner? Owners have full control of the firm — members, billing, and every matter.")}
          </>
        }
        confirmLabel="Make owner"
        busyLabel="Updating…"
        onConfirm={() => setRole("owner")}
        onClose={() => setAsks(undefined)}
      />
      {asks === "suspend" && (
        <SuspendModal organizationId={organizationId} member={member} onClose={() => setAsks(undefined)} />
      )}
    </div>
  );
}

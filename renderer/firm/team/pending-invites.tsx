import { useMutation } from "convex/react";
import type { FunctionReturnType } from "convex/server";
import { AtSign } from "lucide-react";
import { useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import { GroupHead, guardAction, PlainButton } from "../../kit";

const ROLE_WORD: Partial<Record<string, string>> = { owner: "Owner", admin: "Admin" };

export function PendingInvitesCard(props: {
  invites: FunctionReturnType<typeof backend.teamInvites.listByOrg> | undefined;
}) {
  const revoke = useMutation(backend.teamInvites.revoke);
  const [busyId, setBusyId] = useState<string>();
  const [error, setError] = useState<string>();
  const pending = props.invites?.filter(({ status }) => status === "pending") ?? [];
  if (pending.length === 0) return null;

  const takeBack = async (inviteId: Id<"teamInvites">) => {
    setBusyId(inviteId);
    const ids = { inviteId, action: "revoke" };
    const onStart = () => setError(undefined);
    await guardAction(() => revoke({ inviteId }), { area: "firm-people", ids, onStart, onError: setError });
    setBusyId(undefined);
  };
  return (
    <section className="grid gap-2.5">
      <GroupHead label="Invited" count={pending.length} />
      <ul className="rounded-card border border-line bg-surface">
        {pending.map(({ _id, email, role, expiresAt }) => (
          <li
            key={_id}
            className="flex min-h-[60px] items-center gap-3 border-t border-line px-4 py-2.5 first:border-t-0"
          >
            <span className="grid size-9 flex-none place-items-center rounded-control border border-dashed border-line-strong text-muted">
              <AtSign aria-hidden="true" className="icon icon-sm" />
            </span>
            <div className="min-w-0 flex-1">
              <p title={email} className="truncate">
                {email}
              </p>
              <p className="text-small text-muted">
                {ROLE_WORD[role] ?? "Member"} · expires {new Date(expiresAt).toLocaleDateString()}
              </p>
            </div>
            <PlainButton
              size="sm"
              aria-label={`Revoke the invitation of ${email}`}
              className="not-disabled:hover:text-danger!"
              disabled={busyId === _id}
              onClick={() => takeBack(_id)}
            >
              Revoke
            </PlainButton>
          </li>
        ))}
      </ul>
      {error && (
        <p role="alert" className="text-ui text-danger">
          {error}
        </p>
      )}
    </section>
  );
}

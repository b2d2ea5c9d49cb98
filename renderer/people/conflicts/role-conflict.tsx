import { ConvexError } from "convex/values";
import type { Doc, Id } from "../../../backend/_generated/dataModel";
import { isRecord } from "../../../shared/is-record";
import { reveal, TextAreaField } from "../../kit";
import { useSay } from "../../platform/firm";

/** The backend's refusal to put somebody on a side that clashes with theirs on another matter. */
export type RoleConflict = {
  message: string;
  conflicts: { partyId: Id<"parties">; matterId: string; matterName: string; role: Doc<"matterParties">["role"] }[];
};

/** What is sent with the reason for a conflict: it holds only for those who were shown. */
export const reasonFor = (conflict: RoleConflict | undefined, reason: string) =>
  conflict && reason.trim()
    ? {
        roleConflictReason: reason.trim(),
        conflictsSeen: conflict.conflicts.map(({ partyId, role }) => ({ partyId, role })),
      }
    : {};

export function roleConflictFromError(error: unknown): RoleConflict | undefined {
  const data: unknown = error instanceof ConvexError ? error.data : undefined;
  if (!isRecord(data) || data.code !== "ROLE_CONFLICT" || typeof data.message !== "string") return undefined;
  const conflicts = Array.isArray(data.conflicts) ? data.conflicts : [];
  return { message: data.message, conflicts: conflicts as RoleConflict["conflicts"] };
}

/** Says where the party stands on the other side, and takes the reason for which it is right all the same. */
export const RoleConflictNotice = (props: {
  conflict: RoleConflict;
  reason: string;
  onReasonChange: (reason: string) => void;
  label?: string;
}) => {
  const say = useSay();
  return (
    <div
      ref={reveal}
      className="grid grid-cols-[minmax(0,1fr)] gap-2 rounded-card border border-warning-line bg-warning-soft px-3.5 py-3 text-ui"
    >
      <p role="alert" className="font-semibold wrap-anywhere">
        {props.conflict.message}
      </p>
      {props.conflict.conflicts.length > 0 && (
        <ul className="list-disc pl-5 wrap-anywhere text-soft">
          {props.conflict.conflicts.map(({ matterId, matterName, role }) => (
            <li key={`${matterId} ${matterName} ${role}`}>
              {matterName} — {say(role.replaceAll("_", " "))}
            </li>
          ))}
        </ul>
      )}
      <TextAreaField
        label={say(props.label ?? "Why is that right here? (recorded in the matter's activity)")}
        rows={2}
        placeholder={say("e.g. Different capacity — she is the claimant here, our client is the LLC there.")}
        value={props.reason}
        onChange={props.onReasonChange}
      />
    </div>
  );
};

/** Suspends a member of the firm: their access ends at once, their work stays. */
import { useMutation, useQuery } from "convex/react";
import { useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import { counted } from "../../../shared/text/counted";
import { ConfirmModal, PrimaryButton } from "../../kit";
import { useSay } from "../../platform/firm";
import { displayName, type FirmMember } from "./role-rules";

/**
 * How many led matters the dialog names before it sums up the rest: of 7, five are listed,
 * followed by "and 2 more"; with exactly 5 there is no such ending.
 */
const NAMED = 5;

type MemberProps = { organizationId: Id<"organizations">; member: FirmMember };

/**
 * Mounts the dialog only while asking, so the query for led matters does not run before the button
 * is pressed. The button takes the first word of the name; an empty name splits into one empty
 * string and falls back to "member".
 */
export function SuspendMemberAction(props: MemberProps) {
  const say = useSay();
  const [isAsking, setIsAsking] = useState(false);
  const { member } = props;
  return (
    <div className="flex flex-wrap items-center gap-x-4 gap-y-2 rounded-control border border-danger-line bg-danger-soft px-4 py-3">
      <div className="min-w-0 flex-[1_1_20rem] wrap-anywhere">
        <h3 className="font-semibold text-danger">Danger zone</h3>
        <p className="text-ui text-soft">
          Suspending ends {displayName(member)}
          {say("’s access immediately. Their work stays in the firm, attributed to them.")}
        </p>
      </div>
      <PrimaryButton size="sm" tone="danger" onClick={() => setIsAsking(true)}>
        Suspend {member.name.split(" ")[0] || "member"}…
      </PrimaryButton>
      {isAsking && <SuspendModal {...props} onClose={() => setIsAsking(false)} />}
    </div>
  );
}

/**
 * Opens by being mounted and closes by being unmounted: `open` is fixed, so the caller must render
 * it only while asking and drop it in onClose. Mind the two ids: the query goes by the member's
 * userId, the removal by the membership's own _id.
 */
export function SuspendModal({ organizationId, member, onClose }: MemberProps & { onClose: () => void }) {
  const say = useSay();
  const remove = useMutation(backend.organizationMembers.remove);
  // Undefined until the answer arrives, which is not the same as an empty list. While undefined,
  // confirming returns false and removes nobody; an empty list shows no note about leads and lets
  // the removal go ahead.
  const led = useQuery(backend.matterTeam.ledBy, { organizationId, userId: member.userId });
  return (
    <ConfirmModal
      open
      title="Suspend member"
      body={
        <>
          Suspend <strong className="font-semibold">{displayName(member)}</strong>
          {say(
            "? They lose access to every matter immediately, but everything they worked on stays in the firm, attributed to them.",
          )}
          {!led && <span className="block pt-2">Checking which matters they lead…</span>}
          {led && led.length > 0 && (
            <span className="block pt-2">
              {counted(led.length, "active matter")} will have no lead attorney: {led.slice(0, NAMED).join("; ")}
              {led.length > NAMED && ` and ${led.length - NAMED} more`}. Choose a new one on each matter’s People page.
            </span>
          )}
        </>
      }
      confirmLabel="Suspend"
      busyLabel="Suspending…"
      tone="danger"
      // Nobody could read yet which matters lose their lead.
      onConfirm={() => (led ? remove({ organizationId, memberId: member._id }) : false)}
      onClose={onClose}
    />
  );
}

/** Shows who else is looking at this matter right now. */
import { useQuery } from "convex/react";
import { api as backend } from "../../../backend/_generated/api";
import { initials } from "../../kit";

/**
 * Beyond this many people the rest are only counted: six others give four faces and "+2".
 */
const MAX_FACES = 4;

/**
 * The hover text still names everyone, also those who are only counted.
 */
export function PresenceStack({ matterId }: { matterId: string }) {
  // While the query has no answer yet, it counts as an empty list, so nothing is drawn and nothing
  // flashes.
  const others = (useQuery(backend.matterPresence.list, { matterId }) ?? []).filter((person) => !person.isSelf);
  if (others.length === 0) return null;
  const names = others.map((person) => person.displayName);
  const face =
    "grid size-6 place-items-center rounded-control bg-action-line text-[0.6875rem] font-semibold text-action";
  return (
    <div className="flex flex-none gap-1" title={`Viewing now: ${names.join(", ")}`}>
      {others.slice(0, MAX_FACES).map(({ userId, displayName }) => (
        <span key={userId} data-tip={displayName} className={face}>
          {initials(displayName)}
        </span>
      ))}
      {others.length > MAX_FACES && <span className={face}>+{others.length - MAX_FACES}</span>}
    </div>
  );
}

/** Which of somebody's open invitations are looked at: anybody may invite anybody, as often as they like. */
import type { Id } from "../../_generated/dataModel";

export const MOST_READ = 5000;
/** Further ones follow once these are answered. */
const MOST_OF_ONE = 20;
const MOST_SHOWN = 200;

/** Of each sender the newest few, so that nobody's hide those of others. */
export function invitesShown<Invite extends { inviterUserId: Id<"users"> }>(newestFirst: readonly Invite[]): Invite[] {
  const bySender = new Map<Id<"users">, number>();
  const few = newestFirst.filter(({ inviterUserId }) => {
    const count = (bySender.get(inviterUserId) ?? 0) + 1;
    bySender.set(inviterUserId, count);
    return count <= MOST_OF_ONE;
  });
  return few.slice(0, MOST_SHOWN);
}

/** Who can still be added to a matter's team, and whom a new lead attorney replaces. */
import { personName } from "../team-roles";

type Member = { userId: string; name?: string; email: string; status: string };
type Place = { userId: string; role: string; user: { firstName?: string; lastName?: string; email: string } | null };

/** Active members of the firm who are not on the team yet, by name. */
export function candidatesFor<Candidate extends Member>(members: readonly Candidate[], team: readonly Place[]) {
  const taken = new Set(team.map(({ userId }) => userId));
  const keyOf = (member: Member) => member.name || member.email;
  return members
    .filter(({ status, userId }) => status === "active" && !taken.has(userId))
    .sort((a, b) => keyOf(a).localeCompare(keyOf(b)));
}

/** Whom a new lead would replace: the present one, unless it is the person chosen. */
export function currentLeadName(team: readonly Place[], chosen: string | undefined): string | undefined {
  const lead = team.find(({ role, userId }) => role === "lead_attorney" && userId !== chosen);
  return lead?.user ? personName(lead.user) : undefined;
}

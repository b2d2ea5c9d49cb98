/** Who leads a matter, and who can still be added to its team. */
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

/** Who leads the matter; with somebody `chosen` to lead it, whom they would replace. */
export function leadName(team: readonly Place[], chosen?: string): string | undefined {
  const lead = team.find(({ role, userId }) => role === "lead_attorney" && userId !== chosen);
  return lead?.user ? personName(lead.user) : undefined;
}

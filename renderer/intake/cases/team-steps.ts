/** Who joins the team of a matter that an import made, and that the user leaves it. */
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import { errName, isUserFacingBackendError, reportCaught } from "../../kit";
import { TEAM_ROLE_LABEL, type TeamRole } from "../../people/team-roles";
import type { BackendCalls } from "./ingest";

export type TeamStep = {
  userId: Id<"users">;
  /** None for the user, who leaves. */
  role?: TeamRole;
  /** Why it could not be done so far. */
  reason?: string;
};

/** Takes the steps in their order, and answers with those that are still to be taken. */
export async function settleTeam(
  client: Pick<BackendCalls, "mutation">,
  matterId: Id<"projects">,
  steps: readonly TeamStep[],
): Promise<TeamStep[]> {
  const left: TeamStep[] = [];
  for (const { userId, role } of steps) {
    // Without the user, nobody could add the others any more.
    if (!role && left.length > 0) {
      left.push({ userId });
      continue;
    }
    try {
      if (role) await client.mutation(backend.matterTeam.assign, { matterId, userId, role });
      else await client.mutation(backend.matterTeam.unassign, { matterId, userId });
    } catch (error) {
      console.error(`[import] ${role ? "team assign" : "self-unassign"} failed`, userId, error);
      reportCaught("case-import", errName(error), { matterId });
      const reason = isUserFacingBackendError(error) ? error.data.message : "Something went wrong.";
      left.push({ userId, ...(role && { role }), reason });
    }
  }
  return left;
}

export function teamStepText({ role, reason }: TeamStep, name: string): string {
  if (role) return `${name} isn't on this matter yet (${TEAM_ROLE_LABEL[role].toLowerCase()}). ${reason ?? ""}`.trim();
  return reason ? `You are still on this matter. ${reason}` : "You stay on this matter until then.";
}

/** Puts the chosen people on the team of an imported matter, and takes the user off it when they are not to stay. */
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import { errName, isUserFacingBackendError, reportCaught } from "../../kit";
import { TEAM_ROLE_LABEL, type TeamRole } from "../../people/team-roles";
import type { BackendCalls } from "./copy-case-files";

export type TeamStep = {
  userId: Id<"users">;
  /** None for the user, who leaves. */
  role?: TeamRole;
  /** Why it could not be done so far. */
  reason?: string;
  /** The firm's records don't allow it, and another try changes nothing. */
  isRefused?: boolean;
};

/** Takes the steps in their order, and answers with those that are still to be taken. */
export async function settleTeam(
  client: Pick<BackendCalls, "mutation">,
  matterId: Id<"projects">,
  steps: readonly TeamStep[],
): Promise<TeamStep[]> {
  const left: TeamStep[] = [];
  for (const step of steps) {
    const { userId, role } = step;
    // Without the user, nobody could add the others any more.
    const mustWait = !role && left.some(({ isRefused }) => !isRefused);
    if (step.isRefused || mustWait) {
      left.push(mustWait ? { userId } : step);
      continue;
    }
    try {
      if (role) await client.mutation(backend.matterTeam.assign, { matterId, userId, role });
      else await client.mutation(backend.matterTeam.unassign, { matterId, userId });
    } catch (error) {
      console.error(`[import] ${role ? "team assign" : "self-unassign"} failed`, userId, error);
      reportCaught("case-import", errName(error), { matterId });
      const isRefused = isUserFacingBackendError(error);
      left.push({ ...step, isRefused, reason: isRefused ? error.data.message : "Something went wrong." });
    }
  }
  return left;
}

export function teamStepText({ role, reason, isRefused }: TeamStep, name: string): string {
  const place = role && `(${TEAM_ROLE_LABEL[role].toLowerCase()})`;
  if (role) return `${name} ${isRefused ? "wasn't added to" : "isn't on"} this matter ${place}. ${reason ?? ""}`.trim();
  return reason ? `You are still on this matter. ${reason}` : "You stay on this matter until then.";
}

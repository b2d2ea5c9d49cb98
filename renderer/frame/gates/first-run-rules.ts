/** Who gets into the application, and what holds the others: an invitation, a join request, an unfinished setup. */
import { isStaff } from "../../../shared/matters/roles";

type Facts = {
  user: { role?: string; accountStatus?: string; onboardingCompletedAt?: number } | null | undefined;
  orgs: { isPersonal: boolean }[] | undefined;
  signInRefusal: string | null;
  hasInvite: boolean;
  hasJoinRequest: boolean;
  /** Of a matter that a firm shares with them. */
  isGuest: boolean;
};

export type FirstRunStep = "refused" | "connecting" | "disabled" | "invited" | "join-pending" | "finish-setup" | "open";

export function firstRunStep({ user, orgs, signInRefusal, hasInvite, hasJoinRequest, isGuest }: Facts): FirstRunStep {
  if (!user && signInRefusal) return "refused";
  if (!user || !orgs) return "connecting";
  if (user.accountStatus === "disabled") return "disabled";
  const hasFirm = orgs.some((organization) => !organization.isPersonal);
  if (!hasFirm && hasInvite) return "invited";
  // A guest's matters stay open to them while some firm decides.
  if (!hasFirm && hasJoinRequest && !isStaff(user) && !isGuest) return "join-pending";
  return user.onboardingCompletedAt ? "open" : "finish-setup";
}

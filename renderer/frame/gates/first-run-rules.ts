type Facts = {
  user: { role?: string; accountStatus?: string; onboardingCompletedAt?: number } | null | undefined;
  orgs: { isPersonal: boolean }[] | undefined;
  signInRefusal: string | null;
  hasInvite: boolean;
  hasJoinRequest: boolean;
};

export type FirstRunStep = "refused" | "connecting" | "disabled" | "invited" | "join-pending" | "finish-setup" | "open";

/** Who gets into the application, and what holds the others: an invitation, a join request, an unfinished setup. */
export function firstRunStep({ user, orgs, signInRefusal, hasInvite, hasJoinRequest }: Facts): FirstRunStep {
  if (!user && signInRefusal) return "refused";
  if (!user || !orgs) return "connecting";
  if (user.accountStatus === "disabled") return "disabled";
  const hasFirm = orgs.some((organization) => !organization.isPersonal);
  const isStaff = user.role === "staff" || user.role === "admin";
  if (!hasFirm && hasInvite) return "invited";
  // A guest's matters stay open to them while some other firm decides.
  if (user.onboardingCompletedAt) return "open";
  return !hasFirm && hasJoinRequest && !isStaff ? "join-pending" : "finish-setup";
}

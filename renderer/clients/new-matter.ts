/** Limits and choices of the form that opens a matter. */
export const NAME_MAX = 120;
export const RESOLUTION_MAX = 2000;
export const LAST_JURISDICTION_KEY = "tolvo.lastJurisdiction";

/** Roles in which somebody stands against the firm on a matter, and with it. */
export const ADVERSE_ROLE_NAMES: readonly string[] = ["opposing_party", "opposing_counsel"];
export const FRIENDLY_ROLE_NAMES: readonly string[] = ["client", "co_counsel"];

/** Who else works on a matter; its lead has a field of their own. */
export const TEAM_ROLES = [
  { id: "second_chair", label: "Second chair" },
  { id: "paralegal", label: "Paralegal" },
  { id: "support_staff", label: "Support staff" },
  { id: "billing_partner", label: "Billing partner" },
] as const;

/** A role as a conflict names it in a sentence. */
export const roleLabel = (role: string): string => role.replaceAll("_", " ");

/** What a member of the firm does on a matter. */
import type { FunctionReturnType } from "convex/server";
import type { api as backend } from "../../backend/_generated/api";
import type { Doc } from "../../backend/_generated/dataModel";
import type { StampTone } from "../kit";

/**
 * Taken from the database schema: a role added there makes `TEAM_ROLE_TONE` fail to compile until
 * it gets a tone.
 */
export type TeamRole = Doc<"matterTeam">["role"];
export type TeamAssignment = FunctionReturnType<typeof backend.matterTeam.list>[number];

/**
 * `satisfies` checks the ids against the schema while `as const` keeps their literal types. A role
 * left out of this list is no type error.
 */
export const ROLES = [
  { id: "lead_attorney", label: "Lead attorney", hint: "Owns the matter and the work product." },
  { id: "second_chair", label: "Second chair", hint: "Supports the lead; can act on the matter independently." },
  {
    id: "billing_partner",
    label: "Billing partner",
    hint: "Oversees engagement letter, fees, and client communication.",
  },
  {
    id: "paralegal",
    label: "Paralegal",
    hint: "Document review, research, drafting prep — under attorney supervision.",
  },
  {
    id: "support_staff",
    label: "Support staff",
    hint: "Scheduling, contacts, admin. No legal-substance recommendations.",
  },
] as const satisfies readonly { id: TeamRole; label: string; hint: string }[];

/**
 * The cast claims a label for each role, which `Object.fromEntries` can't prove; it holds as long
 * as `ROLES` lists them all.
 */
export const TEAM_ROLE_LABEL = Object.fromEntries(ROLES.map(({ id, label }) => [id, label])) as Record<
  TeamRole,
  string
>;

export const TEAM_ROLE_TONE: Record<TeamRole, StampTone> = {
  lead_attorney: "gold",
  second_chair: "bronze",
  billing_partner: "slate",
  paralegal: "slate",
  support_staff: "plain",
};

type Named = { firstName?: string; lastName?: string; email: string };

/**
 * Blank parts are dropped before joining: " Ann " without a last name gives "Ann", and two blanks
 * give the email.
 */
export const personName = ({ firstName, lastName, email }: Named): string =>
  [firstName?.trim(), lastName?.trim()].filter(Boolean).join(" ") || email;

/**
 * An assignment can outlast its user, and then has no name to show.
 */
export const teamName = ({ user }: Pick<TeamAssignment, "user">): string => (user ? personName(user) : "(removed)");

/** What somebody else may do on a matter; its lead has a field of their own. */
export type OtherRole = Exclude<TeamRole, "lead_attorney">;
/**
 * The order differs from that of `ROLES`, with the billing partner last.
 */
export const TEAM_ROLES: readonly OtherRole[] = ["second_chair", "paralegal", "support_staff", "billing_partner"];
/** A legal department bills nobody. */
export const teamRolesFor = (inHouse: boolean): readonly OtherRole[] =>
  TEAM_ROLES.filter((role) => !inHouse || role !== "billing_partner");

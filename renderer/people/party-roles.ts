/** What somebody can be on a matter, and the lists from which a party's details are chosen. */
import type { Doc } from "../../backend/_generated/dataModel";
import type { StampTone } from "../kit";

/**
 * Taken from the database schema, so the lists below fail to compile if they name a role that it
 * doesn't have.
 */
export type PartyRole = Doc<"matterParties">["role"];

/** The sides in which a party can be added, with what each one means. */
export const ROLES = [
  {
    id: "client",
    label: "Client",
    hint: "Client on this matter. A second client is a co-client (co-plaintiff, co-petitioner, estate heir) — or, if it is the same organization under another name, an alias.",
  },
  { id: "opposing_party", label: "Opposing party", hint: "Plaintiff/defendant on the other side." },
  { id: "opposing_counsel", label: "Opposing counsel", hint: "Attorney for the opposing party." },
  { id: "co_counsel", label: "Co-counsel", hint: "Another attorney working with the firm." },
  { id: "witness", label: "Witness", hint: "Fact or character witness." },
  { id: "expert", label: "Expert", hint: "Subject-matter expert." },
  { id: "other", label: "Other", hint: "Custodian, vendor, anyone else." },
] as const satisfies readonly { id: PartyRole; label: string; hint: string }[];

/**
 * The same roles in the same order, without the hints.
 */
export const PARTY_ROLES = ROLES.map(({ id, label }) => ({ id, label }));

/**
 * Keyed by any string, so that a stored role can be looked up without a cast. One that isn't in
 * the list gives undefined, for which `partyRoleLabel` has a fallback: "court_reporter" becomes
 * "court reporter".
 */
export const PARTY_ROLE_LABEL: Readonly<Record<string, string>> = Object.fromEntries(
  PARTY_ROLES.map(({ id, label }) => [id, label]),
);

/** What somebody is "on" another matter, in few words. */
export const ROLE_WORD: Readonly<Record<string, string>> = { ...PARTY_ROLE_LABEL, opposing_counsel: "Their counsel" };

/**
 * Keyed by `PartyRole` and not by string, so a role added to the schema must get a tone here
 * before the code compiles.
 */
export const ROLE_TONE: Record<PartyRole, StampTone> = {
  client: "gold",
  opposing_party: "red",
  opposing_counsel: "bad",
  co_counsel: "bronze",
  witness: "slate",
  expert: "slate",
  other: "plain",
};

/** Older rows may hold roles that no list offers any more. */
export const partyRoleLabel = (role: string): string => PARTY_ROLE_LABEL[role] ?? role.replaceAll("_", " ");

/**
 * Each part is `as const`, which keeps the literal texts as types while the joined array stays an
 * ordinary one.
 */
export const DESIGNATIONS = [
  ...(["Plaintiff", "Defendant", "Petitioner", "Respondent", "Appellant", "Appellee"] as const),
  ...(["Cross-claimant", "Cross-defendant", "Counterparty", "Third party"] as const),
];

/**
 * The field is optional in a record; the type leaves out its absence.
 */
export type EntityType = NonNullable<Doc<"parties">["entityType"]>;
/**
 * `satisfies` checks each value against the schema but doesn't demand that all of the schema's
 * values are listed.
 */
export const ENTITY_TYPES = [
  { value: "individual", label: "Individual" },
  { value: "corporation", label: "Company" },
  { value: "government", label: "Government" },
  { value: "other", label: "Other" },
] as const satisfies readonly { value: EntityType; label: string }[];

/**
 * "individual", "other" and a missing type all count as no organization, so `PartyFace` gives them
 * the plain avatar.
 */
export const isOrganization = (entityType: string | undefined): boolean =>
  entityType === "corporation" || entityType === "government";

/**
 * `value` is the key of a choice and `label` the text beside it, so a label can be reworded alone.
 */
export const PHONE_KINDS = [
  { value: "cell", label: "Cell" },
  { value: "home", label: "Home" },
  { value: "work", label: "Work" },
  { value: "other", label: "Other" },
] as const;

/**
 * Differs from the phone kinds in one entry: "mailing" stands where those have "cell".
 */
export const ADDRESS_KINDS = [
  { value: "home", label: "Home" },
  { value: "work", label: "Work" },
  { value: "mailing", label: "Mailing" },
  { value: "other", label: "Other" },
] as const;

/**
 * The first entry makes having no preference a choice of its own, so a preference once given can
 * be taken back.
 */
export const CONTACT_METHODS = [
  { value: "", label: "— no preference —" },
  { value: "email", label: "Email" },
  { value: "phone", label: "Phone" },
  { value: "text", label: "Text" },
] as const;

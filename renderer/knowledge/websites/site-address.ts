/** Whose web sites a matter has, and how their addresses are written. */
import type { FunctionReturnType } from "convex/server";
import type { api as backend } from "../../../backend/_generated/api";
import type { Say } from "../../../shared/edition-words";
import { partyRoleLabel } from "../../people/party-roles";

export type MatterSites = NonNullable<FunctionReturnType<typeof backend.companySites.forMatter>>;
export type SiteParty = MatterSites["parties"][number];
export type CompanySite = SiteParty["sites"][number];

/** The choice of a company that is not on the matter yet. */
export const NEW_PARTY = "__new__";

/** A designation is the lawyer's own word. */
export const roleOf = ({ designation, role }: Pick<SiteParty, "designation" | "role">, say: Say): string =>
  designation?.trim() || say(partyRoleLabel(role));

/** The address without its scheme, were it pasted twice. */
export const bareAddress = (typed: string): string => typed.replace(/^(\s*[a-z][a-z\d+.-]*:\/\/)+/i, "").trimStart();

export const hostOfAddress = (address: string): string =>
  (bareAddress(address).trim().split(/[/?#]/)[0] ?? "").replace(/^www\./i, "");

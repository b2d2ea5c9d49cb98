/** Whether an e-mail went between the firm and its client. It may be privileged, though its words don't say so. */
import type { Doc } from "../../_generated/dataModel";
import type { QueryCtx } from "../../_generated/server";
import { OTHER_SIDE } from "../conflicts/clashingRoles";
import { createConflictMatcher, isHardlyAnother } from "../conflicts/matchNames";
import { firmDomain } from "../emailAddresses";
import { linksOfMatter } from "../matters/placesOnMatters";
import { isMember } from "../people";

const HEADER_CHARS = 4000;
const PEOPLE_LINE = /^(?:From|To|Cc):(.+)$/gim;
const PERSON = /(?:([^<>@]*)<)?([^\s<>,;"]+@[^\s<>,;"]+)/g;
/** Nothing that goes to more is confidential. */
const MOST_PEOPLE = 15;

type Writer = { name: string; email: string };

/** Somebody else who reads along may end the privilege, which is for a person to decide. */
export async function privilegeOfMail(
  ctx: QueryCtx,
  { matterId, organizationId }: Doc<"documents">,
  text: string,
): Promise<"attorney_client" | "maybe" | undefined> {
  const [header = ""] = text.slice(0, HEADER_CHARS).split(/\n\s*\n/);
  const writers = [...header.matchAll(PEOPLE_LINE)].flatMap(([, line = ""]) =>
    Array.from(line.matchAll(PERSON), ([, name = "", email = ""]) => ({ name, email: email.toLowerCase() })),
  );
  if (!matterId || writers.length < 2 || writers.length > MOST_PEOPLE) return undefined;

  const sides = new Set<"firm" | "client" | "other">();
  const places = await linksOfMatter(ctx, matterId);
  const parties = await Promise.all(
    places.map(async ({ partyId, role }) => ({ party: await ctx.db.get(partyId), role })),
  );
  for (const writer of writers) {
    const user = await ctx.db
      .query("users")
      .withIndex("by_email", (q) => q.eq("email", writer.email))
      .first();
    if (user && (await isMember(ctx, organizationId, user._id))) {
      sides.add("firm");
      continue;
    }
    const roles = parties.flatMap(({ party, role }) => (party && isFrom(party, writer) ? role : []));
    if (roles.some((role) => OTHER_SIDE.includes(role))) return undefined;
    sides.add(roles.includes("client") ? "client" : roles.includes("co_counsel") ? "firm" : "other");
  }
  if (!sides.has("firm") || !sides.has("client")) return undefined;
  return sides.has("other") ? "maybe" : "attorney_client";
}

/** The people of a company or law firm write from its own domain. */
function isFrom(party: Doc<"parties">, { name, email }: Writer): boolean {
  const known = party.email?.trim().toLowerCase();
  const domain = known && firmDomain(known);
  if (known === email || (domain && domain === firmDomain(email))) return true;
  const hit = name.trim() && createConflictMatcher(name.replace(/^[\s,;"']+|[\s"']+$/g, ""))(party);
  return hit ? isHardlyAnother(hit) : false;
}

/**
 * Whether an e-mail stayed within the firm, or went between it and its client. It may be privileged, though its words
 * don't say so.
 */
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
  { matterId, organizationId, uploadedBy, byGuest }: Doc<"documents">,
  text: string,
): Promise<"attorney_client" | "work_product" | "maybe" | undefined> {
  const [header = ""] = text.slice(0, HEADER_CHARS).split(/\n\s*\n/);
  const writers = [...header.matchAll(PEOPLE_LINE)].flatMap(([, line = ""]) =>
    Array.from(line.matchAll(PERSON), ([, name = "", email = ""]) => ({ name, email: email.toLowerCase() })),
  );
  if (!matterId || writers.length < 2 || writers.length > MOST_PEOPLE) return undefined;

  // A legal department's lawyers write from their company's domain, as do all who are their client.
  const hasOwnDomain = !byGuest && (await ctx.db.get(organizationId))?.edition === "firm";
  const uploader = hasOwnDomain && uploadedBy ? await ctx.db.get(uploadedBy) : undefined;
  const ownDomain = firmDomain(uploader?.email ?? "");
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
    // Colleagues who have left, or never had a seat, wrote from there as well.
    const isOfFirm = ownDomain !== undefined && firmDomain(writer.email) === ownDomain;
    if (isOfFirm || (user && (await isMember(ctx, organizationId, user._id)))) {
      sides.add("firm");
      continue;
    }
    const roles = parties.flatMap(({ party, role }) => (party && isFrom(party, writer) ? role : []));
    const isClient = roles.includes("client");
    const isOpposed = roles.some((role) => OTHER_SIDE.includes(role));
    if (isOpposed && !isClient) return undefined;
    sides.add(isClient ? "client" : roles.includes("co_counsel") ? "firm" : "other");
    // Such as the client who writes from the company that he is at odds with: it may read along.
    if (isOpposed) sides.add("other");
  }
  if (sides.size === 1 && sides.has("firm")) return "work_product";
  if (!sides.has("firm") || !sides.has("client")) return undefined;
  return sides.has("other") ? "maybe" : "attorney_client";
}

const LEAST_NAME = 5;
const lettersOf = (name: string) => name.toLowerCase().replace(/[^\p{L}\p{N}]/gu, "");

/** The people of a company or law firm write from its own domain, which is mostly the beginning of its name. */
function isFrom(party: Doc<"parties">, { name, email }: Writer): boolean {
  const known = party.email?.trim().toLowerCase();
  const domain = known && firmDomain(known);
  const from = firmDomain(email);
  if (known === email || (domain && domain === from)) return true;
  const site = lettersOf(from?.split(".")[0] ?? "");
  if (site.length >= LEAST_NAME && lettersOf(party.name).startsWith(site)) return true;
  const hit = name.trim() && createConflictMatcher(name.replace(/^[\s,;"']+|[\s"']+$/g, ""))(party);
  return hit ? isHardlyAnother(hit) : false;
}

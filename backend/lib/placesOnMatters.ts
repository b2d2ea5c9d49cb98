/** Puts the firm's people and the parties on a matter, and finds all of a firm's in one range instead of by matter. */
import type { Doc, Id } from "../_generated/dataModel";
import type { MutationCtx, QueryCtx } from "../_generated/server";

type Matter = Pick<Doc<"projects">, "_id" | "organizationId">;
type Firm = Id<"organizations">;
type TeamPlace = Pick<Doc<"matterTeam">, "userId" | "role">;
type PartyPlace = Pick<Doc<"matterParties">, "partyId" | "role" | "designation" | "matterNotes">;

export const putOnTeam = (ctx: MutationCtx, { _id: matterId, organizationId }: Matter, place: TeamPlace) =>
  ctx.db.insert("matterTeam", { organizationId, matterId, ...place });

export const putParty = (ctx: MutationCtx, { _id: matterId, organizationId }: Matter, place: PartyPlace) =>
  ctx.db.insert("matterParties", { organizationId, matterId, ...place });

/** Who has this role on the firm's matters. For an hour after an update there may be places of other firms among them. */
export async function teamOfFirm(ctx: QueryCtx, firm: Firm, role: TeamPlace["role"]): Promise<Doc<"matterTeam">[]> {
  const found = [firm, undefined].map((organizationId) =>
    ctx.db
      .query("matterTeam")
      .withIndex("by_org_role", (q) => q.eq("organizationId", organizationId).eq("role", role))
      .collect(),
  );
  return (await Promise.all(found)).flat();
}

/** The same of the parties. */
export async function partiesOfFirm(
  ctx: QueryCtx,
  firm: Firm,
  role: PartyPlace["role"],
): Promise<Doc<"matterParties">[]> {
  const found = [firm, undefined].map((organizationId) =>
    ctx.db
      .query("matterParties")
      .withIndex("by_org_role", (q) => q.eq("organizationId", organizationId).eq("role", role))
      .collect(),
  );
  return (await Promise.all(found)).flat();
}

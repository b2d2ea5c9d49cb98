/** Who stands on which matter: puts the firm's people and the parties there, and finds them by matter, party or firm. */
import type { Doc, Id } from "../../_generated/dataModel";
import type { MutationCtx, QueryCtx } from "../../_generated/server";
import { FEW } from "../fewRows";

type Matter = Pick<Doc<"projects">, "_id" | "organizationId">;
type Firm = Id<"organizations">;
type TeamPlace = Pick<Doc<"matterTeam">, "userId" | "role">;
type PartyPlace = Pick<Doc<"matterParties">, "partyId" | "role" | "designation" | "matterNotes">;

export const putOnTeam = (ctx: MutationCtx, { _id: matterId, organizationId }: Matter, place: TeamPlace) =>
  ctx.db.insert("matterTeam", { organizationId, matterId, ...place });

export async function putParty(ctx: MutationCtx, matter: Matter, place: PartyPlace): Promise<void> {
  await ctx.db.insert("matterParties", { organizationId: matter.organizationId, matterId: matter._id, ...place });
  if (place.role === "client") await noteClient(ctx, place.partyId);
}

/** Whoever comes back with a matter is no longer a client of the past. */
export async function noteClient(ctx: MutationCtx, partyId: Id<"parties">): Promise<void> {
  await listAsClient(ctx, partyId);
  const party = await ctx.db.get(partyId);
  if (party?.clientStatus === "inactive") await ctx.db.patch(partyId, { clientStatus: "active" });
}

/** Lists of clients look for this. */
export async function listAsClient(ctx: MutationCtx, partyId: Id<"parties">): Promise<void> {
  const party = await ctx.db.get(partyId);
  if (party && !party.isOnMatterAsClient) await ctx.db.patch(partyId, { isOnMatterAsClient: true });
}

export const linksOfMatter = (ctx: QueryCtx, matterId: Id<"projects">): Promise<Doc<"matterParties">[]> =>
  ctx.db
    .query("matterParties")
    .withIndex("by_matter", (q) => q.eq("matterId", matterId))
    .collect();

export const linksOfParty = (ctx: QueryCtx, partyId: Id<"parties">): Promise<Doc<"matterParties">[]> =>
  ctx.db
    .query("matterParties")
    .withIndex("by_party", (q) => q.eq("partyId", partyId))
    .collect();

export async function teamMatterIds(ctx: QueryCtx, userId: Id<"users">): Promise<Id<"projects">[]> {
  const places = await ctx.db
    .query("matterTeam")
    .withIndex("by_user", (q) => q.eq("userId", userId))
    .collect();
  return places.map((place) => place.matterId);
}

/** Where somebody stands on the team, or is a guest. */
export async function matterIdsOf(ctx: QueryCtx, userId: Id<"users">): Promise<Id<"projects">[]> {
  const asGuest = await ctx.db
    .query("projectMembers")
    .withIndex("by_user", (q) => q.eq("userId", userId))
    .collect();
  return [...(await teamMatterIds(ctx, userId)), ...asGuest.map((place) => place.matterId)];
}

/** Who leads the firm's matters. Right after an update there may be places in other firms among them. */
export async function leadsInFirm(ctx: QueryCtx, firm: Firm): Promise<Doc<"matterTeam">[]> {
  const found = [firm, undefined].map((organizationId) =>
    ctx.db
      .query("matterTeam")
      .withIndex("by_org_role", (q) => q.eq("organizationId", organizationId).eq("role", "lead_attorney"))
      .collect(),
  );
  return (await Promise.all(found)).flat();
}

/** Who stands on the firm's matters as client, also with places in other firms among them right after an update. */
export async function clientPlacesInFirm(ctx: QueryCtx, firm: Firm): Promise<Doc<"matterParties">[]> {
  const found = [firm, undefined].map((organizationId) =>
    ctx.db
      .query("matterParties")
      .withIndex("by_org_role", (q) => q.eq("organizationId", organizationId).eq("role", "client"))
      .collect(),
  );
  return (await Promise.all(found)).flat();
}

/** The records of these clients of matters. */
export async function recordsOfClients(
  ctx: QueryCtx,
  firm: Firm,
  ids: ReadonlySet<Id<"parties">>,
): Promise<Map<Id<"parties">, Doc<"parties">>> {
  const onMatters = ids.size > FEW ? await clientsOnMatters(ctx, firm) : [];
  return withMissing(ctx, onMatters, ids);
}

/** Everybody in the directory who is marked as the firm's client, and these, who stand on its matters as such. */
export async function allClients(
  ctx: QueryCtx,
  firm: Firm,
  ids: ReadonlySet<Id<"parties">>,
): Promise<Map<Id<"parties">, Doc<"parties">>> {
  const marked = await ctx.db
    .query("parties")
    .withIndex("by_org_client", (q) =>
      q.eq("organizationId", firm).eq("isOnMatterAsClient", undefined).gt("clientStatus", undefined),
    )
    .collect();
  return withMissing(ctx, [...(await clientsOnMatters(ctx, firm)), ...marked], ids);
}

const clientsOnMatters = (ctx: QueryCtx, firm: Firm): Promise<Doc<"parties">[]> =>
  ctx.db
    .query("parties")
    .withIndex("by_org_client", (q) => q.eq("organizationId", firm).eq("isOnMatterAsClient", true))
    .collect();

async function withMissing(ctx: QueryCtx, found: Doc<"parties">[], ids: ReadonlySet<Id<"parties">>) {
  const known = new Map(found.map((party) => [party._id, party]));
  const others = await Promise.all([...ids].filter((id) => !known.has(id)).map((id) => ctx.db.get(id)));
  for (const party of others) if (party) known.set(party._id, party);
  return known;
}

/** The mark that somebody is, or was, the firm's client: it outlives their matters. */
import { DAY_MS } from "../../../shared/day-ms";
import type { Doc, Id } from "../../_generated/dataModel";
import type { MutationCtx } from "../../_generated/server";

type Mark = {
  userId?: Id<"users">;
  source: string;
  since?: number;
  status?: Doc<"parties">["clientStatus"];
};

/** Puts the client mark on a party, once. */
export async function markAsClient(
  ctx: MutationCtx,
  party: Doc<"parties">,
  { userId, source, since = Date.now(), status }: Mark,
): Promise<boolean> {
  if (party.clientOfFirm) return false;
  await ctx.db.patch(party._id, {
    clientOfFirm: { since, byUserId: userId, source },
    clientStatus: party.clientStatus ?? status ?? "active",
  });
  return true;
}

/** Whoever comes back as a client stands among the firm's clients again. */
export async function reopenClient(ctx: MutationCtx, partyId: Id<"parties">): Promise<void> {
  if ((await ctx.db.get(partyId))?.archivedAt) await ctx.db.patch(partyId, { archivedAt: undefined });
}

/** Who stood on a matter as client was one, also when nothing but the mark will tell so: conflict checks ask for it. */
export async function markClientsOf(ctx: MutationCtx, matter: Doc<"projects">): Promise<void> {
  if (matter.firmRole === "observer") return;
  const links = ctx.db.query("matterParties").withIndex("by_matter", (q) => q.eq("matterId", matter._id));
  for (const { partyId, role } of await links.collect()) {
    const party = role === "client" && (await ctx.db.get(partyId));
    const mark = { userId: matter.createdByUserId, source: "matter", since: matter._creationTime };
    if (party) await markAsClient(ctx, party, mark);
  }
}

/**
 * To be called for a place on a matter that somebody loses. A former client stays one for conflict checks; whoever was
 * put there by a slip is taken off on the same day.
 */
export async function markFormerClient(ctx: MutationCtx, place: Doc<"matterParties">): Promise<void> {
  const { matterId, partyId, role, _creationTime: since } = place;
  if (role !== "client" || Date.now() - since < DAY_MS) return;
  const party = await ctx.db.get(partyId);
  if (!party || (await ctx.db.get(matterId))?.firmRole === "observer") return;
  const links = ctx.db.query("matterParties").withIndex("by_party", (q) => q.eq("partyId", partyId));
  const other = links.filter((q) => q.and(q.eq(q.field("role"), "client"), q.neq(q.field("_id"), place._id)));
  await markAsClient(ctx, party, { source: "matter", since, status: (await other.first()) ? "active" : "inactive" });
}

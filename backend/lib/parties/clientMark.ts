/** The mark that somebody is, or was, the firm's client: it outlives their matters. */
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

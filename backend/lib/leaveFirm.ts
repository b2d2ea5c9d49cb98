import type { Doc, Id } from "../_generated/dataModel";
import type { MutationCtx } from "../_generated/server";

/** Ends every other way into the firm that a person who leaves it may still have. */
export async function closeWaysIn(
  ctx: MutationCtx,
  organizationId: Id<"organizations">,
  user: Doc<"users">,
): Promise<void> {
  const isOfFirm = async (matterId: Id<"projects">) => (await ctx.db.get(matterId))?.organizationId === organizationId;
  const places = await ctx.db
    .query("projectMembers")
    .withIndex("by_user", (q) => q.eq("userId", user._id))
    .collect();
  for (const place of places) if (await isOfFirm(place.matterId)) await ctx.db.delete(place._id);

  const toMatters = await ctx.db
    .query("projectInvites")
    .withIndex("by_email_status", (q) => q.eq("email", user.email).eq("status", "pending"))
    .collect();
  for (const { _id, matterId } of toMatters)
    if (await isOfFirm(matterId)) await ctx.db.patch(_id, { status: "revoked" });

  await closeOffers(ctx, organizationId, user, "declined");
}

/** Takes back invitations to the firm that nobody has answered, and answers the person's own request to join it. */
export async function closeOffers(
  ctx: MutationCtx,
  organizationId: Id<"organizations">,
  user: Doc<"users">,
  answer: "approved" | "declined",
): Promise<void> {
  const invites = await ctx.db
    .query("teamInvites")
    .withIndex("by_email_status", (q) => q.eq("email", user.email).eq("status", "pending"))
    .collect();
  for (const invite of invites) {
    if (invite.organizationId === organizationId) await ctx.db.patch(invite._id, { status: "revoked" });
  }
  const requests = await ctx.db
    .query("joinRequests")
    .withIndex("by_user_status", (q) => q.eq("userId", user._id).eq("status", "open"))
    .collect();
  for (const request of requests) {
    if (request.organizationId === organizationId) await ctx.db.patch(request._id, { status: answer });
  }
}

import { v } from "convex/values";
import type { Doc, Id } from "./_generated/dataModel";
import { type MutationCtx, mutation, query } from "./_generated/server";
import { currentUser, findOrg, requireOrg } from "./access";
import { joinFirm, personName } from "./lib/people";

const person = { organizationId: v.id("organizations"), userId: v.id("users") };

export const listForFirm = query({
  args: { organizationId: v.string() },
  handler: async (ctx, { organizationId }) => {
    const firm = await findOrg(ctx, "orgAdmin", organizationId);
    if (!firm) return [];
    const open = await ctx.db
      .query("joinRequests")
      .withIndex("by_org_status", (q) => q.eq("organizationId", firm._id).eq("status", "open"))
      .collect();
    const users = await Promise.all(open.map((request) => ctx.db.get(request.userId)));
    return users
      .filter((user) => user !== null)
      .map((user) => ({ userId: user._id, name: personName(user), email: user.email }));
  },
});

export const myPending = query({
  args: {},
  handler: async (ctx) => {
    const user = await currentUser(ctx);
    const request =
      user &&
      (await ctx.db
        .query("joinRequests")
        .withIndex("by_user_status", (q) => q.eq("userId", user._id).eq("status", "open"))
        .first());
    const firm = request && (await ctx.db.get(request.organizationId));
    return firm && { firmName: firm.name };
  },
});

export const approve = mutation({
  args: person,
  handler: async (ctx, { organizationId, userId }) => {
    await requireOrg(ctx, "orgAdmin", organizationId);
    const request = await findOpen(ctx, organizationId, userId);
    if (!request) return;
    await ctx.db.patch(request._id, { status: "approved" });
    await joinFirm(ctx, organizationId, userId, "member");
    // They waited for this firm; whoever works in another one meanwhile stays there.
    const user = await ctx.db.get(userId);
    const place = user?.activeOrganizationId && (await ctx.db.get(user.activeOrganizationId));
    if (!place || place.isPersonal) await ctx.db.patch(userId, { activeOrganizationId: organizationId });
  },
});

export const decline = mutation({
  args: person,
  handler: async (ctx, { organizationId, userId }) => {
    await requireOrg(ctx, "orgAdmin", organizationId);
    const request = await findOpen(ctx, organizationId, userId);
    if (request) await ctx.db.patch(request._id, { status: "declined" });
  },
});

async function findOpen(
  ctx: MutationCtx,
  organizationId: Id<"organizations">,
  userId: Id<"users">,
): Promise<Doc<"joinRequests"> | undefined> {
  const open = await ctx.db
    .query("joinRequests")
    .withIndex("by_user_status", (q) => q.eq("userId", userId).eq("status", "open"))
    .collect();
  return open.find((request) => request.organizationId === organizationId);
}

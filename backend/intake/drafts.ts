/**
 * The matter behind a new client that is still being taken in: where the files go until somebody confirms or cancels.
 */
import { v } from "convex/values";
import type { Doc, Id } from "../_generated/dataModel";
import type { MutationCtx } from "../_generated/server";
import { forbid, requireOrg, requireRecord, requireUser } from "../access";
import { eraseMatter } from "../lib/erase";
import { notFound } from "../lib/errors";
import { mutation } from "../lib/mutation";

/** A matter that no list shows yet: the files of a new client are put into it, and tell who that is. */
export const create = mutation({
  args: { organizationId: v.id("organizations") },
  handler: async (ctx, { organizationId }) => {
    await requireOrg(ctx, "member", organizationId);
    const user = await requireUser(ctx);
    const matterId = await ctx.db.insert("projects", {
      organizationId,
      name: "New client",
      status: "draft",
      createdByUserId: user._id,
      updatedAt: Date.now(),
    });
    return { matterId };
  },
});

export const cancel = mutation({
  args: { matterId: v.id("projects") },
  handler: async (ctx, { matterId }) => {
    if (!(await ctx.db.get(matterId))) return;
    await eraseMatter(ctx, await requireDraft(ctx, matterId));
  },
});

export async function requireDraft(ctx: MutationCtx, matterId: Id<"projects">): Promise<Doc<"projects">> {
  const matter = await requireRecord(ctx, "matterAdmin", matterId);
  const user = await requireUser(ctx);
  if (matter.createdByUserId !== user._id) return forbid("matterAdmin");
  return matter.status === "draft" ? matter : notFound("This intake has already been finished.");
}

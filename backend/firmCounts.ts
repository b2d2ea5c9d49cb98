/** Counts anew each night what Today shows of a whole firm. */
import { v } from "convex/values";
import { internal } from "./_generated/api";
import { internalMutation } from "./_generated/server";
import { storeCounts } from "./lib/today/counts";

const FIRMS_AT_ONCE = 100;

/** Firms that have no counts yet get them, and a count that went wrong is right again the next day. */
export const nightly = internalMutation({
  args: { cursor: v.optional(v.string()) },
  handler: async (ctx, { cursor = null }) => {
    const { page, isDone, continueCursor } = await ctx.db
      .query("organizations")
      .paginate({ cursor, numItems: FIRMS_AT_ONCE });
    for (const { _id, isPersonal } of page) {
      if (!isPersonal) await ctx.scheduler.runAfter(0, internal.firmCounts.recount, { organizationId: _id });
    }
    if (!isDone) await ctx.scheduler.runAfter(0, internal.firmCounts.nightly, { cursor: continueCursor });
  },
});

export const recount = internalMutation({
  args: {
    organizationId: v.id("organizations"),
    soFar: v.optional(v.object({ drafts: v.number(), after: v.number() })),
  },
  handler: async (ctx, { organizationId, soFar = { drafts: 0, after: 0 } }) => {
    const next = await storeCounts(ctx, organizationId, soFar);
    if (next) await ctx.scheduler.runAfter(0, internal.firmCounts.recount, { organizationId, soFar: next });
  },
});

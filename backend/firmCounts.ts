/** Counts anew each night what Today shows of a whole firm. */
import { v } from "convex/values";
import { internal } from "./_generated/api";
import { internalMutation } from "./_generated/server";
import { storeCounts } from "./lib/today/counts";

/** Firms that have no counts yet get them, and a count that went wrong is right again the next day. */
export const nightly = internalMutation({
  args: {},
  handler: async (ctx) => {
    for await (const { _id, isPersonal } of ctx.db.query("organizations")) {
      if (!isPersonal) await ctx.scheduler.runAfter(0, internal.firmCounts.recount, { organizationId: _id });
    }
  },
});

export const recount = internalMutation({
  args: { organizationId: v.id("organizations") },
  handler: (ctx, { organizationId }) => storeCounts(ctx, organizationId),
});

/** Moves what hangs on a merged record to the kept one, when it is too much for one transaction. */
import { v } from "convex/values";
import { internal } from "./_generated/api";
import { internalMutation } from "./_generated/server";
import { findKeptParty } from "./lib/parties/keptParty";
import { moveSome } from "./lib/parties/mergeParties";

export const moveRest = internalMutation({
  args: { fromId: v.id("parties"), toId: v.id("parties") },
  handler: async (ctx, args) => {
    // That one may have been merged into another meanwhile.
    const kept = await findKeptParty(ctx, args.toId);
    if (kept && (await moveSome(ctx, args.fromId, kept._id)))
      await ctx.scheduler.runAfter(0, internal.mergedParties.moveRest, args);
  },
});

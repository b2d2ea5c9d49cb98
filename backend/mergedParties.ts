/** Moves what hangs on a merged record to the kept one, when it is too much for one transaction. */
import { v } from "convex/values";
import { internal } from "./_generated/api";
import { internalMutation } from "./_generated/server";
import { moveSome } from "./lib/mergeParties";

export const moveRest = internalMutation({
  args: { fromId: v.id("parties"), toId: v.id("parties") },
  handler: async (ctx, args) => {
    if (await moveSome(ctx, args.fromId, args.toId))
      await ctx.scheduler.runAfter(0, internal.mergedParties.moveRest, args);
  },
});

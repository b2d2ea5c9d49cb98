/** Whether a person has asked for beta versions of the desktop application. */
import { v } from "convex/values";
import { query } from "./_generated/server";
import { currentUser, requireUser } from "./access";
import { mutation } from "./lib/mutation";

export const mine = query({
  args: {},
  handler: async (ctx) => ({ optedIn: (await currentUser(ctx))?.betaOptIn ?? null }),
});

export const setMine = mutation({
  args: { on: v.boolean() },
  handler: async (ctx, { on }) => {
    const user = await requireUser(ctx);
    await ctx.db.patch(user._id, { betaOptIn: on });
  },
});

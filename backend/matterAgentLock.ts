/** Ends the mark that the caller's assistant is at work on a matter. */
import { v } from "convex/values";
import { requireUser } from "./access";
import { mutation } from "./lib/mutation";

/** Also after the caller's access has ended: nobody else could take their lock away. */
export const release = mutation({
  args: { matterId: v.id("projects") },
  handler: async (ctx, { matterId }) => {
    const user = await requireUser(ctx);
    const own = ctx.db
      .query("matterAgentLocks")
      .withIndex("by_matter_user", (q) => q.eq("matterId", matterId).eq("userId", user._id));
    for await (const lock of own) await ctx.db.delete(lock._id);
  },
});

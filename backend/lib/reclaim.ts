import type { Id } from "../_generated/dataModel";
import type { MutationCtx } from "../_generated/server";

/** Somebody who is let in again gets a new local copy, which may have to go one day like the first. */
export async function forgetReclaim(ctx: MutationCtx, userId: Id<"users">, matterId: Id<"projects">): Promise<void> {
  const acknowledged = ctx.db
    .query("reclaimAcks")
    .withIndex("by_user_matter", (q) => q.eq("userId", userId).eq("matterId", matterId));
  for await (const row of acknowledged) await ctx.db.delete(row._id);
}

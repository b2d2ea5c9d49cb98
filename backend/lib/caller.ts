/** Finds who is calling, by the token of their sign-in. */
import type { Doc } from "../_generated/dataModel";
import type { QueryCtx } from "../_generated/server";

/** The caller's own row, whatever the state of the account; null without a token or before the first sign-in. */
export async function findUser(ctx: QueryCtx): Promise<Doc<"users"> | null> {
  const identity = await ctx.auth.getUserIdentity();
  if (!identity) return null;
  return ctx.db
    .query("users")
    .withIndex("by_subject", (q) => q.eq("subject", identity.subject))
    .unique();
}

/** The letterhead that a firm has uploaded, whether it is turned on or not. */
import type { Doc, Id } from "../_generated/dataModel";
import type { QueryCtx } from "../_generated/server";

export function findLetterhead(ctx: QueryCtx, organizationId: Id<"organizations">): Promise<Doc<"letterheads"> | null> {
  return ctx.db
    .query("letterheads")
    .withIndex("by_org", (q) => q.eq("organizationId", organizationId))
    .first();
}

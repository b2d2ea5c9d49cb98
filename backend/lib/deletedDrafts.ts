import type { Id } from "../_generated/dataModel";
import type { MutationCtx } from "../_generated/server";

/** Tells members' computers that a draft of theirs was deleted here, and not merely never uploaded. */
export async function leaveTombstone(ctx: MutationCtx, matterId: Id<"projects">, sourcePath: string): Promise<void> {
  await removeTombstone(ctx, matterId, sourcePath);
  await ctx.db.insert("generatedTombstones", { matterId, sourcePath, deletedAt: Date.now() });
}

export async function removeTombstone(ctx: MutationCtx, matterId: Id<"projects">, sourcePath: string): Promise<void> {
  const old = ctx.db
    .query("generatedTombstones")
    .withIndex("by_matter", (q) => q.eq("matterId", matterId).eq("sourcePath", sourcePath));
  for (const tombstone of await old.collect()) await ctx.db.delete(tombstone._id);
}

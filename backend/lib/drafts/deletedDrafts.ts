import type { Id } from "../../_generated/dataModel";
import type { MutationCtx } from "../../_generated/server";
import type { DocumentRow } from "../documents/documentRecords";
import { invalid } from "../errors";
import { closedPapers } from "../guests/closedPapers";

/** Tells members' computers that a draft of theirs was deleted here, and not merely never uploaded. */
export async function leaveTombstone(
  ctx: MutationCtx,
  matterId: Id<"projects">,
  sourcePath: string,
  documentId: Id<"documents">,
  renamed: { movedTo?: Id<"documents">; byGuest?: boolean } = {},
): Promise<void> {
  await removeTombstone(ctx, matterId, sourcePath);
  const wasLetter = (await closedPapers(ctx, matterId)).has(documentId);
  const tombstone = { matterId, sourcePath, deletedAt: Date.now(), ...renamed, ...(wasLetter && { wasLetter }) };
  await ctx.db.insert("generatedTombstones", tombstone);
}

/** Members' computers read all tombstones of a matter at once, so guests may leave only so many. */
const MOST_RENAMED = 500;

/** To be called before somebody from outside gives a paper another name. */
export async function refuseMoreRenames(ctx: MutationCtx, matterId: Id<"projects">): Promise<void> {
  const renamed = await ctx.db
    .query("generatedTombstones")
    .withIndex("by_matter", (q) => q.eq("matterId", matterId))
    .filter((q) => q.eq(q.field("byGuest"), true))
    .take(MOST_RENAMED);
  if (renamed.length === MOST_RENAMED) invalid("Guests can't rename more drafts here.");
}

/** The paper that had this name before. */
export async function findRenamed(
  ctx: MutationCtx,
  matterId: Id<"projects">,
  sourcePath: string,
): Promise<DocumentRow | null> {
  const tombstone = await tombstonesAt(ctx, matterId, sourcePath).first();
  return tombstone?.movedTo ? ctx.db.get(tombstone.movedTo) : null;
}

export async function removeTombstone(ctx: MutationCtx, matterId: Id<"projects">, sourcePath: string): Promise<void> {
  const old = await tombstonesAt(ctx, matterId, sourcePath).collect();
  for (const tombstone of old) await ctx.db.delete(tombstone._id);
}

const tombstonesAt = (ctx: MutationCtx, matterId: Id<"projects">, sourcePath: string) =>
  ctx.db
    .query("generatedTombstones")
    .withIndex("by_matter", (q) => q.eq("matterId", matterId).eq("sourcePath", sourcePath));

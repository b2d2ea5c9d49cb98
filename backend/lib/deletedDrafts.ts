import { diskKey } from "../../shared/disk-file-names";
import type { Id } from "../_generated/dataModel";
import type { MutationCtx } from "../_generated/server";
import type { DocumentRow } from "./documentRecords";
import { engagementPapers } from "./engagementPapers";
import { invalid } from "./errors";

/** Tells members' computers that a draft of theirs was deleted here, and not merely never uploaded. */
export async function leaveTombstone(
  ctx: MutationCtx,
  matterId: Id<"projects">,
  sourcePath: string,
  documentId: Id<"documents">,
  renamed: { movedTo?: Id<"documents">; byGuest?: boolean } = {},
): Promise<void> {
  await removeTombstone(ctx, matterId, sourcePath);
  const wasLetter = (await engagementPapers(ctx, matterId)).has(documentId);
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

/**
 * Whether an engagement letter had this name, or one that some disks take for the same. A colleague may still have it
 * open: what he writes there is the letter's text, which must not end beside a guest's paper, where the guest could
 * read it.
 */
export async function hadLetter(ctx: MutationCtx, matterId: Id<"projects">, sourcePath: string): Promise<boolean> {
  const letters = await engagementPapers(ctx, matterId);
  if (letters.size === 0) return false;
  const name = diskKey(sourcePath);
  const tombstones = ctx.db.query("generatedTombstones").withIndex("by_matter", (q) => q.eq("matterId", matterId));
  for await (const { sourcePath: former, wasLetter, movedTo } of tombstones) {
    if (diskKey(former) === name && (wasLetter || (movedTo && letters.has(movedTo)))) return true;
  }
  return false;
}

export async function removeTombstone(ctx: MutationCtx, matterId: Id<"projects">, sourcePath: string): Promise<void> {
  const old = await tombstonesAt(ctx, matterId, sourcePath).collect();
  for (const tombstone of old) await ctx.db.delete(tombstone._id);
}

const tombstonesAt = (ctx: MutationCtx, matterId: Id<"projects">, sourcePath: string) =>
  ctx.db
    .query("generatedTombstones")
    .withIndex("by_matter", (q) => q.eq("matterId", matterId).eq("sourcePath", sourcePath));

/**
 * Which papers of a matter are closed to its guests: engagement letters, which say what the firm earns, and logs of its web
 * searches. What goes on from a closed paper is closed, too, and what goes on from a privileged one is privileged.
 */
import { diskKey } from "../../../shared/disk-file-names";
import type { Doc, Id } from "../../_generated/dataModel";
import type { MutationCtx, QueryCtx } from "../../_generated/server";

type Paper = Doc<"documents">;

/** Also those that are gone: logs go on naming them. */
export async function closedPapers(ctx: QueryCtx, matterId: Id<"projects">): Promise<ReadonlySet<string>> {
  const letters = ctx.db.query("engagementLetters").withIndex("by_matter", (q) => q.eq("matterId", matterId));
  return new Set((await letters.collect()).flatMap(({ documentId }) => documentId ?? []));
}

/** Stays so whatever becomes of the matter's letter, which may get another paper. */
export async function closePaper(ctx: MutationCtx, documentId: Id<"documents">): Promise<void> {
  const matterId = (await ctx.db.get(documentId))?.matterId;
  if (matterId) await ctx.db.insert("engagementLetters", { matterId, status: "superseded", documentId });
}

/** To be called in the step in which a paper is copied, also into another matter. */
export async function keepClosed(ctx: MutationCtx, original: Paper, copyId: Id<"documents">): Promise<void> {
  const { _id, matterId, privilegeFlag, privilegeState } = original;
  if (privilegeState === "confirmed") await ctx.db.patch(copyId, { privilegeFlag, privilegeState });
  if (matterId && (await closedPapers(ctx, matterId)).has(_id)) await closePaper(ctx, copyId);
}

/**
 * To be called when somebody of the firm sends a paper that is new here. It may be a file that they have copied in its
 * folder, or what they still write into a paper that was deleted, or has another name.
 */
export async function keepClosedAsSent(
  ctx: MutationCtx,
  matterId: Id<"projects">,
  documentId: Id<"documents">,
  { sourcePath, contentHash }: { sourcePath: string; contentHash: string | undefined },
): Promise<void> {
  const same = ctx.db
    .query("documents")
    .withIndex("by_matter_hash", (q) => q.eq("matterId", matterId).eq("contentHash", contentHash));
  const originals = contentHash === undefined ? [] : await same.collect();
  for (const original of originals) if (original._id !== documentId) await keepClosed(ctx, original, documentId);
  const closed = await closedPapers(ctx, matterId);
  if (closed.has(documentId)) return;
  if ((await hadClosed(ctx, matterId, sourcePath)) || (await haveSaid(ctx, closed, contentHash)))
    await closePaper(ctx, documentId);
}

/** Whether this was the text of one of them, also before its last change. */
async function haveSaid(ctx: QueryCtx, closed: ReadonlySet<string>, contentHash: string | undefined) {
  for (const id of contentHash === undefined ? [] : closed) {
    const versions = ctx.db
      .query("documentVersions")
      .withIndex("by_document", (q) => q.eq("documentId", id as Id<"documents">))
      .filter((q) => q.eq(q.field("contentHash"), contentHash));
    if (await versions.first()) return true;
  }
  return false;
}

/**
 * Whether a closed paper had this name, or one that some disks take for the same. No guest's paper may get it: what a
 * colleague still writes there would end beside it, where the guest could read it.
 */
export async function hadClosed(ctx: QueryCtx, matterId: Id<"projects">, sourcePath: string): Promise<boolean> {
  const closed = await closedPapers(ctx, matterId);
  if (closed.size === 0) return false;
  const name = diskKey(sourcePath);
  const tombstones = ctx.db.query("generatedTombstones").withIndex("by_matter", (q) => q.eq("matterId", matterId));
  for await (const { sourcePath: former, wasLetter, movedTo } of tombstones) {
    if (diskKey(former) === name && (wasLetter || (movedTo && closed.has(movedTo)))) return true;
  }
  return false;
}

/** Which files count as copies of each other, and what becomes of such pairs when one of them is put aside. */
import type { Doc } from "../_generated/dataModel";
import type { MutationCtx } from "../_generated/server";
import { noteEarlierVersion } from "./earlierVersions";
import { noteInSets } from "./setMembers";
import { isDraft, recordDocument } from "./today/counts";

type Document = Doc<"documents">;

/** Puts a document aside or brings it back. Who is asked about copies is asked only about those that are in use. */
export async function setAside(ctx: MutationCtx, document: Document, aside: boolean): Promise<void> {
  const now = Date.now();
  if (isDraft(document) === aside) await recordDocument(ctx, document, aside ? -1 : 1);
  await ctx.db.patch(document._id, { archivedAt: aside ? now : undefined, updatedAt: now });
  if (!document.matterId) return;
  await noteInSets(ctx, document._id);
  if (aside) return leavePairs(ctx, document);
  const back = { ...document, archivedAt: undefined };
  await noteSameContent(ctx, back);
  await noteEarlierVersion(ctx, back);
}

/**
 * Takes back what was asked about a document that is put aside, or has other content by now. Without its original a copy
 * is the last one, or the copy of another.
 */
export async function leavePairs(ctx: MutationCtx, { _id }: Pick<Document, "_id">): Promise<void> {
  const asCopy = ctx.db.query("duplicateRelationships").withIndex("by_document", (q) => q.eq("documentId", _id));
  const asOriginal = ctx.db.query("duplicateRelationships").withIndex("by_target", (q) => q.eq("targetId", _id));
  const isOpen = ({ decision }: Doc<"duplicateRelationships">) => decision === undefined;
  const widowed = (await asOriginal.collect()).filter(isOpen);
  const pairs = [...(await asCopy.collect()).filter(isOpen), ...widowed];
  for (const pairId of new Set(pairs.map((pair) => pair._id))) await ctx.db.delete(pairId);
  for (const { documentId } of widowed) {
    const copy = await ctx.db.get(documentId);
    if (!copy || copy.archivedAt) continue;
    await noteSameContent(ctx, copy);
    await noteEarlierVersion(ctx, copy);
  }
}

/** Notes copies of one file for somebody to decide about: whichever of them was looked at first, the oldest stays. */
export async function noteSameContent(ctx: MutationCtx, document: Document): Promise<void> {
  const { matterId, contentHash } = document;
  if (!matterId || !contentHash) return;
  const oldest = await ctx.db
    .query("documents")
    .withIndex("by_matter_hash", (q) => q.eq("matterId", matterId).eq("contentHash", contentHash))
    .filter((q) => q.eq(q.field("archivedAt"), undefined))
    .take(10);
  // Until a file has been looked at, its hash is only what its sender said.
  const [original, ...others] = oldest.filter((each) => each.status !== "pending");
  if (!original) return;
  for (const copy of others.some(({ _id }) => _id === document._id) ? others : [...others, document]) {
    if (copy._id === original._id || copy.source === "generated" || (await hasRelation(ctx, copy))) continue;
    await ctx.db.insert("duplicateRelationships", {
      matterId,
      documentId: copy._id,
      targetId: original._id,
      type: "duplicate_of",
      confidence: 1,
      confidenceBand: "high",
      skipRecommended: true,
    });
  }
}

async function hasRelation(ctx: MutationCtx, { _id }: Document): Promise<boolean> {
  const relations = ctx.db.query("duplicateRelationships").withIndex("by_document", (q) => q.eq("documentId", _id));
  return (await relations.first()) !== null;
}

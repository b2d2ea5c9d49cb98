/** Which files count as copies of each other, and what becomes of such pairs when one of them is put aside. */
import { internal } from "../../_generated/api";
import type { Doc } from "../../_generated/dataModel";
import type { MutationCtx } from "../../_generated/server";
import { isDraft, recordDocument } from "../today/counts";
import { noteEarlierVersion } from "./earlierVersions";
import { noteInSets } from "./setMembers";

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

/** Few, for each is compared anew with what is left. */
const COPIES_AT_ONCE = 20;

/**
 * Takes back what was asked about a document that is put aside, or has other content by now. Without its original a copy
 * is the last one, or the copy of another.
 *
 * Of hundreds of copies it takes several steps: whoever sends so many must not keep others from changing the original.
 */
export async function leavePairs(
  ctx: MutationCtx,
  { _id }: Pick<Document, "_id">,
  /** What was asked later is about the document as it is now. */
  until = Number.POSITIVE_INFINITY,
): Promise<void> {
  const asCopy = ctx.db.query("duplicateRelationships").withIndex("by_document", (q) => q.eq("documentId", _id));
  const asOriginal = ctx.db
    .query("duplicateRelationships")
    .withIndex("by_target", (q) => q.eq("targetId", _id).lte("_creationTime", until));
  const isOpen = ({ decision, _creationTime }: Doc<"duplicateRelationships">) =>
    decision === undefined && _creationTime <= until;
  const widowed = await asOriginal.filter((q) => q.eq(q.field("decision"), undefined)).take(COPIES_AT_ONCE);
  const pairs = [...(await asCopy.collect()).filter(isOpen), ...widowed];
  for (const pairId of new Set(pairs.map((pair) => pair._id))) await ctx.db.delete(pairId);
  for (const { documentId } of widowed) {
    const copy = await ctx.db.get(documentId);
    if (!copy || copy.archivedAt) continue;
    await noteSameContent(ctx, copy);
    await noteEarlierVersion(ctx, copy);
  }
  if (widowed.length < COPIES_AT_ONCE) return;
  const next = { documentId: _id, until: Math.min(until, Date.now()) };
  await ctx.scheduler.runAfter(0, internal.versionPairs.leave, next);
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

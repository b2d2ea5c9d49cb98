/*
 * Records what a document is about and how it relates to other files of its matter. The two
 * duplicate checks write rows that point from one file to another, and both pass over a file that
 * already has such a row, so whichever check reaches a file first settles its relation. Without a
 * matter, only the short description on the document is written.
 */
import type { Doc } from "../_generated/dataModel";
import type { MutationCtx } from "../_generated/server";
import { describeText } from "./manifest";

/** Files away what a document is about: in full for the assistant, in short on the document itself. */
export async function addManifest(ctx: MutationCtx, document: Doc<"documents">, pages: string[]): Promise<void> {
  const { summary, documentClass, dates } = describeText(document.filename, pages);
  await ctx.db.patch(document._id, { manifestLite: { summary, documentClass, dates } });
  if (!document.matterId) return;
  const old = ctx.db.query("documentManifests").withIndex("by_document", (q) => q.eq("documentId", document._id));
  // A repeated run replaces the earlier rows instead of adding to them.
  for (const manifest of await old.collect()) await ctx.db.delete(manifest._id);
  await ctx.db.insert("documentManifests", {
    documentId: document._id,
    matterId: document.matterId,
    summary,
    documentClass,
    dates,
    pageCount: document.pageCount,
    madeAt: Date.now(),
  });
}

/**
 * "Lease (2).PDF" becomes "lease.pdf"; a number with no extension after it stays.
 */
const withoutNumber = (filename: string) => filename.toLowerCase().replace(/ ?\(\d+\)(?=\.\w+$)/, "");

type Document = Doc<"documents">;

/** Notes copies of one file for somebody to decide about: whichever of them was looked at first, the oldest stays. */
export async function noteSameContent(ctx: MutationCtx, document: Document): Promise<void> {
  const { matterId, contentHash } = document;
  if (!matterId || !contentHash) return;
  // Rows with equal index fields come by creation time, so these are the ten oldest; archived and
  // pending ones use up places too.
  const oldest = await ctx.db
    .query("documents")
    .withIndex("by_matter_hash", (q) => q.eq("matterId", matterId).eq("contentHash", contentHash))
    .take(10);
  // Until a file has been looked at, its hash is only what its sender said.
  const [original, ...others] = oldest.filter((each) => !each.archivedAt && each.status !== "pending");
  if (!original) return;
  // If C is looked at before the older A, its own run notes nothing, as C is then the original.
  // The run for A makes A the original and notes C. A document missing from the list, say an
  // eleventh copy, is added here.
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
  // Only the pointing side counts: a file that others point to can still get a relation of its
  // own.
  const relations = ctx.db.query("duplicateRelationships").withIndex("by_document", (q) => q.eq("documentId", _id));
  return (await relations.first()) !== null;
}

/** Notes two files that seem to be states of one. */
export async function noteSameName(ctx: MutationCtx, document: Document): Promise<void> {
  const { _id: documentId, matterId, filename } = document;
  if (!matterId || document.source === "generated" || (await hasRelation(ctx, document))) return;
  const plainName = withoutNumber(filename);
  // The index matches exact spelling, so the second name keeps its capitals: "Lease (2).pdf" is
  // sought first, then "Lease.pdf".
  const names =
    plainName === filename.toLowerCase() ? [filename] : [filename, filename.replace(/ ?\(\d+\)(?=\.\w+$)/, "")];
  for (const name of names) {
    const sameName = await ctx.db
      .query("documents")
      .withIndex("by_matter_filename", (q) => q.eq("matterId", matterId).eq("filename", name))
      .take(10);
    const earlier = sameName.find(
      (other) =>
        other._id !== documentId && other.source !== "generated" && !other.archivedAt && isOlder(other, document),
    );
    if (!earlier) continue;
    await ctx.db.insert("duplicateRelationships", {
      matterId,
      documentId,
      targetId: earlier._id,
      type: "version_of",
      confidence: 0.6,
    });
    return;
  }
}

const isOlder = (a: Document, b: Document) => a._creationTime < b._creationTime;

/** What becomes of copies and revisions of a file: put aside, kept, or left for a person to decide. */
import { v } from "convex/values";
import { MAX_ASKED } from "../../shared/documents/review-queue";
import { isSureDuplicate } from "../../shared/documents/sure-duplicate";
import type { Doc, Id } from "../_generated/dataModel";
import { type MutationCtx, query } from "../_generated/server";
import { createReadable, findRecord, requireRecord } from "../access";
import { isFromOutside } from "../lib/documents/documentRecords";
import { setAside } from "../lib/documents/duplicateDocuments";
import { mutation } from "../lib/mutation";
import { audit } from "../lib/writeAudit";
import { duplicateDecision } from "../schema/documents";

type Relation = Doc<"duplicateRelationships">;
const STEP = 100;

export const listDuplicateCandidates = query({
  args: { matterId: v.string() },
  handler: async (ctx, { matterId }) => {
    const matter = await findRecord(ctx, "read", "projects", matterId);
    if (!matter) return [];
    const open = await ctx.db
      .query("duplicateRelationships")
      .withIndex("by_matter_decision", (q) => q.eq("matterId", matter._id).eq("decision", undefined))
      .take(MAX_ASKED);
    const isReadable = await createReadable(ctx, matter);
    const pairs = open.filter(({ documentId, targetId }) => isReadable(documentId) && isReadable(targetId));
    const rows = await Promise.all(
      pairs.map(async ({ _id, documentId, targetId, type, confidence, confidenceBand, skipRecommended }) => {
        const [document, target] = await Promise.all([ctx.db.get(documentId), ctx.db.get(targetId)]);
        if (!document || !target) return [];
        // Whoever skips an earlier version leaves the later one to speak for it, perhaps with other words.
        const isSent = type === "version_of" && (await isFromOutside(ctx, target));
        return [
          {
            relationshipId: _id,
            document: fileIn(document),
            target: { ...fileIn(target), ...(isSent && { isFromOutside: true as const }) },
            type,
            confidence,
            confidenceBand,
            skipRecommended,
          },
        ];
      }),
    );
    return rows.flat().sort((a, b) => b.confidence - a.confidence);
  },
});

/** Versions have one name: their folder and date tell them apart. */
const fileIn = ({ _id: id, _creationTime: addedAt, filename, relativePath = "" }: Doc<"documents">) => ({
  id,
  filename,
  folder: relativePath.slice(0, Math.max(relativePath.lastIndexOf("/"), 0)),
  addedAt,
});

export const resolveDuplicate = mutation({
  args: { relationshipId: v.id("duplicateRelationships"), decision: duplicateDecision },
  handler: async (ctx, { relationshipId, decision }) => {
    await decide(ctx, await requireRecord(ctx, "write", relationshipId), decision);
  },
});

const walk = { matterId: v.id("projects"), cursor: v.optional(v.union(v.string(), v.null())) };

/** One step through the sure cases: real copies are put aside, revisions stay for a person to look at. */
export const resolveAllHighConfidence = mutation({
  args: walk,
  handler: async (ctx, args) => {
    let skipped = 0;
    const rest = await eachOpen(ctx, args, async (relation) => {
      if (!isSureDuplicate(relation) || !relation.skipRecommended) return;
      await decide(ctx, relation, "skip");
      skipped++;
    });
    return { skipped, keptBoth: 0, ...rest };
  },
});

export const keepAllPending = mutation({
  args: walk,
  handler: async (ctx, args) => {
    let kept = 0;
    const rest = await eachOpen(ctx, args, async (relation) => {
      await decide(ctx, relation, "keep_both");
      kept++;
    });
    return { kept, ...rest };
  },
});

/** The cursor is the creation time up to which everything was looked at: deciding takes rows out of the list. */
async function eachOpen(
  ctx: MutationCtx,
  { matterId, cursor }: { matterId: Id<"projects">; cursor?: string | null },
  act: (relation: Relation) => Promise<void>,
): Promise<{ done: boolean; cursor: string | null }> {
  await requireRecord(ctx, "write", matterId);
  const relations = await ctx.db
    .query("duplicateRelationships")
    .withIndex("by_matter_decision", (q) =>
      q
        .eq("matterId", matterId)
        .eq("decision", undefined)
        .gt("_creationTime", Number(cursor) || 0),
    )
    .take(STEP);
  for (const { _id } of relations) {
    // A copy that was put aside before may have taken its own copies' pairs along.
    const relation = await ctx.db.get(_id);
    if (relation) await act(relation);
  }
  const done = relations.length < STEP;
  return { done, cursor: done ? null : String(relations.at(-1)?._creationTime) };
}

async function decide(
  ctx: MutationCtx,
  relation: Relation,
  decision: NonNullable<Relation["decision"]>,
): Promise<void> {
  await ctx.db.patch(relation._id, { decision });
  const document = await ctx.db.get(relation.documentId);
  if (!document) return;
  if (decision === "skip" && !document.archivedAt) await setAside(ctx, document, true);
  await audit(ctx, {
    action: "doc.dedup_resolve",
    matterId: relation.matterId,
    documentId: document._id,
    metadata: { decision, filename: document.filename },
  });
}

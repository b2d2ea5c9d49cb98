/** Shows a matter's map, and the documents that seem to be missing until somebody has answered for them. */
import { v } from "convex/values";
import { missingDocKey } from "../../shared/documents/missing-document";
import type { Doc, Id } from "../_generated/dataModel";
import { type QueryCtx, query } from "../_generated/server";
import { findRecord, isGuest, requireRecord } from "../access";
import { mutation } from "../lib/mutation";
import { createRowReader } from "../lib/rowsWithRoom";
import { maybeText, oneOf } from "../schema/fields";

/**
 * Returns null when the matter has no map yet, which getMatterMap and countMissing both handle. It
 * checks no access, so a caller must have settled that first.
 */
export function findMap(ctx: QueryCtx, matterId: Id<"projects">): Promise<Doc<"matterMaps"> | null> {
  return ctx.db
    .query("matterMaps")
    .withIndex("by_matter", (q) => q.eq("matterId", matterId))
    .first();
}

/**
 * Gives the index only its first field, so the range covers the matter's answers under whatever
 * key; reviewOf narrows the same index down to one.
 */
function reviewsOf(ctx: QueryCtx, matterId: Id<"projects">): Promise<Doc<"missingDocReviews">[]> {
  const reviews = ctx.db.query("missingDocReviews").withIndex("by_matter_key", (q) => q.eq("matterId", matterId));
  return createRowReader()(reviews);
}

/**
 * Finds the one answer that reviewMissingDoc replaces or reopenMissingDoc deletes. The lookup
 * before each insert is what keeps a key to a single row per matter.
 */
const reviewOf = (ctx: QueryCtx, matterId: Id<"projects">, key: string) =>
  ctx.db
    .query("missingDocReviews")
    .withIndex("by_matter_key", (q) => q.eq("matterId", matterId).eq("key", key))
    .first();

/** Documents that the files speak of, that aren't there, and that nobody has answered for. */
export async function countMissing(ctx: QueryCtx, matterId: Id<"projects">): Promise<number> {
  const map = await findMap(ctx, matterId);
  const answered = new Set((await reviewsOf(ctx, matterId)).map((review) => review.key));
  // Compares by key, since the map holds descriptions and knows nothing of the answers. Without a
  // map the count is 0, and two descriptions with the same key are both settled by one answer.
  return (map?.missingDocs ?? []).filter(({ description }) => !answered.has(missingDocKey(description))).length;
}

export const getMatterMap = query({
  args: { matterId: v.string() },
  handler: async (ctx, { matterId }) => {
    const matter = await findRecord(ctx, "read", "projects", matterId);
    const map = matter && (await findMap(ctx, matter._id));
    if (!map) return null;
    // Counted with every file that is read: whoever looks at the map needn't hear of each.
    const { readSince, goneAt, ...shown } = map;
    // Only a guest looking at a map with goneAt set gets the reduced answer; others who may read
    // the matter get the whole map, less the two fields taken out above.
    if (!goneAt || !(await isGuest(ctx, matter))) return shown;
    // It still tells of what the firm has deleted.
    const { _id, _creationTime, requestedAt } = map;
    // Built field by field, so that a field added to the map later doesn't reach guests by itself.
    // The status is "pending" whatever the stored one says.
    return { _id, _creationTime, matterId: matter._id, status: "pending" as const, requestedAt };
  },
});

export const listMissingReviews = query({
  args: { matterId: v.string() },
  handler: async (ctx, { matterId }) => {
    const matter = await findRecord(ctx, "read", "projects", matterId);
    const reviews = matter ? await reviewsOf(ctx, matter._id) : [];
    return reviews.map(({ _id, key, description, verdict, note }) => ({ _id, key, description, verdict, note }));
  },
});

export const reviewMissingDoc = mutation({
  args: {
    matterId: v.id("projects"),
    description: v.string(),
    verdict: oneOf("have_it", "not_needed"),
    note: maybeText,
  },
  handler: async (ctx, { matterId, ...answer }) => {
    await requireRecord(ctx, "write", matterId);
    const review = { matterId, key: missingDocKey(answer.description), ...answer };
    const known = await reviewOf(ctx, matterId, review.key);
    // Replaces the whole row instead of patching it: a note from an earlier answer goes when the
    // new answer has none.
    if (known) await ctx.db.replace(known._id, review);
    else await ctx.db.insert("missingDocReviews", review);
  },
});

export const reopenMissingDoc = mutation({
  args: { matterId: v.id("projects"), description: v.string() },
  handler: async (ctx, { matterId, description }) => {
    await requireRecord(ctx, "write", matterId);
    const known = await reviewOf(ctx, matterId, missingDocKey(description));
    // With its row gone, the document counts as missing again in countMissing. Reopening what was
    // never answered does nothing.
    if (known) await ctx.db.delete(known._id);
  },
});

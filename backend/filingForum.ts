/** For which court a paper is meant: by its matter, and by the paper's own beginning. */
import { v } from "convex/values";
import { query } from "./_generated/server";
import { findRecord } from "./access";

/** Enough of a paper's beginning to see which court it names. */
const HEAD_LENGTH = 3000;

export const captionHead = query({
  args: { documentId: v.string() },
  handler: async (ctx, { documentId }) => {
    const document = await findRecord(ctx, "read", "documents", documentId);
    const page =
      document &&
      (await ctx.db
        .query("documentPages")
        .withIndex("by_document", (q) => q.eq("documentId", document._id))
        .first());
    return page?.text?.slice(0, HEAD_LENGTH) ?? null;
  },
});

export const forDocument = query({
  args: { documentId: v.string() },
  handler: async (ctx, { documentId }) => {
    const document = await findRecord(ctx, "read", "documents", documentId);
    const matter = document?.matterId && (await ctx.db.get(document.matterId));
    if (!matter) return null;
    const { courtSystem = "", jurisdiction = "", court = "" } = matter;
    return { courtSystem, jurisdiction, court };
  },
});

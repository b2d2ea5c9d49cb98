/** What the checks found of a paper's citations, for the report beside it. */
import { v } from "convex/values";
import { query } from "./_generated/server";
import { findRecord } from "./access";

export const getForDocument = query({
  args: { documentId: v.string() },
  handler: async (ctx, { documentId }) => {
    const document = await findRecord(ctx, "read", "documents", documentId);
    if (!document) return null;
    return ctx.db
      .query("citationReports")
      .withIndex("by_document", (q) => q.eq("documentId", document._id))
      .first();
  },
});

/** What the checks found of a paper's citations, for the report beside it. */
import { v } from "convex/values";
import { query } from "./_generated/server";
import { findRecord, matterAccess } from "./access";

export const getForDocument = query({
  args: { documentId: v.string() },
  handler: async (ctx, { documentId }) => {
    const document = await findRecord(ctx, "read", "documents", documentId);
    if (!document) return null;
    const report = await ctx.db
      .query("citationReports")
      .withIndex("by_document", (q) => q.eq("documentId", document._id))
      .first();
    const matter = document.matterId && (await ctx.db.get(document.matterId));
    const { guestSince = 0 } = (matter && (await matterAccess(ctx, matter))) ?? {};
    // Until the paper is checked again its report quotes the version before, which was not for somebody who came later.
    return report?.recheckingSince && report.recheckingSince < guestSince ? null : report;
  },
});

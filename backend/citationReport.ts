/** What the checks found of a paper's citations, for the report beside it. */
import { v } from "convex/values";
import { query } from "./_generated/server";
import { cameAsGuestAt, findRecord } from "./access";

export const getForDocument = query({
  args: { documentId: v.string() },
  handler: async (ctx, { documentId }) => {
    const document = await findRecord(ctx, "read", "documents", documentId);
    if (!document) return null;
    const report = await ctx.db
      .query("citationReports")
      .withIndex("by_document", (q) => q.eq("documentId", document._id))
      .first();
    // Until the paper is checked again its report quotes the version before, which was not for somebody who came later.
    const isOfBefore =
      report?.recheckingSince && report.recheckingSince < (await cameAsGuestAt(ctx, document.matterId));
    return isOfBefore ? null : report;
  },
});

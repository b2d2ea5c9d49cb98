/** Shows what a camera noted in a photograph, such as when and where it was taken. */
import { v } from "convex/values";
import { query } from "./_generated/server";
import { findRecord } from "./access";

export const forDocument = query({
  args: { documentId: v.string() },
  handler: async (ctx, { documentId }) => {
    const document = await findRecord(ctx, "read", "documents", documentId);
    const facts =
      document &&
      (await ctx.db
        .query("photoMetadata")
        .withIndex("by_document", (q) => q.eq("documentId", document._id))
        .first());
    return facts && { lines: facts.lines };
  },
});

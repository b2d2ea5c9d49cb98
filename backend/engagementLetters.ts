import { v } from "convex/values";
import { query } from "./_generated/server";
import { findRecord, matterAccess } from "./access";

export const current = query({
  args: { matterId: v.string() },
  handler: async (ctx, { matterId }) => {
    const matter = await findRecord(ctx, "read", "projects", matterId);
    if (!matter || (await matterAccess(ctx, matter))?.source === "guest") return null;
    const letters = await ctx.db
      .query("engagementLetters")
      .withIndex("by_matter", (q) => q.eq("matterId", matter._id))
      .order("desc")
      .collect();
    const letter = letters.find(({ status }) => status !== "superseded");
    return letter ? { _id: letter._id, status: letter.status, documentId: letter.documentId } : null;
  },
});

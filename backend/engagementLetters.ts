/** Whether a matter's engagement letter is a draft, sent or signed. A new fee replaces the letter. */
import { v } from "convex/values";
import { query } from "./_generated/server";
import { findRecord, isGuest, requireRecord } from "./access";
import { invalid } from "./lib/errors";
import { mutation } from "./lib/mutation";
import { oneOf } from "./schema/fields";

export const current = query({
  args: { matterId: v.string() },
  handler: async (ctx, { matterId }) => {
    const matter = await findRecord(ctx, "read", "projects", matterId);
    if (!matter || (await isGuest(ctx, matter))) return null;
    const letters = await ctx.db
      .query("engagementLetters")
      .withIndex("by_matter", (q) => q.eq("matterId", matter._id))
      .order("desc")
      .collect();
    const letter = letters.find(({ status }) => status !== "superseded");
    return letter ? { _id: letter._id, status: letter.status, documentId: letter.documentId } : null;
  },
});

/** Somebody of the firm says what became of the letter: nothing here can see it leave or come back signed. */
export const mark = mutation({
  args: { engagementLetterId: v.id("engagementLetters"), status: oneOf("draft", "sent", "signed") },
  handler: async (ctx, { engagementLetterId, status }) => {
    const letter = await requireRecord(ctx, "write", engagementLetterId);
    if (letter.status === "superseded") invalid("A newer fee has replaced this letter.");
    if (!letter.documentId) invalid("Generate the letter first.");
    await ctx.db.patch(engagementLetterId, { status });
  },
});

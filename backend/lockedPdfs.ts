/** Which PDFs wait for a password: each person is asked about those they uploaded, until they say “not now”. */
import { v } from "convex/values";
import { query } from "./_generated/server";
import { currentUser, findRecord, requireUser } from "./access";
import { mutation } from "./lib/mutation";

export const mine = query({
  args: {},
  handler: async (ctx) => {
    const user = await currentUser(ctx);
    if (!user) return [];
    const locked = await ctx.db
      .query("documents")
      .withIndex("by_uploader_locked", (q) => q.eq("uploadedBy", user._id).eq("passwordLocked", true))
      .take(1000);
    const shown = await Promise.all(
      locked
        .filter((document) => !document.unlockDeclined)
        .map(async ({ _id, filename, matterId, clientPartyId }) => {
          // Whoever uploaded a file may have left the firm, or the matter, since.
          if (!(await findRecord(ctx, "contribute", "documents", _id))) return [];
          const place = matterId ? await ctx.db.get(matterId) : clientPartyId && (await ctx.db.get(clientPartyId));
          return [{ _id, filename, where: place ? place.name : undefined }];
        }),
    );
    return shown.flat();
  },
});

export const notNow = mutation({
  args: { documentIds: v.array(v.id("documents")) },
  handler: async (ctx, { documentIds }) => {
    const user = await requireUser(ctx);
    for (const id of documentIds) {
      if ((await ctx.db.get(id))?.uploadedBy === user._id) await ctx.db.patch(id, { unlockDeclined: true });
    }
  },
});

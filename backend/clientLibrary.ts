/** Whether a matter shows its client's library: unless it was turned off there, or holds no files. */
import { v } from "convex/values";
import { query } from "./_generated/server";
import { findLibrary, findRecord } from "./access";
import { isCaptured } from "./lib/documents/documentRecords";

export const forMatter = query({
  args: { matterId: v.string() },
  handler: async (ctx, { matterId }) => {
    const matter = await findRecord(ctx, "read", "projects", matterId);
    const client = matter?.clientPartyId && (await ctx.db.get(matter.clientPartyId));
    // Null covers a matter that can't be read, one without a client, and a client whose record is
    // gone.
    if (!client) return null;
    const library = await ctx.db
      .query("documents")
      .withIndex("by_client", (q) => q.eq("clientPartyId", client._id))
      .collect();
    // Archived and captured documents don't count, so a library of nothing else stays hidden.
    const fileCount = library.filter((document) => !document.archivedAt && !isCaptured(document)).length;
    // A matter that never chose counts as on; only "off" hides the library.
    const enabled = matter?.clientLibrary !== "off";
    // `findLibrary` is asked last, and only when the setting and the count already allow showing
    // it.
    return {
      visible: enabled && fileCount > 0 && (await findLibrary(ctx, client._id)) !== null,
      enabled,
      fileCount,
      clientName: client.name,
      clientPartyId: client._id,
    };
  },
});

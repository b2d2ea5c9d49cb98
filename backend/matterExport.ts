import { v } from "convex/values";
import { SAY } from "../shared/edition-words";
import { matterAccess, requireRecord } from "./access";
import { refuse } from "./lib/errors";
import { mutation } from "./lib/mutation";
import { audit } from "./lib/writeAudit";

/** Asked before a computer packs the whole client file, which is for the firm's own people only. */
export const begin = mutation({
  args: { matterId: v.id("projects") },
  handler: async (ctx, { matterId }) => {
    const matter = await requireRecord(ctx, "read", matterId);
    const edition = (await ctx.db.get(matter.organizationId))?.edition ?? "firm";
    if ((await matterAccess(ctx, matter))?.source !== "team") {
      return refuse("FORBIDDEN", SAY[edition]("Only the firm's own people can download the client file."));
    }
    await audit(ctx, { action: "matter.export", matterId, metadata: { name: matter.name } });
    // So that the archive and the dialogs around it can speak as the screens do.
    return { edition };
  },
});

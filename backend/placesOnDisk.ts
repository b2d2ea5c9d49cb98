/** Notes where papers lie for disks, which compare paths in their own way, if they were stored before that was noted. */
import { internal } from "./_generated/api";
import { internalMutation } from "./_generated/server";
import { diskPlaceOf } from "./lib/documents/documentRecords";

const STEP = 500;

export const fill = internalMutation({
  args: {},
  handler: async (ctx) => {
    const papers = await ctx.db
      .query("documents")
      .withIndex("by_disk_place", (q) => q.eq("diskPlace", undefined).gt("sourcePath", ""))
      .take(STEP);
    for (const { _id, matterId, sourcePath = "" } of papers) {
      await ctx.db.patch(_id, { diskPlace: matterId ? diskPlaceOf(matterId, sourcePath) : "" });
    }
    if (papers.length === STEP) await ctx.scheduler.runAfter(0, internal.placesOnDisk.fill, {});
  },
});

/** Files the names of people whom an earlier version of the application stored, so that conflict checks stay quick. */
import { internal } from "./_generated/api";
import { internalMutation } from "./_generated/server";
import { fileSome } from "./lib/conflicts/filedNames";

/** A step's worth in each transaction, until everybody is filed. */
export const fill = internalMutation({
  args: {},
  handler: async (ctx) => {
    if (await fileSome(ctx)) await ctx.scheduler.runAfter(0, internal.filedNames.fill, {});
  },
});

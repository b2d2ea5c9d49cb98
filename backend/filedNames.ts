/** Files the names of people whom an earlier version of the application stored, so that conflict checks stay quick. */
import { internal } from "./_generated/api";
import { internalMutation } from "./_generated/server";
import { fileNames, findUnfiled } from "./lib/conflicts/filedNames";

const STEP = 100;

/** A step's worth in each transaction, until everybody is filed. */
export const fill = internalMutation({
  args: {},
  handler: async (ctx) => {
    const unfiled = await findUnfiled(ctx, { most: STEP });
    for (const { _id } of unfiled) await fileNames(ctx, _id);
    if (unfiled.length === STEP) await ctx.scheduler.runAfter(0, internal.filedNames.fill, {});
  },
});

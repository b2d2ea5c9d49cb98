/** Keeps what people ask for aloud that the product can't do yet. */
import { v } from "convex/values";
import { requireUser } from "./access";
import { invalid } from "./lib/errors";
import { mutation } from "./lib/mutation";
import { maybeText } from "./schema/fields";

export const record = mutation({
  args: { description: v.string(), source: v.literal("voice"), appVersion: maybeText },
  handler: async (ctx, { description, ...request }) => {
    const user = await requireUser(ctx);
    // Blanks alone count as an empty request.
    if (!description.trim()) invalid("The request is empty.");
    // The user comes from `requireUser` and not from the arguments, so nobody can file a request
    // under another person's id.
    await ctx.db.insert("featureRequests", { ...request, userId: user._id, description: description.trim() });
  },
});

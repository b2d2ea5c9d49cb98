import { mutation } from "./_generated/server";
import { requireUser } from "./access";
import { patchUserState } from "./lib/people";
import { workPlace } from "./schema/fields";

/** Makes this computer the place where the account works. */
export const claim = mutation({
  args: { place: workPlace },
  handler: async (ctx, { place }) => {
    const user = await requireUser(ctx);
    await patchUserState(ctx, user._id, { workPlace: place, workPlaceAt: Date.now() });
  },
});

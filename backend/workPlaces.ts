/**
 * On which computer an account works, and the e-mail to the firm's administrators, at most one a day, when there are
 * two.
 */
import { DAY_MS } from "../shared/day-ms";
import { internal } from "./_generated/api";
import type { Doc } from "./_generated/dataModel";
import type { MutationCtx } from "./_generated/server";
import { requireUser } from "./access";
import { isAtWork } from "./lib/chats/oneWorkPlace";
import { mutation } from "./lib/mutation";
import { adminsOf, findUserState, patchUserState } from "./lib/people";
import { workPlace } from "./schema/fields";

/** Makes this computer the place where the account works. */
export const claim = mutation({
  args: { place: workPlace },
  handler: async (ctx, { place }) => {
    const user = await requireUser(ctx);
    const state = await findUserState(ctx, user._id);
    await patchUserState(ctx, user._id, { workPlace: place, workPlaceAt: Date.now() });
    const other = state?.workPlace;
    if (other && other.id !== place.id && (await isAtWork(ctx, state))) {
      await tellAdmins(ctx, state, [other.label, place.label]);
    }
  },
});

/** An account is for one person. The firm hears of one that works in two places, and at most once a day. */
async function tellAdmins(ctx: MutationCtx, state: Doc<"userStates">, places: string[]) {
  const { userId, workPlaceChatId, twoPlacesToldAt = 0 } = state;
  const chat = workPlaceChatId && (await ctx.db.get(workPlaceChatId));
  if (!chat || twoPlacesToldAt > Date.now() - DAY_MS) return;
  await patchUserState(ctx, userId, { twoPlacesToldAt: Date.now() });
  const { organizationId } = chat;
  for (const id of await adminsOf(ctx, organizationId)) {
    const about = { kind: "two places" as const, id, memberId: userId, organizationId, places };
    if (id !== userId) await ctx.scheduler.runAfter(0, internal.mail.deliver, { about });
  }
}

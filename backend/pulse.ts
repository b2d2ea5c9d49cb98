/** How often people are asked how it went: at most every two weeks, after a new document or five turns. */
import { v } from "convex/values";
import { DAY_MS } from "../shared/day-ms";
import { findRecord, forbid, requireUser } from "./access";
import { mutation } from "./lib/mutation";
import { findUserState, patchUserState } from "./lib/people";
import { maybeText, platform } from "./schema/fields";

const QUIET_MS = 14 * DAY_MS;
const TURNS_BEFORE_ASKING = 5;

/** Counts a finished turn and says whether it is a good moment to ask how it went. */
export const noteTurn = mutation({
  args: { chatId: v.id("chats"), producedDocument: v.boolean() },
  handler: async (ctx, { producedDocument }): Promise<{ ask: boolean; trigger?: string }> => {
    const user = await requireUser(ctx);
    const pulse = (await findUserState(ctx, user._id))?.pulse ?? { turnsSinceAsk: 0 };
    // Somebody who asked never to be bothered leaves here, before the count, so nothing is written
    // for them any more.
    if (pulse.never) return { ask: false };
    const turnsSinceAsk = pulse.turnsSinceAsk + 1;
    // Who was never asked has 0 here, which is long before the cutoff, so the first question needs
    // no waiting.
    const isQuiet = (pulse.lastAskedAt ?? 0) < Date.now() - QUIET_MS;
    // Both sides must hold. A fifth turn nine days after the last question doesn't ask, but the
    // count goes on, so the first turn after the 14 days asks at once.
    const ask = isQuiet && (producedDocument || turnsSinceAsk >= TURNS_BEFORE_ASKING);
    const next = ask ? { turnsSinceAsk: 0, lastAskedAt: Date.now() } : { ...pulse, turnsSinceAsk };
    await patchUserState(ctx, user._id, { pulse: next });
    return ask ? { ask, trigger: producedDocument ? "document" : "turns" } : { ask };
  },
});

export const respond = mutation({
  args: {
    chatId: v.id("chats"),
    score: v.union(v.literal(1), v.literal(2), v.literal(3), v.literal(4), v.literal(5)),
    comment: maybeText,
    trigger: v.optional(v.any()),
    platform,
    appVersion: maybeText,
  },
  handler: async (ctx, { trigger, ...rating }) => {
    const user = await requireUser(ctx);
    if (!(await findRecord(ctx, "read", "chats", rating.chatId))) return forbid("read");
    // Any trigger is let in, but only a string is stored; another value is dropped and the rating
    // is still saved.
    const text = typeof trigger === "string" ? { trigger } : {};
    await ctx.db.insert("pulseRatings", { ...rating, ...text, userId: user._id });
  },
});

export const dismiss = mutation({
  args: { forever: v.boolean() },
  handler: async (ctx, { forever }) => {
    const user = await requireUser(ctx);
    const pulse = (await findUserState(ctx, user._id))?.pulse ?? { turnsSinceAsk: 0 };
    // Dismissing restarts the 14 days but keeps the count of turns. With forever false, the flag
    // becomes undefined and is thereby left out of the stored state.
    await patchUserState(ctx, user._id, { pulse: { ...pulse, lastAskedAt: Date.now(), never: forever || undefined } });
  },
});

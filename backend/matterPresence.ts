/** Who else has a matter open or is typing there; a mark ends 30 seconds after the last sign, typing after 5. */
import { v } from "convex/values";
import { internal } from "./_generated/api";
import { internalMutation, query } from "./_generated/server";
import { currentUser, findRecord, forbid, requireUser } from "./access";
import { mutation } from "./lib/mutation";
import { personName } from "./lib/people";

const PRESENT_MS = 30_000;
const TYPING_MS = 5_000;

export const list = query({
  args: { matterId: v.string() },
  handler: async (ctx, { matterId }) => {
    const matter = await findRecord(ctx, "read", "projects", matterId);
    const self = matter && (await currentUser(ctx));
    if (!self) return [];
    // Ended marks are cleared by writes, so the clock is not asked here: an answer would not follow it.
    const rows = await ctx.db
      .query("matterPresence")
      .withIndex("by_matter", (q) => q.eq("matterId", matter._id))
      .collect();
    return Promise.all(
      rows.map(async ({ userId, typingInChatId }) => {
        const user = await ctx.db.get(userId);
        const displayName = user?.preferredName || (user ? personName(user) : "");
        return { userId, displayName, isSelf: userId === self._id, typingInChatId };
      }),
    );
  },
});

/** Every ten seconds from each open matter, and every two while somebody types. */
export const heartbeat = mutation({
  args: {
    matterId: v.id("projects"),
    chatId: v.optional(v.id("chats")),
    typingInChatId: v.optional(v.id("chats")),
  },
  handler: async (ctx, { matterId, chatId, typingInChatId }) => {
    const user = await requireUser(ctx);
    if (!(await findRecord(ctx, "read", "projects", matterId))) return forbid("read");
    const now = Date.now();
    const mark = { seenAt: now, chatId, ...(typingInChatId && { typingInChatId, typingAt: now }) };
    const row = await ctx.db
      .query("matterPresence")
      .withIndex("by_matter_user", (q) => q.eq("matterId", matterId).eq("userId", user._id))
      .first();
    const presenceId = row?._id ?? (await ctx.db.insert("matterPresence", { matterId, userId: user._id, ...mark }));
    if (row) await ctx.db.patch(row._id, mark);
    // One look per mark is enough: it comes back by itself while the mark lives.
    if (!row) await ctx.scheduler.runAfter(PRESENT_MS, internal.matterPresence.expire, { presenceId });
    if (typingInChatId && !row?.typingInChatId) {
      await ctx.scheduler.runAfter(TYPING_MS, internal.matterPresence.expireTyping, { presenceId });
    }
  },
});

const presenceId = { presenceId: v.id("matterPresence") };

export const expire = internalMutation({
  args: presenceId,
  handler: async (ctx, args) => {
    const row = await ctx.db.get(args.presenceId);
    if (!row) return;
    const endsAt = row.seenAt + PRESENT_MS;
    if (endsAt <= Date.now()) await ctx.db.delete(row._id);
    else await ctx.scheduler.runAt(endsAt, internal.matterPresence.expire, args);
  },
});

export const expireTyping = internalMutation({
  args: presenceId,
  handler: async (ctx, args) => {
    const row = await ctx.db.get(args.presenceId);
    if (row?.typingAt === undefined) return;
    const endsAt = row.typingAt + TYPING_MS;
    if (endsAt <= Date.now()) await ctx.db.patch(row._id, { typingInChatId: undefined, typingAt: undefined });
    else await ctx.scheduler.runAt(endsAt, internal.matterPresence.expireTyping, args);
  },
});

/** What a turn takes when it begins: the chat, unless somebody else's answer is under way there, and the matter. */
import type { Doc, Id } from "../../_generated/dataModel";
import type { MutationCtx, QueryCtx } from "../../_generated/server";
import { refuse } from "../errors";
import { nameOfUser } from "../people";
import { closeReply, streamingReplies } from "./replies";
import { isLive } from "./signsOfLife";

type Message = Doc<"chatMessages">;

/** Ends what still streams in the chat, unless it is another person's live turn. */
export async function freeForTurn(ctx: MutationCtx, chat: Doc<"chats">, user: Doc<"users">): Promise<void> {
  const running = await streamingReplies(ctx, chat._id);
  await refuseWhileDriven(ctx, running, user);
  for (const message of running) {
    const isOwn = message.authorUserId === user._id;
    await closeReply(ctx, message, { stopReason: isOwn ? "interrupted" : "stream_died", isCutOff: true });
  }
}

export async function refuseWhileDriven(ctx: QueryCtx, running: Message[], user: Doc<"users">): Promise<void> {
  const theirs = running.find((message) => message.authorUserId !== user._id && isLive(message));
  if (!theirs) return;
  const name = (await nameOfUser(ctx, theirs.authorUserId)) ?? "A teammate";
  refuse("CONFLICT", `${name} is getting an answer in this chat.`);
}

export async function lockMatter(ctx: MutationCtx, matterId: Id<"projects">, userId: Id<"users">): Promise<void> {
  const lock = await ctx.db
    .query("matterAgentLocks")
    .withIndex("by_matter_user", (q) => q.eq("matterId", matterId).eq("userId", userId))
    .first();
  if (lock) await ctx.db.patch(lock._id, { at: Date.now() });
  else await ctx.db.insert("matterAgentLocks", { matterId, userId, at: Date.now() });
}

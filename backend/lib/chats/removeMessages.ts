/** Removes a chat, or its newest messages. What is too much for one transaction goes in steps that follow. */
import { internal } from "../../_generated/api";
import type { Doc, Id } from "../../_generated/dataModel";
import type { MutationCtx } from "../../_generated/server";
import { removeSummary } from "./chatSummary";
import { MOST_TO_CHANGE, newestMessages } from "./readMessages";

/** Removes the newest messages back to this place in the order; false when some of them are left for another step. */
export async function removeNewest(ctx: MutationCtx, chatId: Id<"chats">, from = 0): Promise<boolean> {
  const { messages, isDone } = await newestMessages(ctx, chatId, { from, bytes: MOST_TO_CHANGE });
  for (const { _id } of messages) await ctx.db.delete(_id);
  return isDone;
}

/** The chat is gone at once, for everybody. */
export async function eraseChat(ctx: MutationCtx, { _id: chatId }: Doc<"chats">): Promise<void> {
  await removeSummary(ctx, chatId);
  await ctx.db.delete(chatId);
  if (!(await removeNewest(ctx, chatId))) {
    await ctx.scheduler.runAfter(0, internal.retention.eraseChatMessages, { chatId });
  }
}

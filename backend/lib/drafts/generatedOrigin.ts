/** From which chat, answer and files a draft came, as far as these are its own matter's. */
import type { Id } from "../../_generated/dataModel";
import type { MutationCtx, QueryCtx } from "../../_generated/server";

const MAX_SOURCES = 200;

/** The chat, message and files a draft came from, as far as they are this matter's own. */
export async function ownOrigin(
  ctx: MutationCtx,
  id: Id<"projects">,
  args: { generatedFromChatId?: string; generatedFromMessageId?: string; sourceDocumentIds?: string[] },
) {
  const chatId = args.generatedFromChatId && ctx.db.normalizeId("chats", args.generatedFromChatId);
  const messageId = args.generatedFromMessageId && ctx.db.normalizeId("chatMessages", args.generatedFromMessageId);
  const isOwnChat = chatId && (await ctx.db.get(chatId))?.matterId === id;
  const isOwnMessage = messageId && (await ctx.db.get(messageId))?.matterId === id;
  // A computer knows the chat of a running turn, not its message.
  const reply = isOwnMessage ? messageId : isOwnChat ? await newestReply(ctx, chatId) : undefined;
  const sources: Id<"documents">[] = [];
  for (const text of (args.sourceDocumentIds ?? []).slice(0, MAX_SOURCES)) {
    const source = ctx.db.normalizeId("documents", text);
    if (source && (await ctx.db.get(source))?.matterId === id) sources.push(source);
  }
  return {
    ...(isOwnChat && { generatedFromChatId: chatId }),
    ...(reply && { generatedFromMessageId: reply }),
    ...(sources.length > 0 && { sourceDocumentIds: sources }),
  };
}

async function newestReply(ctx: QueryCtx, chatId: Id<"chats">): Promise<Id<"chatMessages"> | undefined> {
  const newest = await ctx.db
    .query("chatMessages")
    .withIndex("by_chat", (q) => q.eq("chatId", chatId))
    .order("desc")
    .take(20);
  return newest.find(({ role, stopReason }) => role === "assistant" && !stopReason?.endsWith("_note"))?._id;
}

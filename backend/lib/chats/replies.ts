/** How a reply begins, ends and is given up, and the order of the messages in a chat. */
import type { ExpressionOrValue, FilterBuilder, NamedTableInfo } from "convex/server";
import { internal } from "../../_generated/api";
import type { DataModel, Doc, Id } from "../../_generated/dataModel";
import type { MutationCtx, QueryCtx } from "../../_generated/server";
import { isGuest } from "../../access";
import { previewOf } from "./chatPreview";
import { noteSummary, renewSummary } from "./chatSummary";
import { noteReview } from "./placesToReview";
import { isLive, SILENCE_MS, silenceEndsAt } from "./signsOfLife";

type Message = Doc<"chatMessages">;
type Blocks = Exclude<Message["content"], string>;

export function streamingReplies(ctx: QueryCtx, chatId: Id<"chats">): Promise<Message[]> {
  return ctx.db
    .query("chatMessages")
    .withIndex("by_chat_status", (q) => q.eq("chatId", chatId).eq("status", "streaming"))
    .collect();
}

export function newestMessage(ctx: QueryCtx, chatId: Id<"chats">): Promise<Message | null> {
  return ctx.db
    .query("chatMessages")
    .withIndex("by_chat", (q) => q.eq("chatId", chatId))
    .order("desc")
    .first();
}

/** The first message behind this one for which the condition holds. */
export const firstAfter = (
  ctx: QueryCtx,
  { chatId, orderAt }: Message,
  isMeant: (q: FilterBuilder<NamedTableInfo<DataModel, "chatMessages">>) => ExpressionOrValue<boolean>,
): Promise<Message | null> =>
  ctx.db
    .query("chatMessages")
    .withIndex("by_chat", (q) => q.eq("chatId", chatId).gt("orderAt", orderAt))
    .filter(isMeant)
    .first();

/** A place after every message of the chat. */
export async function nextOrder(ctx: QueryCtx, chatId: Id<"chats">): Promise<number> {
  return Math.max(Date.now(), ((await newestMessage(ctx, chatId))?.orderAt ?? 0) + 1);
}

/** What the caller asks here, or has answered, when they come from outside the firm. */
export async function markOfGuest(ctx: QueryCtx, { matterId }: Doc<"chats">): Promise<Pick<Message, "byGuest">> {
  const matter = matterId && (await ctx.db.get(matterId));
  return matter && (await isGuest(ctx, matter)) ? { byGuest: true } : {};
}

/** Puts an empty reply at the chat's end, to be filled by the turn, and locks the chat for its owner. */
export async function openReply(
  ctx: MutationCtx,
  chat: Doc<"chats">,
  userId: Id<"users">,
  more: Pick<Message, "model" | "placeId" | "continuesId"> = {},
): Promise<Id<"chatMessages">> {
  const now = Date.now();
  const assistantMessageId = await ctx.db.insert("chatMessages", {
    chatId: chat._id,
    matterId: chat.matterId,
    role: "assistant",
    status: "streaming",
    content: [],
    orderAt: await nextOrder(ctx, chat._id),
    updatedAt: now,
    liveAt: now,
    authorUserId: userId,
    ...(await markOfGuest(ctx, chat)),
    ...more,
  });
  await ctx.db.patch(chat._id, { driver: { userId, assistantMessageId } });
  await noteSummary(ctx, chat, { state: "working" });
  await ctx.scheduler.runAfter(SILENCE_MS, internal.chats.closeStale, { assistantMessageId });
  return assistantMessageId;
}

type Fact = "content" | "toolEvents" | "usage" | "stopReason" | "errorMessage" | "isCutOff";
export type Ending = Partial<Pick<Message, Fact>> & { status?: "complete" | "error" };

/** Ends a reply for good: nothing in it still reads as running, and the chat is free for the next turn. */
export async function closeReply(
  ctx: MutationCtx,
  reply: Message,
  { status = "complete", isCutOff, ...ending }: Ending,
) {
  const now = Date.now();
  const content = withoutRunningSteps(ending.content ?? reply.content);
  await ctx.db.patch(reply._id, { ...ending, content, status, isCutOff, updatedAt: now, awaitingUser: undefined });
  const chat = await ctx.db.get(reply.chatId);
  if (!chat) return;
  const wasNewest = (await newestMessage(ctx, chat._id))?._id === reply._id;
  const preview = wasNewest ? previewOf(content) : "";
  await touchChat(ctx, chat, {
    ...(chat.driver?.assistantMessageId === reply._id && { driver: undefined }),
    ...(preview && { preview }),
  });
  if (ending.stopReason === "Stopped by user" && reply.status === "streaming") await dropNotesInto(ctx, reply);
  const closed = await ctx.db.get(reply._id);
  if (!closed) return;
  // An ending that comes late says nothing of the reply that runs by now.
  if (reply.status === "streaming") await noteSummary(ctx, chat, { reply: closed });
  else await renewSummary(ctx, chat);
  await noteReview(ctx, closed);
}

/** What its writer had put into a stopped turn stays in the chat, and must not set the assistant to work again. */
async function dropNotesInto(ctx: MutationCtx, reply: Message): Promise<void> {
  const queued = await ctx.db
    .query("chatMessages")
    .withIndex("by_chat_queued", (q) => q.eq("chatId", reply.chatId).eq("queued", true))
    .collect();
  for (const { _id, _creationTime, authorUserId } of queued) {
    const isNote = authorUserId === reply.authorUserId && _creationTime > reply._creationTime;
    if (isNote) await ctx.db.patch(_id, { queued: undefined });
  }
}

/** Closes the reply when nobody has kept it alive; otherwise answers when to look again. */
export async function closeIfSilent(ctx: MutationCtx, reply: Message): Promise<number | undefined> {
  if (reply.status !== "streaming") return undefined;
  if (isLive(reply)) return silenceEndsAt(reply);
  await closeReply(ctx, reply, { stopReason: "stream_died", isCutOff: true });
  return undefined;
}

/** Notes activity in the chat, by which lists are sorted. */
export async function touchChat(ctx: MutationCtx, chat: Doc<"chats">, change: Partial<Doc<"chats">> = {}) {
  const now = Date.now();
  await ctx.db.patch(chat._id, { ...change, updatedAt: now });
  if (chat.matterId) await ctx.db.patch(chat.matterId, { lastActivityAt: now });
}

function withoutRunningSteps(content: Message["content"]): Message["content"] {
  if (typeof content === "string") return content;
  return content.map((block): Blocks[number] =>
    block.type === "tool_call" && block.status === "running" ? { ...block, status: "error" } : block,
  );
}

/** Puts somebody's question at the end of a chat; an empty or overlong one is refused. With the first one it has begun. */
import { chatTitle } from "../../../shared/chats/chat-title";
import type { Doc, Id } from "../../_generated/dataModel";
import type { MutationCtx } from "../../_generated/server";
import { invalid } from "../errors";
import { nameOfActor } from "../namesakes";
import { audit } from "../writeAudit";
import { refuseTooLong } from "./questionLength";
import { markOfGuest, nextOrder } from "./replies";
import { refuseMoreByGuests } from "./waitingQuestions";

type Message = Doc<"chatMessages">;

export async function storeQuestion(
  ctx: MutationCtx,
  chat: Doc<"chats">,
  user: Doc<"users">,
  content: string,
  more: Pick<Message, "model" | "queued">,
): Promise<Id<"chatMessages">> {
  if (!content.trim()) return invalid("The message is empty.");
  refuseTooLong(content);
  const { _id: chatId, matterId } = chat;
  const mark = await markOfGuest(ctx, chat);
  if (mark.byGuest && more.queued) await refuseMoreByGuests(ctx, chatId);
  // Whoever gave it no name still has to find it again.
  const title = chat.title || chatTitle(content.trim());
  if (!chat.title) await ctx.db.patch(chatId, { title });
  if (matterId && chat.preview === undefined) {
    await audit(ctx, { action: "chat.create", matterId, chatId, metadata: { title } });
  }
  return ctx.db.insert("chatMessages", {
    chatId,
    matterId,
    role: "user",
    status: "complete",
    content,
    orderAt: await nextOrder(ctx, chat._id),
    updatedAt: Date.now(),
    authorUserId: user._id,
    authorName: await nameOfActor(ctx, { actorUserId: user._id, organizationId: chat.organizationId }),
    ...mark,
    ...more,
  });
}

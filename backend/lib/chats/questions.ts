/** Puts somebody's question at the end of a chat; an empty or overlong one is refused. */
import type { Doc, Id } from "../../_generated/dataModel";
import type { MutationCtx } from "../../_generated/server";
import { invalid } from "../errors";
import { personName } from "../people";
import { refuseTooLong } from "./questionLength";
import { nextOrder } from "./replies";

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
  return ctx.db.insert("chatMessages", {
    chatId: chat._id,
    matterId: chat.matterId,
    role: "user",
    status: "complete",
    content,
    orderAt: await nextOrder(ctx, chat._id),
    updatedAt: Date.now(),
    authorUserId: user._id,
    authorName: personName(user),
    ...more,
  });
}

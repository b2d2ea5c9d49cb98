/** Goes on with an interrupted reply below the note that somebody put into it, as long as no other turn has begun. */
import type { Doc, Id } from "../../_generated/dataModel";
import type { MutationCtx, QueryCtx } from "../../_generated/server";
import { refuse } from "../errors";
import { newFilesRead } from "./filesRead";
import { closeReply, firstAfter, openReply, streamingReplies } from "./replies";
import { isLive } from "./signsOfLife";
import { keepWaiting, queuedMessages, takenIn } from "./waitingQuestions";

type Message = Doc<"chatMessages">;
/** What the interrupted reply holds by now, and the note that the turn goes on with. */
type SoFar = Partial<Pick<Message, "content" | "toolEvents" | "usage">> & { note?: string };

/** Ends the reply and opens another one below the note for the rest of the turn. */
export async function carryOn(
  ctx: MutationCtx,
  chat: Doc<"chats">,
  user: Doc<"users">,
  reply: Message,
  { note, ...soFar }: SoFar,
): Promise<Id<"chatMessages">> {
  // A window that was loaded anew asks again.
  const known = await firstAfter(ctx, reply, (q) => q.eq(q.field("continuesId"), reply._id));
  if (known) return known._id;
  const running = (await streamingReplies(ctx, chat._id)).filter((message) => message._id !== reply._id);
  if (running.some((message) => message.authorUserId !== user._id && isLive(message))) {
    return refuse("PRECONDITION_FAILED", "Somebody else is getting an answer in this chat.");
  }
  if (await isOvertaken(ctx, reply)) return reply._id;
  for (const message of running) await closeReply(ctx, message, { stopReason: "interrupted", isCutOff: true });
  if (reply.status === "streaming" || (soFar.content && reply.isCutOff)) {
    const filesRead = soFar.toolEvents && (await newFilesRead(ctx, reply, soFar.toolEvents));
    if (filesRead) await ctx.db.patch(reply._id, { filesRead });
    await closeReply(ctx, reply, { ...soFar, stopReason: "interrupted" });
  }
  // Between the firm and its guests each question waits for a turn with its writer's own rights.
  const queued = (await queuedMessages(ctx, chat._id)).filter(
    ({ authorUserId, byGuest }) => authorUserId === user._id || !(byGuest || reply.byGuest),
  );
  for (const message of note === undefined ? queued : takenIn(queued, note)) {
    await ctx.db.patch(message._id, { queued: undefined });
  }
  const { model, placeId } = reply;
  const continuedId = await openReply(ctx, chat, user._id, { model, placeId, continuesId: reply._id });
  await keepWaiting(ctx, chat._id);
  return continuedId;
}

/**
 * Its writer has asked something else since, in another window, and a chat has one turn at a time: the one that wrote
 * this reply is about to end. What was put into it still waits. A guest's reply is overtaken by anybody's: below what
 * the firm has asked since, it would seem to answer that.
 */
async function isOvertaken(ctx: QueryCtx, reply: Message): Promise<boolean> {
  // Only a reply that was opened for a turn says where it runs.
  const newer = await firstAfter(ctx, reply, (q) =>
    q.and(
      reply.byGuest === true || q.eq(q.field("authorUserId"), reply.authorUserId),
      q.neq(q.field("placeId"), undefined),
    ),
  );
  return newer !== null;
}

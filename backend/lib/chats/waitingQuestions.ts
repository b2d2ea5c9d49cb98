/** Questions and notes that wait in a chat until the assistant has time for them. */
import { getDocumentSize } from "convex/values";
import type { Doc, Id } from "../../_generated/dataModel";
import type { MutationCtx, QueryCtx } from "../../_generated/server";
import { invalid, refuse } from "../errors";
import { firstAfter, nextOrder } from "./replies";

type Message = Doc<"chatMessages">;

export async function queuedMessages(ctx: QueryCtx, id: Id<"chats">): Promise<Message[]> {
  const waiting = await ctx.db
    .query("chatMessages")
    .withIndex("by_chat_queued", (q) => q.eq("chatId", id).eq("queued", true))
    .collect();
  return waiting.sort((a, b) => a.orderAt - b.orderAt);
}

const MOST_BY_GUESTS = 100;
const MOST_BYTES_BY_GUESTS = 1_000_000;

/** Whoever asks in the chat moves all that waits there below the reply: more than one call can read would close it. */
export async function refuseMoreByGuests(ctx: QueryCtx, id: Id<"chats">): Promise<void> {
  const theirs = (await queuedMessages(ctx, id)).filter(({ byGuest }) => byGuest);
  const bytes = theirs.reduce((sum, message) => sum + getDocumentSize(message), 0);
  if (theirs.length >= MOST_BY_GUESTS || bytes > MOST_BYTES_BY_GUESTS)
    invalid("Too much waits here already. Write again once Tolvo has answered.");
}

/** Every window of its writer sees a waiting question, and each of them may come to ask it. */
export async function refuseAnswered(ctx: QueryCtx, id: Id<"chatMessages">): Promise<void> {
  const question = await ctx.db.get(id);
  if (!question || question.queued) return;
  const reply = await firstAfter(ctx, question, (q) => q.eq(q.field("role"), "assistant"));
  if (reply) refuse("PRECONDITION_FAILED", "This question has been asked already.");
}

/** Puts what still waits after a reply that has just begun: before it, it would look answered. */
export async function keepWaiting(ctx: MutationCtx, id: Id<"chats">): Promise<void> {
  for (const message of await queuedMessages(ctx, id)) {
    await ctx.db.patch(message._id, { orderAt: await nextOrder(ctx, id) });
  }
}

/** The queued messages whose words the assistant has been given, all in one note with an empty line between them. */
export function takenIn(queued: Message[], note: string): Message[] {
  let rest = `\n\n${note}\n\n`;
  return queued.filter(({ content }) => {
    const words = `\n\n${typeof content === "string" ? content.trim() : ""}\n\n`;
    const isTaken = rest.includes(words);
    rest = rest.replace(words, () => "\n\n");
    return isTaken;
  });
}

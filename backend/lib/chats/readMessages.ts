/**
 * How much of a chat one transaction may read. Its replies can be long and it may go on for years, so whoever needs all
 * of it reads from the newest message back, in as many steps as that takes.
 */
import { getDocumentSize } from "convex/values";
import type { Doc, Id } from "../../_generated/dataModel";
import type { QueryCtx } from "../../_generated/server";

const MIB = 2 ** 20;
/** No stored row is larger. */
const LARGEST_ROW = MIB;
/** A transaction may read 16 MiB; its other rows need some of that, too. */
const MOST_TO_READ = 12 * MIB;
/** For those who change what they read: each change reads its row once more, and a new summary reads the rest. */
export const MOST_TO_CHANGE = 4 * MIB;
/** An answer may list 8,192 rows. */
const MOST_ROWS = 4000;

type Part = { messages: Doc<"chatMessages">[]; isDone: boolean };

/** The newest messages with an order in this range, the newest first; `isDone` unless older ones are left in it. */
export async function newestMessages(
  ctx: QueryCtx,
  chatId: Id<"chats">,
  { from = 0, before = Infinity, bytes = MOST_TO_READ, count = MOST_ROWS } = {},
): Promise<Part> {
  const messages: Part["messages"] = [];
  for (let room = bytes; room >= LARGEST_ROW && messages.length < count; ) {
    const last = messages.at(-1)?.orderAt ?? before;
    const fitting = Math.min(Math.floor(room / LARGEST_ROW), count - messages.length);
    const found = await ctx.db
      .query("chatMessages")
      .withIndex("by_chat", (q) => q.eq("chatId", chatId).gte("orderAt", from).lt("orderAt", last))
      .order("desc")
      .take(fitting);
    messages.push(...found);
    if (found.length < fitting) return { messages, isDone: true };
    room -= found.reduce((sum, message) => sum + getDocumentSize(message), 0);
  }
  return { messages, isDone: false };
}

/** The order of the oldest message that was read: the next step goes on before it. */
export const oldestOrder = ({ messages }: Part): number => messages.at(-1)?.orderAt ?? 0;

/** What a chat has brought so far, for lists: its state, its drafts, and the files that were read. */
import { internal } from "../../_generated/api";
import type { Doc, Id } from "../../_generated/dataModel";
import type { MutationCtx, QueryCtx } from "../../_generated/server";
import { MOST_TO_CHANGE, newestMessages, oldestOrder } from "./readMessages";

type Message = Doc<"chatMessages">;
export type Summary = Pick<Doc<"chatSummaries">, "state" | "part" | "drafts" | "filesRead">;

const EMPTY: Summary = { state: "idle", drafts: [], filesRead: [] };
/** Lists show many chats at once. Of one that came without a summary they read no more than this. */
const GLANCE_BYTES = 2 ** 21;
const CUT_SHORT = /^(budget_|loop_detected|contract_incomplete|stream_died)/;

/** Whether something ended the reply before it was done; not somebody who stopped it. */
export const wasCutShort = ({ status, stopReason = "" }: Pick<Message, "status" | "stopReason">): boolean =>
  status === "error" || CUT_SHORT.test(stopReason);

export async function summaryOf(ctx: QueryCtx, chatId: Id<"chats">): Promise<Summary> {
  const row = await findRow(ctx, chatId);
  return row ?? summarise((await newestMessages(ctx, chatId, { bytes: GLANCE_BYTES })).messages);
}

/** Takes in what a reply has brought. Called at every streamed change, so it writes only when something is new. */
export async function noteSummary(
  ctx: MutationCtx,
  chat: Doc<"chats">,
  { reply, state }: { reply?: Message; state?: "working" },
): Promise<void> {
  const row = (await findRow(ctx, chat._id)) ?? (await renewSummary(ctx, chat));
  const before = row ?? EMPTY;
  const after = reply ? withReply(before, reply) : { ...before, state: state ?? before.state, part: undefined };
  await store(ctx, chat, row, after);
}

/** Starts over from the messages that are left: from the newest at once, from those of a long chat in steps. */
export async function renewSummary(ctx: MutationCtx, chat: Doc<"chats">): Promise<Doc<"chatSummaries"> | null> {
  const newest = await newestMessages(ctx, chat._id, { bytes: MOST_TO_CHANGE });
  await store(ctx, chat, await findRow(ctx, chat._id), summarise(newest.messages));
  if (!newest.isDone) await goOn(ctx, chat._id, oldestOrder(newest));
  return findRow(ctx, chat._id);
}

const goOn = (ctx: MutationCtx, chatId: Id<"chats">, before: number) =>
  ctx.scheduler.runAfter(0, internal.chats.summariseEarlier, { chatId, before });

/** Adds what the messages before that place have brought. */
export async function addEarlier(ctx: MutationCtx, chatId: Id<"chats">, before: number): Promise<void> {
  const chat = await ctx.db.get(chatId);
  const row = await findRow(ctx, chatId);
  if (!chat || !row) return;
  const earlier = await newestMessages(ctx, chatId, { before });
  const { drafts, filesRead } = summarise(earlier.messages);
  await store(ctx, chat, row, {
    state: row.state,
    part: row.part,
    drafts: merged(drafts, row.drafts, ({ path }) => path),
    filesRead: merged(filesRead, row.filesRead, ({ documentId }) => documentId),
  });
  if (!earlier.isDone) await goOn(ctx, chatId, oldestOrder(earlier));
}

export async function removeSummary(ctx: MutationCtx, chatId: Id<"chats">): Promise<void> {
  const row = await findRow(ctx, chatId);
  if (row) await ctx.db.delete(row._id);
}

function findRow(ctx: QueryCtx, chatId: Id<"chats">): Promise<Doc<"chatSummaries"> | null> {
  return ctx.db
    .query("chatSummaries")
    .withIndex("by_chat", (q) => q.eq("chatId", chatId))
    .first();
}

async function store(ctx: MutationCtx, chat: Doc<"chats">, row: Doc<"chatSummaries"> | null, summary: Summary) {
  const { state, part, drafts, filesRead } = summary;
  if (!row) {
    await ctx.db.insert("chatSummaries", { chatId: chat._id, matterId: chat.matterId, state, part, drafts, filesRead });
    return;
  }
  const isSame =
    row.state === state &&
    row.part === part &&
    row.filesRead.length === filesRead.length &&
    JSON.stringify(row.drafts) === JSON.stringify(drafts);
  if (!isSame) await ctx.db.patch(row._id, { state, part, drafts, filesRead });
}

/** Of messages with the newest first. */
const summarise = (messages: readonly Message[]): Summary =>
  messages.filter((message) => message.role === "assistant").reduceRight(withReply, EMPTY);

/** Each once, in the order in which it first came, as it was last. */
const merged = <Item>(earlier: readonly Item[], later: readonly Item[], keyOf: (item: Item) => string): Item[] => [
  ...new Map([...earlier, ...later].map((item) => [keyOf(item), item])).values(),
];

function withReply(summary: Summary, reply: Message): Summary {
  const blocks = typeof reply.content === "string" ? [] : reply.content;
  const written = blocks.flatMap((block) =>
    block.type === "document" ? [{ path: block.path, filename: block.filename }] : [],
  );
  return {
    ...stateOf(reply, written.length > 0),
    drafts: merged(summary.drafts, written, ({ path }) => path),
    filesRead: merged(summary.filesRead, reply.filesRead ?? [], ({ documentId }) => documentId),
  };
}

function stateOf(reply: Message, hasDraft: boolean): Pick<Summary, "state" | "part"> {
  if (reply.status === "streaming") return { state: "working", part: reply.chainIndex };
  if (wasCutShort(reply)) return { state: "stopped" };
  return { state: hasDraft ? "drafted" : "idle" };
}

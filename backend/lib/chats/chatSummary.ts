/** What a chat has brought so far, for lists: its state, its drafts, and the files that were read. */
import type { Doc, Id } from "../../_generated/dataModel";
import type { MutationCtx, QueryCtx } from "../../_generated/server";

type Message = Doc<"chatMessages">;
export type Summary = Pick<Doc<"chatSummaries">, "state" | "part" | "drafts" | "filesRead">;

const EMPTY: Summary = { state: "idle", drafts: [], filesRead: [] };
/** A chat that came without its summary may be longer than one step can read. */
const MAX_MESSAGES = 1000;
const CUT_SHORT = /^(budget_|loop_detected|contract_incomplete|stream_died)/;

export async function summaryOf(ctx: QueryCtx, chatId: Id<"chats">): Promise<Summary> {
  return (await findRow(ctx, chatId)) ?? (await summarise(ctx, chatId));
}

/** Takes in what a reply has brought. Called at every streamed change, so it writes only when something is new. */
export async function noteSummary(
  ctx: MutationCtx,
  chat: Doc<"chats">,
  { reply, state }: { reply?: Message; state?: "working" },
): Promise<void> {
  const row = await findRow(ctx, chat._id);
  const before = row ?? (await summarise(ctx, chat._id));
  const after = reply ? withReply(before, reply) : { ...before, state: state ?? before.state, part: undefined };
  await store(ctx, chat, row, after);
}

/** Starts over from the messages that are left. */
export async function renewSummary(ctx: MutationCtx, chat: Doc<"chats">): Promise<void> {
  await store(ctx, chat, await findRow(ctx, chat._id), await summarise(ctx, chat._id));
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

async function summarise(ctx: QueryCtx, chatId: Id<"chats">): Promise<Summary> {
  const messages = await ctx.db
    .query("chatMessages")
    .withIndex("by_chat", (q) => q.eq("chatId", chatId))
    .order("desc")
    .take(MAX_MESSAGES);
  return messages
    .reverse()
    .filter((message) => message.role === "assistant")
    .reduce(withReply, EMPTY);
}

function withReply(summary: Summary, reply: Message): Summary {
  const drafts = new Map(summary.drafts.map((draft) => [draft.path, draft]));
  const blocks = typeof reply.content === "string" ? [] : reply.content;
  const written = blocks.flatMap((block) =>
    block.type === "document" ? [{ path: block.path, filename: block.filename }] : [],
  );
  for (const draft of written) drafts.set(draft.path, draft);
  const read = new Map([...summary.filesRead, ...(reply.filesRead ?? [])].map((file) => [file.documentId, file]));
  return {
    ...stateOf(reply, written.length > 0),
    drafts: [...drafts.values()],
    filesRead: [...read.values()],
  };
}

function stateOf(reply: Message, hasDraft: boolean): Pick<Summary, "state" | "part"> {
  if (reply.status === "streaming") return { state: "working", part: reply.chainIndex };
  if (reply.status === "error" || CUT_SHORT.test(reply.stopReason ?? "")) return { state: "stopped" };
  return { state: hasDraft ? "drafted" : "idle" };
}

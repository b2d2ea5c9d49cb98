import { counted } from "../../../shared/counted";
import { shorten } from "../../../shared/cut-text";
import { reviewItemText } from "../../../shared/review-items";
import type { Doc, Id } from "../../_generated/dataModel";
import type { MutationCtx, QueryCtx } from "../../_generated/server";
import { findGenerated } from "../documentRecords";

type Message = Doc<"chatMessages">;

const NOTE = "delivery_gate_note";
const LATEST = 20;
const MATCH_CHARS = 200;

/** Says below a reply which places of its papers need a lawyer's eye; written anew when a paper has changed. */
export async function noteReview(ctx: MutationCtx, reply: Message): Promise<void> {
  await writeNote(ctx, reply);
  const paths = pathsOf(reply.content);
  if (paths.length === 0) return;
  // What an earlier reply was noted for may be mended by this one.
  for (const earlier of await latestOf(ctx, reply.chatId)) {
    const isSamePaper = pathsOf(earlier.content).some((path) => paths.includes(path));
    if (isSamePaper && earlier.orderAt < reply.orderAt) await writeNote(ctx, earlier, true);
  }
}

async function writeNote(ctx: MutationCtx, reply: Message, isOnlyKnown = false): Promise<void> {
  const { matterId, chatId, content } = reply;
  if (!matterId || reply.status !== "complete") return;
  const papers = await Promise.all(pathsOf(content).map((path) => findGenerated(ctx, matterId, path)));
  const text = papers.flatMap((paper) => noteOn(paper) ?? []).join("\n\n");
  const following = await ctx.db
    .query("chatMessages")
    .withIndex("by_chat", (q) => q.eq("chatId", chatId).gt("orderAt", reply.orderAt))
    .take(LATEST);
  // Behind the next question or reply stands the note of another one.
  const next = following.find(({ stopReason, authorUserId }) => stopReason === NOTE || authorUserId);
  const known = next?.stopReason === NOTE ? next : undefined;
  if (!text) return known && ctx.db.delete(known._id);
  if (!known && isOnlyKnown) return;
  const note = { content: [{ type: "text" as const, text }], updatedAt: Date.now() };
  if (known) return ctx.db.patch(known._id, note);
  await ctx.db.insert("chatMessages", {
    chatId,
    matterId,
    role: "assistant",
    status: "complete",
    stopReason: NOTE,
    ...note,
    orderAt: await orderAfter(ctx, reply),
  });
}

/** A paper that came in after its reply had ended; of a reply that still runs the end takes care. */
export async function noteReviewOfPaper(ctx: MutationCtx, chatId: Id<"chats">, path: string): Promise<void> {
  const latest = await latestOf(ctx, chatId);
  const reply = latest.find(({ content }) => pathsOf(content).includes(path));
  if (reply) await noteReview(ctx, reply);
}

const latestOf = (ctx: QueryCtx, chatId: Id<"chats">): Promise<Message[]> =>
  ctx.db
    .query("chatMessages")
    .withIndex("by_chat", (q) => q.eq("chatId", chatId))
    .order("desc")
    .take(LATEST);

/** A place between the message and the one that follows it. */
export async function orderAfter(ctx: QueryCtx, message: Message): Promise<number> {
  const next = await ctx.db
    .query("chatMessages")
    .withIndex("by_chat", (q) => q.eq("chatId", message.chatId).gt("orderAt", message.orderAt))
    .first();
  return next ? (message.orderAt + next.orderAt) / 2 : message.orderAt + 1;
}

const pathsOf = (content: Message["content"]): string[] =>
  typeof content === "string"
    ? []
    : [...new Set(content.flatMap((block) => (block.type === "document" ? [block.path] : [])))];

function noteOn(paper: Awaited<ReturnType<typeof findGenerated>>): string | undefined {
  // In the order of the paper, as it is read and mended.
  const items = (paper?.reviewFlags?.items ?? []).toSorted((a, b) => a.unit - b.unit);
  if (!paper || paper.status === "deleted" || items.length === 0) return undefined;
  const count = counted(items.length, "item");
  const lines = items.map(({ pattern, match, unit, unitKind }) => {
    const words = match.replace(/\s+/g, " ").trim();
    const shown = shorten(words, MATCH_CHARS);
    return `- ${unit > 0 ? `${unitKind} ${unit} · ` : ""}${reviewItemText(pattern, shown)}`;
  });
  return [`⚠ **${paper.filename}** was delivered with ${count} needing attorney review:`, ...lines].join("\n");
}

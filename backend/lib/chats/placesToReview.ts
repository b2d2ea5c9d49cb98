import { reviewItemText } from "../../../shared/documents/review-items";
import { NO_FORMAT_RULES, tellsOfMissingRules } from "../../../shared/legal/court-rules/missing-rules";
import { counted } from "../../../shared/text/counted";
import { shorten } from "../../../shared/text/cut-text";
import type { Doc, Id } from "../../_generated/dataModel";
import type { MutationCtx, QueryCtx } from "../../_generated/server";
import { findGenerated } from "../documents/documentRecords";

type Message = Doc<"chatMessages">;

const NOTE = "delivery_gate_note";
const LATEST = 20;
const MATCH_CHARS = 200;

/**
 * Says below a reply which places of its papers need a lawyer's eye; written anew when a paper has changed. Each paper is
 * spoken of once in a chat: below the last reply that wrote it.
 */
export async function noteReview(ctx: MutationCtx, reply: Message): Promise<void> {
  const paths = pathsOf(reply);
  for (const earlier of paths.length > 0 ? await latestOf(ctx, reply.chatId) : []) {
    const isSamePaper = pathsOf(earlier).some((path) => paths.includes(path));
    if (isSamePaper && earlier.orderAt < reply.orderAt) await writeNote(ctx, earlier, true);
  }
  await writeNote(ctx, reply);
}

async function writeNote(ctx: MutationCtx, reply: Message, isOnlyKnown = false): Promise<void> {
  const { matterId, chatId, content } = reply;
  if (!matterId || reply.status !== "complete") return;
  const following = await ctx.db
    .query("chatMessages")
    .withIndex("by_chat", (q) => q.eq("chatId", chatId).gt("orderAt", reply.orderAt))
    .take(LATEST);
  // A reply that failed has no note of its own, and says nothing of the paper.
  const writtenSince = new Set(following.filter(({ status }) => status !== "error").flatMap(pathsOf));
  const own = pathsOf(reply).filter((path) => !writtenSince.has(path));
  const papers = await Promise.all(own.map((path) => findGenerated(ctx, matterId, path)));
  const earlier = (await latestOf(ctx, chatId)).filter((row) => row.orderAt < reply.orderAt);
  const notes = earlier.filter(({ stopReason }) => stopReason === NOTE);
  const said = {
    inNotes: JSON.stringify(notes.map((note) => note.content)),
    inReplies: JSON.stringify([content, ...earlier.map((message) => message.content)]),
  };
  const text = noteOn(papers, said);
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
  const reply = latest.find((message) => pathsOf(message).includes(path));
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

/** The papers that a reply has written. Those of the firm a guest's never has, whatever their computer says. */
const pathsOf = ({ content, byGuest }: Message): string[] =>
  typeof content === "string" || byGuest
    ? []
    : [...new Set(content.flatMap((block) => (block.type === "document" ? [block.path] : [])))];

/** The court's own rules are known or not, whatever is written for it: said once, that is enough. */
const OF_COURT = "court_format_unverified";
/** What is left to be filled in, such as "[DATE]". The reply is asked to name it. */
const BLANK = "blank";

type Said = { inNotes: string; inReplies: string };
/** A line of the note, and the papers that it holds for: one several times if it holds for several of its places. */
type Remark = { line: string; files: string[] };

/** What several papers share is said of all of them together. */
function noteOn(papers: readonly Awaited<ReturnType<typeof findGenerated>>[], said: Said): string {
  const linesOf = new Map<string, string[]>();
  for (const { line, files } of remarksOn(papers, said)) {
    const distinct = [...new Set(files)];
    const names = listed(distinct.map((name) => `**${name}**`));
    linesOf.set(names, [...(linesOf.get(names) ?? []), ...(distinct.length === 1 ? files.map(() => line) : [line])]);
  }
  return [...linesOf]
    .map(([names, lines]) => {
      const were = names.includes("** and **") ? "were" : "was";
      return [
        `⚠ ${names} ${were} delivered with ${counted(lines.length, "item")} needing attorney review:`,
        ...lines,
      ].join("\n");
    })
    .join("\n\n");
}

function remarksOn(papers: readonly Awaited<ReturnType<typeof findGenerated>>[], said: Said): Iterable<Remark> {
  const remarks = new Map<string, Remark>();
  for (const paper of papers) {
    if (!paper || paper.status === "deleted") continue;
    // In the order of the paper, as it is read and mended.
    for (const item of (paper.reviewFlags?.items ?? []).toSorted((a, b) => a.unit - b.unit)) {
      const { pattern, match, unit, unitKind } = item;
      const text = reviewItemText(pattern, shorten(match.replace(/\s+/g, " ").trim(), MATCH_CHARS));
      if (isSaid(item, text, said)) continue;
      const line = `- ${unit > 0 ? `${unitKind} ${unit} · ` : ""}${text}`;
      // Places are each paper's own.
      const key = unit > 0 ? JSON.stringify([line, paper.filename]) : line;
      const { files } = remarks.get(key) ?? { files: [] };
      remarks.set(key, { line, files: [...files, paper.filename] });
    }
  }
  return remarks.values();
}

function isSaid({ pattern, match }: { pattern: string; match: string }, text: string, said: Said): boolean {
  if (pattern === OF_COURT && said.inNotes.includes(JSON.stringify(text).slice(1, -1))) return true;
  if (match === NO_FORMAT_RULES && tellsOfMissingRules(said.inReplies)) return true;
  return pattern === BLANK && said.inReplies.includes(match);
}

const listed = (names: readonly string[]): string =>
  names.length > 1 ? `${names.slice(0, -1).join(", ")} and ${names.at(-1)}` : names.join("");

/** Notes that the checks of a delivered file leave in the chat it came from. */
import { counted } from "../../../shared/text/counted";
import { shorten } from "../../../shared/text/cut-text";
import type { Doc } from "../../_generated/dataModel";
import type { MutationCtx } from "../../_generated/server";
import { isGuest } from "../../access";
import { findUser } from "../caller";
import { orderAfter } from "./placesToReview";
import { nextOrder, touchChat } from "./replies";

type Message = Doc<"chatMessages">;

const NOTE_CHATS = 50;

/**
 * Puts the note below the reply that ended nearest to the moment, in whichever of the matter's chats that was. The firm
 * relies on what stands there: an outsider's computer has a say only below a reply that they got themselves.
 */
export async function appendNote(
  ctx: MutationCtx,
  matter: Doc<"projects">,
  stopReason: string,
  text: string,
  anchorMs: number | undefined,
): Promise<void> {
  const matterId = matter._id;
  const checkedByUserId = (await findUser(ctx))?._id;
  const byGuest = await isGuest(ctx, matter);
  const chats = await ctx.db
    .query("chats")
    .withIndex("by_matter", (q) => q.eq("matterId", matterId))
    .order("desc")
    .take(anchorMs === undefined ? 1 : NOTE_CHATS);
  const replies = await Promise.all(
    chats.map((chat) =>
      ctx.db
        .query("chatMessages")
        .withIndex("by_chat", (q) => q.eq("chatId", chat._id))
        .order("desc")
        .filter((q) =>
          q.and(
            q.eq(q.field("role"), "assistant"),
            q.neq(q.field("status"), "streaming"),
            // Other notes bear nobody's name.
            !byGuest || q.neq(q.field("authorUserId"), undefined),
          ),
        )
        .first(),
    ),
  );
  const distance = (message: Message) => Math.abs(message.updatedAt - (anchorMs ?? message.updatedAt));
  const nearest = replies.filter((row) => row !== null).sort((a, b) => distance(a) - distance(b))[0];
  if (byGuest && nearest?.authorUserId !== checkedByUserId) return;
  const chat = nearest ? await ctx.db.get(nearest.chatId) : chats[0];
  if (!chat) return;
  await ctx.db.insert("chatMessages", {
    chatId: chat._id,
    matterId,
    role: "assistant",
    status: "complete",
    content: [{ type: "text", text }],
    stopReason,
    checkedByUserId,
    ...(byGuest && { byGuest }),
    orderAt: nearest ? await orderAfter(ctx, nearest) : await nextOrder(ctx, chat._id),
    updatedAt: Date.now(),
  });
  await touchChat(ctx, chat);
}

/** With `filled`, the authorities that came into the paper, the places still open are told where the paper is. */
export function citationNote(filename: string, before: number, remaining: string[], filled: string[]): string {
  const resolved = Math.max(before - remaining.length, 0);
  const lead = `**${filename}** — the follow-up citation check resolved ${resolved} of ${counted(before, "citation placeholder")}`;
  if (filled.length > 0) {
    return [`✓ ${lead}. It read and filled in:`, ...filled.map((citation) => `- ${citation}`)].join("\n");
  }
  if (remaining.length === 0) return `✓ ${lead}.`;
  // A note in this form has its places linked to the document.
  const open = `${counted(remaining.length, "item")} still needing attorney review:`;
  return [`⚠ ${lead}, ${open}`, ...remaining.map((line) => `- ${line}`)].join("\n");
}

/** Each gap is what a paper of its kind has to have, with " — " and what is wrong in this one, where somebody said so. */
export function coverageNote(filename: string, gaps: string[]): string {
  const list = gaps.map((gap) => `- ${shorten(gap.replace(/^.+? — (?=\S)/, ""), 300)}`).join("\n");
  return `Before **${filename}** goes out, see to this:\n\n${list}`;
}

/** Puts a whole chat, or one answer with its question, into the matter's drafts. */
import { v } from "convex/values";
import { cutText } from "../shared/text/cut-text";
import { internal } from "./_generated/api";
import type { Doc, Id } from "./_generated/dataModel";
import { action, internalQuery, type QueryCtx } from "./_generated/server";
import { findRecord } from "./access";
import { wasCutShort } from "./lib/chats/chatSummary";
import { newestMessages, oldestOrder } from "./lib/chats/readMessages";
import { fileNameFrom, savePaper } from "./lib/drafts/writeIntoDrafts";
import { invalid, notFound } from "./lib/errors";
import { momentOf } from "./lib/firm/firmDays";
import { markdownParagraphs } from "./lib/word/markdownPaper";
import type { Paragraph } from "./lib/word/wordFile";

/**
 * Bounds a title that is taken from a question, which also becomes the name of the file.
 */
const TITLE_CHARS = 80;
/** So the user or the model's provider has ended a reply: that is only a part, too. */
const STOPPED = ["User aborted", "Stopped by user", "model_refused"];

type Transcript = {
  matterId: Id<"projects">;
  title: string;
  timeZone?: string;
  messages: { by: string; at: number; text: string; isReply: boolean }[];
  /** Where to go on, when the chat was too long for one call. */
  before?: number;
};

const args = { chatId: v.id("chats"), messageId: v.optional(v.id("chatMessages")) };

export const saveTranscript = action({
  args,
  handler: async (ctx, request): Promise<{ title: string }> => {
    // The first call reads the newest part, and each further one what lies before it. Unshift puts
    // older parts in front, so the joined list runs from the oldest message to the newest. For a
    // single answer read sets no before, and the loop doesn't run.
    let part = await ctx.runQuery(internal.chatExport.read, request);
    if (!part) return notFound("This chat is no longer there.");
    // Taken from the first part, because part is assigned anew in the loop.
    const { matterId, title, timeZone } = part;
    const parts = [part.messages];
    // Compared with undefined because a position of 0 would be a valid one.
    while (part?.before !== undefined) {
      part = await ctx.runQuery(internal.chatExport.read, { ...request, before: part.before });
      // Each part is read in a transaction of its own, so the chat may vanish between two. Half a
      // chat is not saved.
      if (!part) return notFound("This chat was deleted while it was being saved.");
      parts.unshift(part.messages);
    }
    const messages = parts.flat();
    // Asked only after all parts are joined, since a part may be empty once messages without text
    // are left out.
    if (messages.length === 0) return invalid("There is nothing to save in this chat yet.");
    const paragraphs: Paragraph[] = [
      { text: title, style: "title" },
      ...messages.flatMap(({ by, at, text, isReply }): Paragraph[] => [
        { text: `${by}, ${momentOf(at, timeZone)}`, bold: true },
        ...(isReply ? markdownParagraphs(text) : [{ text }]),
      ]),
    ];
    await savePaper(ctx, { matterId, filename: `${fileNameFrom(title)}.docx`, paragraphs, by: "person" });
    return { title };
  },
});

export const read = internalQuery({
  args: { ...args, before: v.optional(v.number()) },
  handler: async (ctx, { chatId, messageId, before }): Promise<Transcript | null> => {
    // Asks for the right to write, because the transcript is put into the matter.
    const chat = await findRecord(ctx, "write", "chats", chatId);
    if (!chat) return null;
    if (!chat.matterId) return invalid("This chat belongs to no matter, so there is no place to save it.");
    // An answer with its question is complete at once, so it is marked as done like a last part.
    const part = messageId
      ? { messages: await answerWithQuestion(ctx, chat._id, messageId), isDone: true }
      : await newestMessages(ctx, chat._id, { before });
    // Both ways give the newest message first; the paper reads from the oldest.
    const chosen = part.messages.toReversed();
    const question = chosen.find((message) => message.role === "user");
    // A single answer is called after its question. If that has no words, or isn't there, the
    // chat's title is used, then "Chat".
    const title = (messageId && question && firstWords(messageText(question))) || chat.title || "Chat";
    const messages = chosen
      .map((message) => ({
        by: message.role === "assistant" ? "Tolvo" : (message.authorName ?? ""),
        at: message._creationTime,
        text: messageText(message),
        isReply: message.role === "assistant",
      }))
      .filter(({ text }) => text.trim() !== "");
    const matter = await ctx.db.get(chat.matterId);
    const timeZone = (matter && (await ctx.db.get(matter.organizationId)))?.timeZone;
    // Taken from the part as it was read, not from the filtered messages, so a part without any
    // text still leads on to older ones.
    const more = part.isDone ? undefined : oldestOrder(part);
    return { matterId: chat.matterId, title, timeZone, messages, before: more };
  },
});

async function answerWithQuestion(ctx: QueryCtx, chatId: Id<"chats">, messageId: Id<"chatMessages">) {
  const answer = await ctx.db.get(messageId);
  // Access was checked for the chat alone, so a message of another chat must not pass. The empty
  // list ends in "nothing to save".
  if (answer?.chatId !== chatId) return [];
  // The nearest question above the answer: of the user's messages with a smaller orderAt, the one
  // with the largest.
  const question = await ctx.db
    .query("chatMessages")
    .withIndex("by_chat", (q) => q.eq("chatId", chatId).lt("orderAt", answer.orderAt))
    .order("desc")
    .filter((q) => q.eq(q.field("role"), "user"))
    .first();
  return question ? [answer, question] : [answer];
}

/**
 * Line breaks and runs of spaces become one space before cutting, so they don't use up the 80
 * characters.
 */
const firstWords = (text: string): string => cutText(text.replace(/\s+/g, " ").trim(), TITLE_CHARS).trimEnd();

function messageText(message: Doc<"chatMessages">): string {
  const { content, stopReason = "" } = message;
  if (typeof content === "string") return content;
  const texts = content.flatMap((block) => (block.type === "text" ? [block.text] : []));
  // A stopped reply without any text gets no remark. It stays empty and read leaves it out, where
  // the remark alone would have kept it in.
  const isPart = texts.length > 0 && (wasCutShort(message) || STOPPED.includes(stopReason));
  return [...texts, ...(isPart ? ["*This answer was stopped before it was finished.*"] : [])].join("\n\n");
}

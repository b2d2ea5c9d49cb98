import { v } from "convex/values";
import { cutText } from "../shared/cut-text";
import { internal } from "./_generated/api";
import type { Doc, Id } from "./_generated/dataModel";
import { action, internalQuery, type QueryCtx } from "./_generated/server";
import { findRecord } from "./access";
import { invalid, notFound } from "./lib/errors";
import { markdownParagraphs } from "./lib/word/markdownPaper";
import type { Paragraph } from "./lib/word/wordFile";
import { fileNameFrom, savePaper } from "./lib/writeIntoDrafts";

const TITLE_CHARS = 80;

type Transcript = {
  matterId: Id<"projects">;
  title: string;
  messages: { by: string; at: number; text: string; isReply: boolean }[];
};

const args = { chatId: v.id("chats"), messageId: v.optional(v.id("chatMessages")) };

/** Puts a whole chat, or one answer with its question, into the matter's drafts. */
export const saveTranscript = action({
  args,
  handler: async (ctx, request): Promise<{ title: string }> => {
    const transcript = await ctx.runQuery(internal.chatExport.read, request);
    if (!transcript) return notFound("This chat is no longer there.");
    if (transcript.messages.length === 0) return invalid("There is nothing to save in this chat yet.");
    const { matterId, title, messages } = transcript;
    const paragraphs: Paragraph[] = [
      { text: title, style: "title" },
      ...messages.flatMap(({ by, at, text, isReply }): Paragraph[] => [
        { text: `${by}, ${new Date(at).toISOString().slice(0, 16).replace("T", " ")} UTC`, bold: true },
        ...(isReply ? markdownParagraphs(text) : [{ text }]),
      ]),
    ];
    await savePaper(ctx, { matterId, filename: `${fileNameFrom(title)}.docx`, paragraphs, by: "person" });
    return { title };
  },
});

export const read = internalQuery({
  args,
  handler: async (ctx, { chatId, messageId }): Promise<Transcript | null> => {
    const chat = await findRecord(ctx, "write", "chats", chatId);
    if (!chat) return null;
    if (!chat.matterId) return invalid("This chat belongs to no matter, so there is no place to save it.");
    const chosen = messageId
      ? await answerWithQuestion(ctx, chat._id, messageId)
      : await ctx.db
          .query("chatMessages")
          .withIndex("by_chat", (q) => q.eq("chatId", chat._id))
          .collect();
    const question = chosen.find((message) => message.role === "user");
    const title = (messageId && question && firstWords(textOf(question))) || chat.title || "Chat";
    const messages = chosen
      .map((message) => ({
        by: message.role === "assistant" ? "Tolvo" : (message.authorName ?? ""),
        at: message._creationTime,
        text: textOf(message),
        isReply: message.role === "assistant",
      }))
      .filter(({ text }) => text.trim() !== "");
    return { matterId: chat.matterId, title, messages };
  },
});

async function answerWithQuestion(ctx: QueryCtx, chatId: Id<"chats">, messageId: Id<"chatMessages">) {
  const answer = await ctx.db.get(messageId);
  if (answer?.chatId !== chatId) return [];
  const question = await ctx.db
    .query("chatMessages")
    .withIndex("by_chat", (q) => q.eq("chatId", chatId).lt("orderAt", answer.orderAt))
    .order("desc")
    .filter((q) => q.eq(q.field("role"), "user"))
    .first();
  return question ? [question, answer] : [answer];
}

const firstWords = (text: string): string => cutText(text.replace(/\s+/g, " ").trim(), TITLE_CHARS).trimEnd();

function textOf({ content }: Doc<"chatMessages">): string {
  if (typeof content === "string") return content;
  return content.flatMap((block) => (block.type === "text" ? [block.text] : [])).join("\n\n");
}

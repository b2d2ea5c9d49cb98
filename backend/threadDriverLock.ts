/*
 * Tells those who may read a chat whether a turn holds it, whose turn that is, and whether it is
 * the caller's own.
 */
import { v } from "convex/values";
import { query } from "./_generated/server";
import { currentUser, findRecord } from "./access";
import { nameOfUser } from "./lib/people";

/** Whose turn runs in the chat. */
export const getForChat = query({
  args: { chatId: v.string() },
  handler: async (ctx, { chatId }) => {
    const chat = await findRecord(ctx, "read", "chats", chatId);
    if (!chat) return null;
    if (!chat.driver) return { held: false, isMine: false };
    // Without a signed-in user the right side is undefined, so isMine is false.
    const isMine = chat.driver.userId === (await currentUser(ctx))?._id;
    return { held: true, isMine, heldByName: await nameOfUser(ctx, chat.driver.userId) };
  },
});

/**
 * A matter's and a desk's chats: who may open, rename, archive and delete them, and how questions and replies get into
 * them.
 */
import { paginationOptsValidator } from "convex/server";
import { v } from "convex/values";
import { cutText } from "../shared/text/cut-text";
import { RELATED_MATTERS_DIR } from "../shared/workspace-paths";
import { internal } from "./_generated/api";
import type { Doc, Id } from "./_generated/dataModel";
import {
  internalMutation,
  type MutationCtx,
  mutation as mutationOfAnySize,
  type QueryCtx,
  query,
} from "./_generated/server";
import { currentUser, findOrg, findRecord, forbid, isGuest, requireOrg, requireRecord, requireUser } from "./access";
import { carryOn } from "./lib/chats/carryOn";
import { previewOf } from "./lib/chats/chatPreview";
import { chatsOfMatter, isOwnChat, mayDeleteChat, toChatRows } from "./lib/chats/chatRows";
import { addEarlier, noteSummary, renewSummary, summaryOf } from "./lib/chats/chatSummary";
import { appendNote, citationNote, coverageNote } from "./lib/chats/checkNotes";
import { findFilesRead, newFilesRead, pathsRead } from "./lib/chats/filesRead";
import { takePlace } from "./lib/chats/oneWorkPlace";
import { orderAfter } from "./lib/chats/placesToReview";
import { storeQuestion } from "./lib/chats/questions";
import { newestMessages } from "./lib/chats/readMessages";
import { eraseChat, removeNewest } from "./lib/chats/removeMessages";
import {
  closeIfSilent,
  closeReply,
  firstAfter,
  newestMessage,
  nextOrder,
  openReply,
  streamingReplies,
  touchChat,
} from "./lib/chats/replies";
import { freeForTurn, lockMatter, refuseWhileDriven } from "./lib/chats/turnStart";
import { keepWaiting, refuseAnswered } from "./lib/chats/waitingQuestions";
import { invalid, notFound, refuse } from "./lib/errors";
import { toggleFavorite as toggleStar } from "./lib/favorites";
import { mutation } from "./lib/mutation";
import { sayIn } from "./lib/ownWords";
import { audit } from "./lib/writeAudit";
import { contentBlock, messageStatus, toolEvent, turnUsage } from "./schema/chats";
import { maybeFlag, maybeNumber, maybeText, texts, workPlace } from "./schema/fields";

type Message = Doc<"chatMessages">;

const MAX_TITLE_LENGTH = 200;
const MAX_TAIL = 40;
/** Of long messages a page holds fewer, and comes sooner. */
const MOST_IN_PAGE = 2 ** 22;
const SHOWN_FILES_READ = 10;

// Lists

export const listChats = query({
  args: { matterId: v.string() },
  handler: async (ctx, { matterId }) => {
    const chats = await chatsOfMatter(ctx, matterId);
    return toChatRows(
      ctx,
      chats.filter((chat) => chat.archivedAt === undefined),
    );
  },
});

export const listArchivedChats = query({
  args: { matterId: v.string() },
  handler: async (ctx, { matterId }) => {
    const chats = await chatsOfMatter(ctx, matterId);
    return toChatRows(
      ctx,
      chats.filter((chat) => chat.archivedAt !== undefined),
    );
  },
});

export const listDeskChats = query({
  args: { organizationId: v.string(), archived: v.optional(v.literal(true)) },
  handler: async (ctx, { organizationId, archived = false }) => {
    const firm = await findOrg(ctx, "member", organizationId);
    const user = firm && (await currentUser(ctx));
    if (!user) return [];
    const chats = await ctx.db
      .query("chats")
      .withIndex("by_desk", (q) => q.eq("organizationId", firm._id).eq("ownerId", user._id))
      .order("desc")
      .filter((q) => {
        const isListed = q.eq(q.field("archivedAt"), undefined);
        return q.and(q.eq(q.field("personalKind"), "desk"), archived ? q.not(isListed) : isListed);
      })
      .take(1000);
    return chats.map(({ _id, title, preview, updatedAt, archivedAt }) => {
      return { _id, title, preview, updatedAt, archivedAt };
    });
  },
});

export const listChatSummaries = query({
  args: { matterId: v.string() },
  handler: async (ctx, { matterId }) => {
    const chats = (await chatsOfMatter(ctx, matterId)).filter((chat) => chat.archivedAt === undefined);
    return Promise.all(
      chats.map(async ({ _id }) => {
        const { drafts, filesRead } = await summaryOf(ctx, _id);
        const names = drafts.map((draft) => draft.filename);
        return { chatId: _id, drafts: names, draftCount: names.length, filesReadCount: filesRead.length };
      }),
    );
  },
});

export const workbenchStatus = query({
  args: { matterId: v.string() },
  handler: async (ctx, { matterId }) =>
    Promise.all(
      (await chatsOfMatter(ctx, matterId)).map(async ({ _id }) => {
        const { state, part } = await summaryOf(ctx, _id);
        return { chatId: _id, state, part };
      }),
    ),
});

// One chat

export const getChat = query({
  args: { chatId: v.string() },
  handler: async (ctx, { chatId }) => {
    const chat = await findRecord(ctx, "read", "chats", chatId);
    const user = chat && (await currentUser(ctx));
    if (!user) return null;
    const [row] = await toChatRows(ctx, [chat]);
    return row ? { ...row, mayDelete: await mayDeleteChat(ctx, chat, user) } : null;
  },
});

/** The older name of `getChat`. */
export const get = getChat;

/** The oldest first. Of a chat that is too long for one answer the newest messages; `listMessagesPage` has them all. */
export const listMessages = query({
  args: { chatId: v.string() },
  handler: async (ctx, { chatId }) => {
    const chat = await findRecord(ctx, "read", "chats", chatId);
    return chat ? toChatMessages(ctx, (await newestMessages(ctx, chat._id)).messages.reverse()) : [];
  },
});

export const listMessagesPage = query({
  args: { chatId: v.string(), paginationOpts: paginationOptsValidator },
  handler: async (ctx, { chatId, paginationOpts }) => {
    const chat = await findRecord(ctx, "read", "chats", chatId);
    if (!chat) return { page: [], isDone: true, continueCursor: "" };
    const maximumBytesRead = Math.min(paginationOpts.maximumBytesRead ?? MOST_IN_PAGE, MOST_IN_PAGE);
    const found = await messagesOf(ctx, chat._id)
      .order("desc")
      .paginate({ ...paginationOpts, maximumBytesRead });
    return { ...found, page: await toChatMessages(ctx, found.page) };
  },
});

export const tail = query({
  args: { chatId: v.string(), limit: v.number() },
  handler: async (ctx, { chatId, limit }) => {
    const chat = await findRecord(ctx, "read", "chats", chatId);
    if (!chat) return [];
    const count = Math.min(Math.max(Math.floor(limit) || 1, 1), MAX_TAIL);
    return toChatMessages(ctx, (await newestMessages(ctx, chat._id, { count })).messages.reverse());
  },
});

export const chatContext = query({
  args: { chatId: v.string() },
  handler: async (ctx, { chatId }) => {
    const chat = await findRecord(ctx, "read", "chats", chatId);
    if (!chat) return { drafts: [], filesRead: [], filesReadCount: 0 };
    const { drafts, filesRead } = await summaryOf(ctx, chat._id);
    return { drafts, filesRead: filesRead.slice(0, SHOWN_FILES_READ), filesReadCount: filesRead.length };
  },
});

const messagesOf = (ctx: QueryCtx, id: Id<"chats">) =>
  ctx.db.query("chatMessages").withIndex("by_chat", (q) => q.eq("chatId", id));

/**
 * What a turn's steps were given is told only to whoever's turn it was: among it are notes of their own, and others, such
 * as the firm's playbook, that the matter's guests may not read.
 */
async function toChatMessages(ctx: QueryCtx, messages: Message[]) {
  const user = await currentUser(ctx);
  const matterId = messages[0]?.matterId;
  const matter = matterId && (await ctx.db.get(matterId));
  const byGuest = matter ? await isGuest(ctx, matter) : false;
  return messages.map(
    ({ orderAt, liveAt, filesRead, continuesId, isCutOff, checkedByUserId, toolEvents, ...shown }) => {
      const isOwn = shown.authorUserId === user?._id;
      return {
        ...shown,
        ...(byGuest && !isOwn && { content: withoutOtherMatters(shown.content) }),
        ...(toolEvents && isOwn && { toolEvents }),
        createdAt: shown._creationTime,
      };
    },
  );
}

/** A step names the file that it reads. Guests learn nothing of the matters that theirs is read along with. */
const withoutOtherMatters = (content: Message["content"]): Message["content"] =>
  typeof content === "string"
    ? content
    : content.map((block) =>
        block.type === "tool_call" && block.label.includes(`${RELATED_MATTERS_DIR}/`)
          ? { ...block, label: "Reading a related matter's document" }
          : block,
      );

// Making, naming and removing chats

export const createChat = mutation({
  args: { matterId: v.id("projects"), title: maybeText },
  handler: async (ctx, { matterId, title }) => {
    const matter = await requireRecord(ctx, "ask", matterId);
    const user = await requireUser(ctx);
    // It stands in the matter's log once something is asked in it.
    return ctx.db.insert("chats", {
      organizationId: matter.organizationId,
      matterId,
      ownerId: user._id,
      title: title && cleanTitle(title),
      updatedAt: Date.now(),
    });
  },
});

const personalChat = { organizationId: v.id("organizations"), title: v.string() };

export const createDeskChat = mutation({
  args: personalChat,
  handler: (ctx, args) => createOwnChat(ctx, "desk", args),
});

export const createPersonalChat = mutation({
  args: personalChat,
  handler: (ctx, args) => createOwnChat(ctx, "setup", args),
});

async function createOwnChat(
  ctx: MutationCtx,
  personalKind: "desk" | "setup",
  { organizationId, title }: { organizationId: Id<"organizations">; title: string },
): Promise<Id<"chats">> {
  await requireOrg(ctx, "member", organizationId);
  const user = await requireUser(ctx);
  return ctx.db.insert("chats", {
    organizationId,
    ownerId: user._id,
    personalKind,
    title: cleanTitle(title),
    updatedAt: Date.now(),
  });
}

export const renameChat = mutation({
  args: { chatId: v.id("chats"), title: v.string() },
  handler: async (ctx, { chatId, title }) => {
    await requireRecord(ctx, "ask", chatId);
    const name = cleanTitle(title);
    if (!name) invalid("The chat needs a name.");
    // Nothing was said: the chat keeps its place in the lists.
    await ctx.db.patch(chatId, { title: name });
  },
});

const cleanTitle = (title: string) => cutText(title.trim(), MAX_TITLE_LENGTH);

export const toggleFavorite = mutation({
  args: { chatId: v.id("chats") },
  handler: async (ctx, { chatId }) => {
    await requireRecord(ctx, "read", chatId);
    await toggleStar(ctx, "chat", chatId);
  },
});

export const setChatArchived = mutation({
  args: { chatId: v.id("chats"), archived: v.boolean() },
  handler: async (ctx, { chatId, archived }) => {
    const chat = await requireOwnChat(ctx, chatId);
    await ctx.db.patch(chat._id, { archivedAt: archived ? (chat.archivedAt ?? Date.now()) : undefined });
  },
});

export const deleteChat = mutation({
  args: { chatId: v.id("chats") },
  handler: async (ctx, { chatId }) => {
    if (!(await ctx.db.get(chatId))) return;
    const chat = await requireOwnChat(ctx, chatId, "erase");
    await eraseChat(ctx, chat);
    await noteRemoval(ctx, "chat.delete", chat);
  },
});

/** A matter's team reads what it asked; of a desk nobody else knows. */
async function noteRemoval(ctx: MutationCtx, action: "chat.delete" | "chat.restart", chat: Doc<"chats">) {
  const { _id: chatId, organizationId, matterId, title } = chat;
  if (matterId) await audit(ctx, { action, organizationId, matterId, chatId, metadata: { title } });
}

/** Takes back a chat that was opened and never used. */
export const discardIfBlank = mutation({
  args: { chatId: v.id("chats") },
  handler: async (ctx, { chatId }) => {
    // Windows ask this of each chat that is left, also by somebody who only reads here.
    const chat = await findRecord(ctx, "ask", "chats", chatId);
    if (!chat) return;
    if (!(await newestMessage(ctx, chat._id)) && !(await isOpenElsewhere(ctx, chat))) await eraseChat(ctx, chat);
  },
});

/** A colleague may be writing the first question in it. */
async function isOpenElsewhere(ctx: QueryCtx, { _id, matterId }: Doc<"chats">): Promise<boolean> {
  if (!matterId) return false;
  const user = await requireUser(ctx);
  const present = await ctx.db
    .query("matterPresence")
    .withIndex("by_matter", (q) => q.eq("matterId", matterId))
    .collect();
  return present.some((mark) => mark.chatId === _id && mark.userId !== user._id);
}

/** To be repeated until `isDone`, as `restartFromMessage`. */
export const clearMessages = mutation({
  args: { chatId: v.id("chats") },
  handler: async (ctx, { chatId }): Promise<{ isDone: boolean }> => {
    if ((await requireUser(ctx)).role !== "admin") return refuse("FORBIDDEN", "Only Tolvo's admins can clear a chat.");
    const chat = await requireRecord(ctx, "write", chatId);
    const isDone = await dropFrom(ctx, chat, 0);
    if (isDone) await noteRemoval(ctx, "chat.restart", chat);
    return { isDone };
  },
});

async function requireOwnChat(
  ctx: MutationCtx,
  id: Id<"chats">,
  right: "ask" | "erase" = "ask",
): Promise<Doc<"chats">> {
  // What somebody began for the firm isn't theirs any more when they come back as a guest.
  const chat = await requireRecord(ctx, right, id);
  const user = await requireUser(ctx);
  return (await isOwnChat(ctx, chat, user)) ? chat : refuseForeignChat(ctx, chat);
}

async function refuseForeignChat(ctx: MutationCtx, { organizationId }: Doc<"chats">): Promise<never> {
  const say = await sayIn(ctx, organizationId);
  return refuse("FORBIDDEN", say("Only the person who began this chat, or an admin of the firm, can do this."));
}

// Turns

const reply = {
  content: v.array(contentBlock),
  toolEvents: v.array(toolEvent),
  usage: v.optional(turnUsage),
};

const question = {
  chatId: v.id("chats"),
  content: v.string(),
  model: maybeText,
  existingUserMessageId: v.optional(v.id("chatMessages")),
  place: workPlace,
};

export const startLocalTurn = mutation({
  args: question,
  handler: async (ctx, { chatId, content, model, existingUserMessageId, place }) => {
    const chat = await requireRecord(ctx, "ask", chatId);
    const user = await requireUser(ctx);
    if (existingUserMessageId) await refuseAnswered(ctx, existingUserMessageId);
    await takePlace(ctx, user, place, chat._id);
    await freeForTurn(ctx, chat, user);

    const stored = existingUserMessageId && (await ctx.db.get(existingUserMessageId));
    // What a colleague asks waits for a turn of theirs.
    if (stored?.chatId === chat._id && stored.authorUserId === user._id) {
      await ctx.db.patch(stored._id, { queued: undefined, orderAt: await nextOrder(ctx, chat._id) });
    } else {
      await storeQuestion(ctx, chat, user, content, { model });
    }
    const assistantMessageId = await openReply(ctx, chat, user._id, { model, placeId: place.id });
    await keepWaiting(ctx, chat._id);
    await touchChat(ctx, chat, { preview: previewOf(content) });
    if (chat.matterId) await lockMatter(ctx, chat.matterId, user._id);
    const order = (await ctx.db.get(assistantMessageId))?.orderAt;
    return { assistantMessageId, order };
  },
});

/**
 * Runs up to four times a second while a reply streams: it touches the message and nothing else until the end.
 *
 * The next question closes a reply at once, and so does a long silence. What its turn has said by its end belongs in its
 * place all the same; afterwards people rely on the answer, and nobody changes it. That a turn has died a window only
 * guesses.
 */
export const patchAssistantMessage = mutation({
  args: {
    assistantMessageId: v.id("chatMessages"),
    ...reply,
    status: messageStatus,
    errorMessage: maybeText,
    stopReason: maybeText,
  },
  handler: async (ctx, { assistantMessageId, status, ...patch }) => {
    const row = await findOwnReply(ctx, assistantMessageId);
    const isGuess = patch.stopReason === "stream_died";
    if (!row || (row.status !== "streaming" && (!row.isCutOff || status === "streaming" || isGuess))) {
      return refuse("PRECONDITION_FAILED", "This reply is already closed.");
    }
    const filesRead = await newFilesRead(ctx, row, patch.toolEvents);
    if (status !== "streaming") {
      if (filesRead) await ctx.db.patch(row._id, { filesRead });
      return void (await closeReply(ctx, row, { ...patch, status, ...(isGuess && { isCutOff: true }) }));
    }
    const now = Date.now();
    await ctx.db.patch(row._id, { ...patch, ...(filesRead && { filesRead }), updatedAt: now, liveAt: now });
    const brought = filesRead || patch.content.some((block) => block.type === "document");
    const chat = brought ? await ctx.db.get(row.chatId) : null;
    const changed = chat && (await ctx.db.get(row._id));
    if (changed) await noteSummary(ctx, chat, { reply: changed });
  },
});

const forbidAsking = async (ctx: MutationCtx, chatId: Id<"chats">): Promise<never> =>
  forbid("ask", await sayIn(ctx, (await ctx.db.get(chatId))?.organizationId));

/** A reply of the caller's own turn, while they may still ask in its chat. */
async function findOwnReply(ctx: MutationCtx, id: Id<"chatMessages">): Promise<Message | null> {
  const user = await requireUser(ctx);
  const row = await ctx.db.get(id);
  if (row?.role !== "assistant" || row.authorUserId !== user._id) return null;
  return (await findRecord(ctx, "ask", "chats", row.chatId)) ? row : forbidAsking(ctx, row.chatId);
}

export const markLocalTurnAlive = mutation({
  args: { assistantMessageId: v.id("chatMessages"), awaitingUser: maybeFlag },
  handler: async (ctx, { assistantMessageId, awaitingUser }) => {
    const row = await findOwnReply(ctx, assistantMessageId);
    if (row?.status !== "streaming") return { live: false };
    const now = Date.now();
    await ctx.db.patch(row._id, { liveAt: now, updatedAt: now, ...(awaitingUser !== undefined && { awaitingUser }) });
    return { live: true };
  },
});

/** The desktop process keeps a turn alive that says nothing for a while. */
export const heartbeatStreaming = mutation({
  args: { chatId: v.id("chats") },
  handler: async (ctx, { chatId }) => {
    const chat = await findRecord(ctx, "ask", "chats", chatId);
    if (!chat) return forbidAsking(ctx, chatId);
    const user = await requireUser(ctx);
    const now = Date.now();
    for (const row of await streamingReplies(ctx, chat._id)) {
      if (row.authorUserId !== user._id) continue;
      // Nothing is added to a reply while its question is open or a step runs, such as a long wait for documents.
      // It must not read as interrupted.
      const isWaiting = row.awaitingUser || isStepRunning(row);
      await ctx.db.patch(row._id, { liveAt: now, ...(isWaiting && { updatedAt: now }) });
    }
  },
});

const isStepRunning = ({ content }: Message): boolean =>
  typeof content !== "string" && content.some((block) => block.type === "tool_call" && block.status === "running");

/** Carries a turn on in a new reply, below a note that somebody put into it, which may be as long as a question. */
export const continueLocalTurn = mutationOfAnySize({
  args: {
    chatId: v.id("chats"),
    interruptedAssistantMessageId: v.id("chatMessages"),
    content: v.optional(reply.content),
    toolEvents: v.optional(reply.toolEvents),
    usage: reply.usage,
    /** What the turn goes on with. Without it, everything that waits counts as taken in. */
    note: maybeText,
  },
  handler: async (ctx, { chatId, interruptedAssistantMessageId, ...more }) => {
    const chat = await requireRecord(ctx, "ask", chatId);
    const user = await requireUser(ctx);
    const row = await findOwnReply(ctx, interruptedAssistantMessageId);
    if (row?.chatId !== chat._id) return refuse("PRECONDITION_FAILED", "This reply can't be carried on.");
    return { assistantMessageId: await carryOn(ctx, chat, user, row, more) };
  },
});

/** A finished answer whose own row was closed while the window had lost contact. */
export const appendLateCompletion = mutation({
  args: { chatId: v.id("chats"), ...reply, stopReason: v.string() },
  handler: async (ctx, { stopReason, ...args }) => {
    const chat = await requireRecord(ctx, "ask", args.chatId);
    const user = await requireUser(ctx);
    const cutOff = await ctx.db
      .query("chatMessages")
      .withIndex("by_chat_cut_off", (q) => q.eq("chatId", chat._id).eq("isCutOff", true).eq("authorUserId", user._id))
      .order("desc")
      .first();
    if (!cutOff) return refuse("PRECONDITION_FAILED", "No answer of yours is missing in this chat.");
    await ctx.db.patch(cutOff._id, { isCutOff: undefined });
    const { content, toolEvents, usage } = args;
    const paths = pathsRead(toolEvents);
    const id = await ctx.db.insert("chatMessages", {
      chatId: chat._id,
      matterId: chat.matterId,
      content,
      toolEvents,
      usage,
      role: "assistant",
      status: "complete",
      stopReason: stopReason.trim() || "late_completion",
      authorUserId: user._id,
      byGuest: cutOff.byGuest,
      // At the end a guest's answer could stand below the firm's questions.
      orderAt: cutOff.byGuest ? await orderAfter(ctx, cutOff) : await nextOrder(ctx, chat._id),
      updatedAt: Date.now(),
      ...(chat.matterId && paths.length > 0 && { filesRead: await findFilesRead(ctx, chat.matterId, paths) }),
    });
    await touchChat(ctx, chat, { preview: previewOf(content) });
    const added = await ctx.db.get(id);
    if (added) await noteSummary(ctx, chat, { reply: added });
    await audit(ctx, {
      action: "chat.late_completion",
      organizationId: chat.organizationId,
      matterId: chat.matterId,
      chatId: chat._id,
    });
  },
});

export const cancelStreamingTurn = mutation({
  args: { chatId: v.id("chats") },
  handler: async (ctx, { chatId }) => {
    const chat = await requireRecord(ctx, "ask", chatId);
    for (const row of await streamingReplies(ctx, chat._id)) {
      await closeReply(ctx, row, { stopReason: "Stopped by user", isCutOff: true });
    }
  },
});

/** Closes replies that nobody keeps alive any more; a window asks every minute while it shows one. */
export const repairStaleStreaming = mutation({
  args: { chatId: v.id("chats") },
  handler: async (ctx, { chatId }) => {
    const chat = await requireRecord(ctx, "read", chatId);
    for (const row of await streamingReplies(ctx, chat._id)) await closeIfSilent(ctx, row);
  },
});

/** The same when no window watches, so that lists don't show a dead turn as working. */
export const closeStale = internalMutation({
  args: { assistantMessageId: v.id("chatMessages") },
  handler: async (ctx, args) => {
    const row = await ctx.db.get(args.assistantMessageId);
    const lookAgainAt = row ? await closeIfSilent(ctx, row) : undefined;
    if (lookAgainAt) await ctx.scheduler.runAt(lookAgainAt, internal.chats.closeStale, args);
  },
});

export const queueUserMessage = mutation({
  args: { chatId: v.id("chats"), content: v.string() },
  handler: async (ctx, { chatId, content }) => {
    const chat = await requireRecord(ctx, "ask", chatId);
    const user = await requireUser(ctx);
    const userMessageId = await storeQuestion(ctx, chat, user, content, { queued: true });
    await touchChat(ctx, chat, { preview: previewOf(content) });
    return { userMessageId };
  },
});

/** For a chat whose summary one transaction could not make. */
export const summariseEarlier = internalMutation({
  args: { chatId: v.id("chats"), before: v.number() },
  handler: (ctx, { chatId, before }) => addEarlier(ctx, chatId, before),
});

/**
 * Drops a question and everything after it, so that it can be asked anew. Where that is too much for one call, the
 * question is still there, and the caller repeats the call until `isDone`. What colleagues said goes only with the right
 * to delete the chat.
 */
export const restartFromMessage = mutation({
  args: { messageId: v.id("chatMessages") },
  handler: async (ctx, { messageId }): Promise<{ isDone: boolean }> => {
    const message = await ctx.db.get(messageId);
    if (!message) return notFound("This message is no longer there.");
    const chat = await requireRecord(ctx, "ask", message.chatId);
    if (message.role !== "user") return invalid("A chat is started over from a question.");
    const user = await requireUser(ctx);
    await refuseWhileDriven(ctx, await streamingReplies(ctx, chat._id), user);
    if (!(await mayDeleteChat(ctx, chat, user)) && (await hasOthersFrom(ctx, message, user))) {
      return refuseForeignChat(ctx, chat);
    }
    const isDone = await dropFrom(ctx, chat, message.orderAt);
    if (isDone) await noteRemoval(ctx, "chat.restart", chat);
    return { isDone };
  },
});

/** Whether a colleague wrote this message or a later one, or had it answered. */
async function hasOthersFrom(ctx: QueryCtx, message: Message, user: Doc<"users">): Promise<boolean> {
  if (message.authorUserId !== user._id) return true;
  const theirs = await firstAfter(ctx, message, (q) =>
    q.and(q.neq(q.field("authorUserId"), undefined), q.neq(q.field("authorUserId"), user._id)),
  );
  return theirs !== null;
}

/** Removes the chat's newest messages back to that place, as many as fit one transaction; false when some are left. */
async function dropFrom(ctx: MutationCtx, chat: Doc<"chats">, orderAt: number): Promise<boolean> {
  const isDone = await removeNewest(ctx, chat._id, orderAt);
  const last = await newestMessage(ctx, chat._id);
  const isDriven = chat.driver && (await ctx.db.get(chat.driver.assistantMessageId));
  await ctx.db.patch(chat._id, {
    updatedAt: Date.now(),
    // Unlike a chat in which nothing was ever said it has a preview, though an empty one.
    preview: last ? previewOf(last.content) : "",
    ...(!isDriven && { driver: undefined }),
  });
  await renewSummary(ctx, chat);
  return isDone;
}

// For windows without an agent of their own. There is no such host yet.

export const addUserMessage = mutation({
  args: question,
  handler: async () => invalid("Asking Tolvo needs the desktop app."),
});

export const interjectWebTurn = mutation({
  args: { chatId: v.id("chats"), userMessageId: v.id("chatMessages") },
  handler: async () => ({ delivered: false }),
});

// Notes that the checks of a delivered file leave in the chat it came from

const note = { matterId: v.id("projects"), filename: v.string(), anchorMs: maybeNumber };

export const appendCitationResolutionNote = mutation({
  args: { ...note, before: v.number(), remaining: texts, filled: v.optional(texts) },
  handler: async (ctx, { matterId, filename, before, remaining, filled = [], anchorMs }) => {
    const matter = await requireRecord(ctx, "ask", matterId);
    const text = citationNote(filename, before, remaining, filled);
    await appendNote(ctx, matter, "citation_resolution_note", text, anchorMs);
  },
});

export const appendCoverageGapNote = mutation({
  args: { ...note, gaps: texts },
  handler: async (ctx, { matterId, filename, gaps, anchorMs }) => {
    const matter = await requireRecord(ctx, "ask", matterId);
    if (gaps.length === 0) return;
    await appendNote(ctx, matter, "coverage_gap_note", coverageNote(filename, gaps), anchorMs);
  },
});

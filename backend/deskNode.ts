/*
 * Files a chat from a user's desk to a matter: its drafts become documents there, and the chat,
 * its summary and its messages point to the new places. The action hands over to one mutation,
 * which checks, registers the drafts and patches the chat before any message is touched, because
 * the later steps read the new matter and paths from the chat itself. Long chats are followed from
 * the newest message to the oldest in scheduled steps. `filedDrafts` on the chat is the lasting
 * record of the move, used for repeated requests and for `filedChats`.
 */
import { v } from "convex/values";
import { docTypeOf } from "../shared/documents/kind-by-filename";
import { baseName } from "../shared/file-names";
import { internal } from "./_generated/api";
import type { Doc, Id } from "./_generated/dataModel";
import { action, internalMutation, type MutationCtx, query } from "./_generated/server";
import { currentUser, findRecord, requireRecord, requireUser } from "./access";
import { MOST_TO_CHANGE, newestMessages, oldestOrder } from "./lib/chats/readMessages";
import { freeDraftPath, registerDocument } from "./lib/documents/documentRecords";
import { contentTimeOf } from "./lib/documents/documentVersions";
import { fileTypeOf } from "./lib/documents/fileTypes";
import { deskStructure, keepDeskStructure, saveStructure } from "./lib/drafts/editorStructures";
import { invalid } from "./lib/errors";
import { createRowReader } from "./lib/rowsWithRoom";
import { audit } from "./lib/writeAudit";

type FiledDraft = NonNullable<Doc<"chats">["filedDrafts"]>[number];
type Filed = { movedPaths: string[]; renamed?: { from: string; to: string }[] };
const args = { chatId: v.id("chats"), matterId: v.id("projects") };

/** Makes a chat of somebody's desk a chat of a matter, with the drafts it has brought. */
export const fileToMatter = action({
  args,
  handler: async (ctx, filing): Promise<Filed> => ctx.runMutation(internal.deskNode.move, filing),
});

/**
 * All of this is one transaction: if anything in it throws, no draft has left the desk and the
 * chat is unchanged.
 */
export const move = internalMutation({
  args,
  handler: async (ctx, { chatId, matterId }): Promise<Filed> => {
    const chat = await requireRecord(ctx, "ask", chatId);
    const matter = await requireRecord(ctx, "write", matterId);
    const user = await requireUser(ctx);
    // Where only the answer was lost, asking again gives it once more.
    if (chat.filedDrafts && chat.matterId === matterId) return answerFor(chat.filedDrafts);
    // Has to come after the answer to a repeated request: filing clears `personalKind`, so a chat
    // that is already filed would be refused here.
    if (chat.personalKind !== "desk") return invalid("Only a chat of your desk can be filed to a matter.");
    // What somebody asked in one firm holds its clients' affairs.
    if (chat.organizationId !== matter.organizationId) return invalid("This chat belongs to another firm.");
    if (chat.driver) return invalid("Wait until the answer in this chat is finished.");
    const desk = await ctx.db
      .query("workProduct")
      .withIndex("by_desk", (q) => q.eq("organizationId", chat.organizationId).eq("userId", user._id))
      .collect();
    // The index gives everything on the user's desk in this firm; only what this chat made and no
    // matter holds goes along.
    const drafts = desk.filter((draft) => !draft.matterId && draft.generatedFromChatId === chatId);
    const moved: FiledDraft[] = [];
    // Those of very many long drafts would close the move: the last ones are read from their Word files when asked for.
    const readStructures = createRowReader();
    for (const { _id, fileName, storageKey, sizeBytes = 0, contentHash } of drafts) {
      // A draft without a name or a stored file can't become a document. It stays on the desk and
      // is missing from the answer.
      if (!fileName || !storageKey) continue;
      const sourcePath = await freeDraftPath(ctx, matterId, fileName);
      // The free path may differ from the draft's own name, so the file name is taken from the
      // path, and `moved` keeps both.
      const filename = baseName(sourcePath);
      const documentId = await registerDocument(
        ctx,
        {
          organizationId: matter.organizationId,
          matterId,
          filename,
          sourcePath,
          storageKey,
          sizeBytes,
          contentHash,
          fileType: fileTypeOf(filename),
          docType: docTypeOf(filename),
          source: "generated",
          provenance: "tolvo_generated",
          uploadedBy: user._id,
          generatedFromChatId: chatId,
          versionMeta: { versionNumber: 1, revisedBy: "Tolvo", revisedAt: Date.now() },
        },
        { source: "generated", byAgent: true },
      );
      const [structure] = await readStructures(deskStructure(ctx, _id), 1);
      await saveStructure(ctx, documentId, structure);
      // Scheduled work starts only if this mutation commits, so a move that fails leaves the draft
      // its structure. The structure has been read above, before it is forgotten.
      await ctx.scheduler.runAfter(0, internal.deskNode.forgetStructure, { draftId: _id });
      await ctx.db.delete(_id);
      const document = await ctx.db.get(documentId);
      const contentUpdatedAt = document ? contentTimeOf(document) : Date.now();
      const metadata = { filename, versionNumber: 1, sizeBytes, system: true };
      await audit(ctx, { action: "doc.generated", matterId, documentId, chatId, metadata });
      moved.push({ from: fileName, to: sourcePath, documentId, contentHash, contentUpdatedAt });
    }

    const { organizationId } = matter;
    // Must be written before `takeMessagesAlong` runs, which reads `matterId` and `filedDrafts`
    // from the chat. The undefined `personalKind` removes that field, so the chat no longer counts
    // as one of the desk.
    await ctx.db.patch(chatId, {
      matterId,
      organizationId,
      personalKind: undefined,
      filedDrafts: moved,
      updatedAt: Date.now(),
    });
    // Everybody on the matter sees the chat from now on, and may ask where it came from.
    await audit(ctx, { action: "chat.filed", matterId, chatId, metadata: { title: chat.title } });
    const summary = await ctx.db
      .query("chatSummaries")
      .withIndex("by_chat", (q) => q.eq("chatId", chatId))
      .first();
    if (summary) await ctx.db.patch(summary._id, { matterId, drafts: summary.drafts.map(atNewPath(moved)) });
    // Infinity sets no upper bound, so the first step begins with the newest message.
    await takeMessagesAlong(ctx, chatId, Infinity);
    return answerFor(moved);
  },
});

/** By itself, because the move has little room left for what it reads. */
export const forgetStructure = internalMutation({
  args: { draftId: v.id("workProduct") },
  handler: (ctx, { draftId }) => keepDeskStructure(ctx, draftId, undefined),
});

/** Lets the messages follow their chat: the newest at once, those of a long chat in steps. */
export const followChat = internalMutation({
  args: { chatId: v.id("chats"), before: v.number() },
  handler: (ctx, { chatId, before }) => takeMessagesAlong(ctx, chatId, before),
});

/**
 * Reads the chat anew in each step, since later steps run on their own and the chat may be gone by
 * then. Each step changes one part, limited by its size in bytes, and passes on the order of its
 * oldest message: after a part with the orders 40 to 90, the next step asks for what comes before
 * 40.
 */
async function takeMessagesAlong(ctx: MutationCtx, chatId: Id<"chats">, before: number): Promise<void> {
  const chat = await ctx.db.get(chatId);
  if (!chat) return;
  const { matterId, filedDrafts = [] } = chat;
  const moveDraft = atNewPath(filedDrafts);
  const part = await newestMessages(ctx, chatId, { before, bytes: MOST_TO_CHANGE });
  for (const { _id, content } of part.messages) {
    // Plain text names no papers by path; in a list of blocks only those of type "document" do.
    const followed =
      typeof content === "string"
        ? content
        : content.map((block) => (block.type === "document" ? moveDraft(block) : block));
    await ctx.db.patch(_id, { matterId, content: followed });
  }
  if (part.isDone) return;
  await ctx.scheduler.runAfter(0, internal.deskNode.followChat, { chatId, before: oldestOrder(part) });
}

/**
 * Gives a function that moves one paper. With a draft moved from "Motion.docx" to "Drafts/Motion
 * 2.docx", a paper at the first path gets the second and the file name "Motion 2.docx"; a paper at
 * a path that isn't in the list comes back as it was.
 */
function atNewPath(drafts: FiledDraft[]) {
  const newPath = new Map(drafts.map(({ from, to }) => [from, to]));
  return <Paper extends { path: string; filename: string }>(paper: Paper): Paper => {
    const path = newPath.get(paper.path);
    return path ? { ...paper, path, filename: baseName(path) } : paper;
  };
}

/**
 * `movedPaths` holds the old paths. If "A.docx" kept its path and "B.docx" became "B 2.docx", both
 * are in `movedPaths` and only the second is in `renamed`, which is left out when no path changed.
 */
function answerFor(drafts: FiledDraft[]): Filed {
  const renamed = drafts.flatMap(({ from, to }) => (from === to ? [] : { from, to }));
  return { movedPaths: drafts.map(({ from }) => from), ...(renamed.length > 0 && { renamed }) };
}

/** Which of these chats belong to matters now, and where the papers are that they brought from the user's desk. */
export const filedChats = query({
  args: { chatIds: v.array(v.string()) },
  handler: async (ctx, args) => {
    const user = await currentUser(ctx);
    const chats = await Promise.all(
      args.chatIds.map((id) => {
        // The ids come as plain strings. One that is no id of a chat becomes null and drops out
        // below, together with chats that are gone, instead of failing the whole query.
        const chatId = ctx.db.normalizeId("chats", id);
        return chatId && ctx.db.get(chatId);
      }),
    );
    // Only the asker's own chats are told of, and only those that have a matter. The copy lets the
    // compiler know that `matterId` is set.
    const filed = chats.flatMap((chat) =>
      chat?.matterId && chat.ownerId === user?._id ? { ...chat, matterId: chat.matterId } : [],
    );
    return Promise.all(
      filed.map(async ({ _id, matterId, filedDrafts = [] }) => ({
        chatId: _id,
        matterId,
        drafts: await Promise.all(
          filedDrafts.map(async ({ documentId, from, to, contentHash, contentUpdatedAt }) => ({
            from,
            // What it is called by now is for those who may read it.
            to: (await findRecord(ctx, "read", "documents", documentId))?.sourcePath ?? to,
            contentHash,
            contentUpdatedAt,
          })),
        ),
      })),
    );
  },
});

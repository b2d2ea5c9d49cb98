/** The drafts of a matter and of somebody's own desk: which there are, and whether each is final. */
import { v } from "convex/values";
import { cleanRelPath } from "../shared/disk-file-names";
import { docTypeOf } from "../shared/documents/kind-by-filename";
import { baseName } from "../shared/file-names";
import { query } from "./_generated/server";
import { createReadable, currentUser, findOrg, findRecord, requireOrg, requireRecord, requireUser } from "./access";
import { consumeTicket, findTicket } from "./lib/documents/uploadTickets";
import { keepDeskStructure } from "./lib/drafts/editorStructures";
import { deleteFiles } from "./lib/erase";
import { invalid, refuse } from "./lib/errors";
import { mutation } from "./lib/mutation";
import { editorStructure } from "./schema/documents";
import { oneOf } from "./schema/fields";

/**
 * The id comes as plain text, and a matter that isn't found for this person gives an empty list
 * instead of an error. The newest 1,000 drafts are read first and sifted by readability
 * afterwards, so fewer may come back than were read.
 */
export const list = query({
  args: { matterId: v.string() },
  handler: async (ctx, { matterId }) => {
    const matter = await findRecord(ctx, "read", "projects", matterId);
    if (!matter) return [];
    const drafts = await ctx.db
      .query("workProduct")
      .withIndex("by_matter", (q) => q.eq("matterId", matter._id))
      .order("desc")
      .take(1000);
    // Made once for the matter and then asked for each draft's document, so a draft shows up only
    // if its document may be read.
    const isReadable = await createReadable(ctx, matter);
    const known = drafts.filter(({ documentId }) => isReadable(documentId));
    return known.map(({ _id, _creationTime, title, kind, status, documentId, contentUpdatedAt }) => ({
      _id,
      matterId: matter._id,
      title,
      kind,
      status,
      documentId,
      contentUpdatedAt,
      createdAt: _creationTime,
    }));
  },
});

export const get = query({
  args: { workProductId: v.string() },
  handler: async (ctx, { workProductId }) => {
    const draft = await findRecord(ctx, "read", "workProduct", workProductId);
    // A draft that isn't found goes back to the caller as the empty result of the search, not as
    // an error.
    return draft && { documentId: draft.documentId, title: draft.title };
  },
});

export const setStatus = mutation({
  args: { workProductId: v.id("workProduct"), status: oneOf("final", "draft") },
  handler: async (ctx, { workProductId, status }) => {
    // Must stand before the patch: it is the only check here that the person may write to this
    // draft.
    await requireRecord(ctx, "write", workProductId);
    await ctx.db.patch(workProductId, { status });
  },
});

// Drafts of somebody's own desk

export const listDesk = query({
  args: { organizationId: v.string() },
  handler: async (ctx, { organizationId }) => {
    const firm = await findOrg(ctx, "member", organizationId);
    // The user is looked up only once membership of the firm is found; if either is missing, the
    // desk is empty.
    const user = firm && (await currentUser(ctx));
    if (!user) return [];
    // The index also holds this person's drafts that lie in a matter. The filter drops them before
    // the take, so they don't use up any of the 1,000.
    const drafts = await ctx.db
      .query("workProduct")
      .withIndex("by_desk", (q) => q.eq("organizationId", firm._id).eq("userId", user._id))
      .order("desc")
      .filter((q) => q.eq(q.field("matterId"), undefined))
      .take(1000);
    return drafts.map(({ _id, _creationTime, title, fileName = "", sizeBytes = 0, ...draft }) => ({
      _id,
      title,
      fileName,
      sizeBytes,
      contentHash: draft.contentHash,
      generatedFromChatId: draft.generatedFromChatId,
      createdAt: _creationTime,
    }));
  },
});

/** Files a draft that this computer has just uploaded; the same path of the same chat again replaces it. */
export const registerDesk = mutation({
  args: {
    organizationId: v.id("organizations"),
    storageKey: v.string(),
    fileName: v.string(),
    sizeBytes: v.number(),
    contentHash: v.optional(v.string()),
    generatedFromChatId: v.optional(v.id("chats")),
    draftStructure: v.optional(editorStructure),
  },
  handler: async (ctx, { organizationId, storageKey, sizeBytes, contentHash, generatedFromChatId, ...args }) => {
    await requireOrg(ctx, "member", organizationId);
    const user = await requireUser(ctx);
    // On its way while the chat was filed, it would stand on the desk and in the matter.
    const chat = generatedFromChatId && (await ctx.db.get(generatedFromChatId));
    if (chat?.matterId) refuse("CHAT_FILED", "This draft's chat belongs to a matter now.");
    // Cleaned before the comparison below, so that two spellings which clean to the same path meet
    // the same draft. Title and kind come from the cleaned path too.
    const fileName = cleanRelPath(args.fileName);
    if (!fileName) invalid("The file has no name.");
    const mine = await ctx.db
      .query("workProduct")
      .withIndex("by_desk", (q) => q.eq("organizationId", organizationId).eq("userId", user._id))
      .collect();
    // Path and chat must both match: "offer.docx" from two chats makes two drafts. Without a chat,
    // only a draft that has none either is replaced.
    const known = mine.find(
      (draft) => !draft.matterId && draft.fileName === fileName && draft.generatedFromChatId === generatedFromChatId,
    );
    // The same call sent again ends here, before it asks for a ticket already consumed. Going on
    // would also delete the very file the draft points to, as old and new key are the same.
    if (known?.storageKey === storageKey) return;
    // The purpose is looked up before the ticket is consumed, and judged after it together with
    // the firm. A refusal throws, which rolls back the whole mutation, the consumed ticket
    // included.
    const purpose = (await findTicket(ctx, storageKey))?.purpose;
    const ticket = await consumeTicket(ctx, storageKey, user._id);
    if (purpose !== "desk" || ticket.organizationId !== organizationId) {
      refuse("FORBIDDEN", "This file was not uploaded to your desk.");
    }
    // Used by both the replacement and the new draft. On a patch an undefined hash removes the
    // field, so the hash of the former content can't stay behind beside the new file.
    const content = { storageKey, sizeBytes, contentHash, contentUpdatedAt: Date.now() };
    if (known) {
      // Title, kind and status are not in the patch, so a draft marked final stays final with its
      // new content.
      await ctx.db.patch(known._id, content);
      // The key is taken from the row as it was read before the patch, so it still names the
      // former file.
      if (known.storageKey) await deleteFiles(ctx, [known.storageKey]);
      return keepDeskStructure(ctx, known._id, args.draftStructure);
    }
    // No matter is set, and by that the desk's list and the search above know it as a desk draft.
    const draftId = await ctx.db.insert("workProduct", {
      organizationId,
      userId: user._id,
      fileName,
      generatedFromChatId,
      ...content,
      title: baseName(fileName),
      kind: docTypeOf(fileName),
      status: "draft",
    });
    await keepDeskStructure(ctx, draftId, args.draftStructure);
  },
});

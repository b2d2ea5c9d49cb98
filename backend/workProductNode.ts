/** Deletes a draft with its files, unless it is being written just now. */
import { v } from "convex/values";
import { internal } from "./_generated/api";
import { action, internalMutation } from "./_generated/server";
import { requireRecord } from "./access";
import { removeDocument } from "./lib/documents/removeDocument";
import { refuseWhileWritten } from "./lib/drafts/draftSteps";
import { deleteFiles } from "./lib/erase";

/**
 * Only passes the call on, so that all checks and row deletions happen in one transaction.
 */
export const remove = action({
  args: { workProductId: v.id("workProduct") },
  // The return type is written out because the call goes through this module's own generated
  // types, which could not be inferred in a circle.
  handler: async (ctx, args): Promise<null> => ctx.runMutation(internal.workProductNode.removeDraft, args),
});

export const removeDraft = internalMutation({
  args: { workProductId: v.id("workProduct") },
  handler: async (ctx, { workProductId }): Promise<null> => {
    // A draft already gone counts as deleted, so a second click ends quietly and never reaches the
    // permission check.
    if (!(await ctx.db.get(workProductId))) return null;
    const draft = await requireRecord(ctx, "erase", workProductId);
    const document = draft.documentId && (await ctx.db.get(draft.documentId));
    // Asked before the first deletion, so a draft still being written is left whole.
    if (document) await refuseWhileWritten(ctx, document._id);
    await ctx.db.delete(workProductId);
    if (document) await removeDocument(ctx, document);
    if (draft.storageKey) await deleteFiles(ctx, [draft.storageKey]);
    return null;
  },
});

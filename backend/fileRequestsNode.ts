/** Takes a file that a client sent over a link into the matter, or deletes it: somebody of the firm decides. */
import { v } from "convex/values";
import { internal } from "./_generated/api";
import { action, internalMutation } from "./_generated/server";
import { requireRecord, requireUser } from "./access";
import { registerDocument } from "./lib/documents/documentRecords";
import { fileTypeOf } from "./lib/documents/fileTypes";
import { deleteFiles } from "./lib/erase";
import { audit } from "./lib/writeAudit";

const upload = { uploadId: v.id("requestedUploads") };

export const acceptUpload = action({
  args: upload,
  // An action has no database access of its own, so accepting and declining both go through
  // decide, where the check, the new state and the registration share one transaction.
  handler: async (ctx, args): Promise<null> =>
    ctx.runMutation(internal.fileRequestsNode.decide, { ...args, accept: true }),
});

export const declineUpload = action({
  args: upload,
  handler: async (ctx, args): Promise<null> =>
    ctx.runMutation(internal.fileRequestsNode.decide, { ...args, accept: false }),
});

export const decide = internalMutation({
  args: { ...upload, accept: v.boolean() },
  handler: async (ctx, { uploadId, accept }): Promise<null> => {
    // What is declined is deleted.
    const received = await requireRecord(ctx, accept ? "write" : "erase", uploadId);
    // Only the first decision counts. A second click, or a decline that comes after an accept,
    // ends here, so no document is registered twice and no file is deleted that a document already
    // uses.
    if (received.state !== "pending") return null;
    const user = await requireUser(ctx);
    const { matterId, filename, fromName, sizeBytes, storageKey } = received;
    await ctx.db.patch(uploadId, { state: accept ? "accepted" : "declined" });
    const matter = accept ? await ctx.db.get(matterId) : null;
    // A decline comes here with null, and so does an accept whose matter row is gone: either way
    // the stored file is deleted and no document is registered.
    if (!matter) {
      await deleteFiles(ctx, [storageKey]);
      return null;
    }
    const fileType = fileTypeOf(filename);
    // The document is registered under the upload's own storageKey, with whoever accepted it as
    // uploadedBy. The sender's name goes into the audit metadata below.
    const documentId = await registerDocument(ctx, {
      organizationId: matter.organizationId,
      matterId,
      filename,
      fileType,
      sizeBytes,
      storageKey,
      source: "file_request",
      uploadedBy: user._id,
    });
    const metadata = { filename, fileType, sizeBytes, fromName };
    await audit(ctx, { action: "doc.upload", matterId, documentId, metadata });
    return null;
  },
});

/*
 * Removes a document after noting what has to outlast it. For one in a matter that is a row in
 * `deletedDocuments`, and a tombstone if it has a source path. Then the rows that point to it are
 * settled, and `setAside` brings counts, sets and duplicate pairs up to date. That step still
 * patches and rereads the document, so it comes before `eraseDocument`.
 */
import type { MutationCtx } from "../../_generated/server";
import { leaveTombstone } from "../drafts/deletedDrafts";
import { eraseDocument } from "../erase";
import { audit } from "../writeAudit";
import type { DocumentRow } from "./documentRecords";
import { setAside } from "./duplicateDocuments";

/** Takes a document out of the matter or library for good. */
export async function removeDocument(ctx: MutationCtx, document: DocumentRow): Promise<void> {
  const { _id: documentId, matterId, filename, fileType, sizeBytes } = document;
  if (matterId && document.sourcePath) await leaveTombstone(ctx, matterId, document.sourcePath, document._id);
  if (matterId) {
    const { relativePath, sourcePath, source, contentHash, byGuest, _creationTime: createdAt } = document;
    const known = { filename, relativePath, sourcePath, source, contentHash, byGuest, createdAt };
    await ctx.db.insert("deletedDocuments", { matterId, deletedId: documentId, ...known, deletedAt: Date.now() });
  }
  const results = ctx.db.query("investigationResults").withIndex("by_document", (q) => q.eq("documentId", documentId));
  // Results stay and are only marked, while the `workProduct` rows below go.
  for (const result of await results.collect()) await ctx.db.patch(result._id, { removedFromFiles: true });
  const drafts = ctx.db.query("workProduct").withIndex("by_document", (q) => q.eq("documentId", documentId));
  for (const draft of await drafts.collect()) await ctx.db.delete(draft._id);
  // One put aside earlier has been through this; a second pass would record a draft's -1 twice.
  if (!document.archivedAt) await setAside(ctx, document, true);
  await eraseDocument(ctx, document);
  await audit(ctx, {
    action: "doc.delete",
    organizationId: document.organizationId,
    matterId,
    partyId: document.clientPartyId,
    documentId,
    metadata: { filename, fileType, sizeBytes },
  });
}

/** Who a document comes from, as people decide it: that puts it among the matter's drafts or into its case file. */
import { v } from "convex/values";
import { requireRecord } from "../access";
import { filedAs, shelvedAs } from "../lib/documents/documentRecords";
import { noteInSets } from "../lib/documents/setMembers";
import { refuseWhileWritten } from "../lib/drafts/draftSteps";
import { mutation } from "../lib/mutation";
import { audit } from "../lib/writeAudit";
import { provenance } from "../schema/documents";
import { oneOf } from "../schema/fields";

export const confirmProvenance = mutation({
  args: { documentId: v.id("documents"), provenance },
  handler: async (ctx, { documentId, provenance: origin }) => {
    const { matterId, organizationId, filename } = await requireRecord(ctx, "write", documentId);
    // Its result isn't used, so a refusal has to come as a throw, which ends the mutation before
    // the document changes. Filing as the firm's own work skips the check.
    if (origin !== "firm_work_product") await refuseWhileWritten(ctx, documentId);
    await ctx.db.patch(documentId, { ...filedAs(origin), updatedAt: Date.now() });
    // Comes after the patch, so that whatever it reads of the document in this transaction is
    // already the new filing.
    await noteInSets(ctx, documentId);
    const metadata = { provenance: origin, filename };
    await audit(ctx, { action: "doc.provenance", organizationId, matterId, documentId, metadata });
  },
});

/** Moves files between the matter's drafts and its case file. */
export const setShelf = mutation({
  args: { matterId: v.id("projects"), documentIds: v.array(v.id("documents")), shelf: oneOf("drafts", "files") },
  handler: async (ctx, { matterId, documentIds, shelf }) => {
    await requireRecord(ctx, "write", matterId);
    const origin = shelf === "drafts" ? ("firm_work_product" as const) : ("received" as const);
    for (const documentId of documentIds) {
      const document = await ctx.db.get(documentId);
      // Write access was checked for this matter only, so an id from another matter, or of a
      // document that is gone, is passed over. Generated documents stay where they are, and one
      // that already has the right provenance gets no needless log entry.
      if (document?.matterId !== matterId || document.source === "generated" || document.provenance === origin)
        continue;
      // A throw here undoes the whole call, including documents moved earlier in the loop, because
      // a mutation is one transaction.
      if (shelf === "files") await refuseWhileWritten(ctx, documentId);
      await ctx.db.patch(documentId, { ...shelvedAs(document, origin), updatedAt: Date.now() });
      await noteInSets(ctx, documentId);
      const metadata = { provenance: origin, filename: document.filename };
      await audit(ctx, { action: "doc.provenance", matterId, documentId, metadata });
    }
  },
});

/*
 * Records a stored, generated file as a paper of a matter. The caller's right to the matter and
 * the upload ticket come first; then one of two paths is taken. If the document to be replaced
 * belongs to the same matter, it gets a new version and keeps its id; otherwise a new document is
 * registered under a free path, tied to its letter, closed to guests where needed, and audited.
 * Both paths answer with the id of the document that now holds the file.
 */
import { v } from "convex/values";
import { docTypeOf } from "../shared/documents/kind-by-filename";
import { baseName } from "../shared/file-names";
import { GENERATED_DIR } from "../shared/workspace-paths";
import type { Id } from "./_generated/dataModel";
import { internalMutation } from "./_generated/server";
import { requireRecord, requireUser } from "./access";
import { freeDraftPath, registerDocument } from "./lib/documents/documentRecords";
import { addVersion } from "./lib/documents/documentVersions";
import { fileTypeOf } from "./lib/documents/fileTypes";
import { consumeTicket } from "./lib/documents/uploadTickets";
import { receiveExternal } from "./lib/drafts/externalVersions";
import { closePaper, keepClosed } from "./lib/guests/closedPapers";
import { nameOfActor } from "./lib/namesakes";
import { audit } from "./lib/writeAudit";
import { oneOf } from "./schema/fields";

/**
 * Files a new draft among a matter's drafts: as a new version, or, when its name is taken, under the first free one.
 */
export const register = internalMutation({
  args: {
    matterId: v.id("projects"),
    filename: v.string(),
    storageKey: v.string(),
    sizeBytes: v.number(),
    by: oneOf("Tolvo", "person"),
    replaces: v.optional(v.id("documents")),
    copyOf: v.optional(v.id("documents")),
    /** The engagement letter whose text this is. */
    letterId: v.optional(v.id("engagementLetters")),
    /** It tells what guests can't read elsewhere either. */
    isForFirm: v.optional(v.literal(true)),
  },
  handler: async (
    ctx,
    { matterId, storageKey, sizeBytes, by, replaces, copyOf, letterId, isForFirm, ...args },
  ): Promise<Id<"documents">> => {
    const { organizationId } = await requireRecord(ctx, "write", matterId);
    const user = await requireUser(ctx);
    // Comes before anything is filed: if the ticket is refused with an error, no version and no
    // document is written.
    await consumeTicket(ctx, storageKey, user._id);
    const byAgent = by === "Tolvo";
    const revisedBy = byAgent ? "Tolvo" : await nameOfActor(ctx, { actorUserId: user._id, organizationId });
    const letter = letterId && (await ctx.db.get(letterId));
    // An explicit replaces wins over the document the letter already points to.
    const formerId = replaces ?? letter?.documentId;
    const former = formerId && (await ctx.db.get(formerId));
    // A former document that is gone or lies on another matter is not touched; the file then
    // becomes a new draft below.
    if (former?.matterId === matterId) {
      const version = { source: "generated" as const, byAgent, actorUserId: user._id, revisedBy };
      await addVersion(ctx, former, { storageKey, sizeBytes }, version);
      await receiveExternal(ctx, former._id);
      return former._id;
    }
    const sourcePath = await freeDraftPath(ctx, matterId, `${GENERATED_DIR}/${args.filename}`);
    // Taken from the free path, not from the argument, since the two differ when the wanted name
    // is in use. File type, document type and audit all go by this name.
    const filename = baseName(sourcePath);
    const original = copyOf && (await requireRecord(ctx, "read", copyOf));
    const documentId = await registerDocument(
      ctx,
      {
        organizationId,
        matterId,
        filename,
        sourcePath,
        storageKey,
        sizeBytes,
        uploadedBy: user._id,
        source: "generated",
        provenance: "tolvo_generated",
        fileType: fileTypeOf(filename),
        docType: docTypeOf(filename),
        versionMeta: { versionNumber: 1, revisedBy, revisedAt: Date.now() },
      },
      { source: "generated", byAgent },
    );
    // In this very step: a guest may be waiting for the matter's next paper.
    if (letter) await ctx.db.patch(letter._id, { documentId });
    if (letter || isForFirm) await closePaper(ctx, documentId);
    // Needs the new id, so it follows the registration; the original was read above under the
    // caller's own read right.
    if (original) await keepClosed(ctx, original, documentId);
    const metadata = { filename, versionNumber: 1, sizeBytes, system: byAgent };
    await audit(ctx, { action: "doc.generated", matterId, documentId, metadata });
    return documentId;
  },
});

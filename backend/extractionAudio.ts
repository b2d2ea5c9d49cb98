import { v } from "convex/values";
import { internal } from "./_generated/api";
import { action, internalMutation } from "./_generated/server";
import { forbid, requireRecord, requireUser } from "./access";
import { consumeTicket } from "./lib/documents/uploadTickets";
import { startIngest } from "./lib/reading/startReading";
import { audit } from "./lib/writeAudit";
import { texts } from "./schema/fields";

const sidecar = {
  documentId: v.id("documents"),
  audioKeys: texts,
  segmentOffsetsSec: v.array(v.number()),
  durationMs: v.number(),
};

/** A computer of the firm made small sound files of a recording that is too large to be transcribed as it is. */
export const sidecarUploaded = action({
  args: sidecar,
  handler: async (ctx, args): Promise<null> => ctx.runMutation(internal.extractionAudio.attachSidecar, args),
});

export const attachSidecar = internalMutation({
  args: sidecar,
  handler: async (ctx, { documentId, ...audio }): Promise<null> => {
    // What a recording says is what was written down from this: an outsider must not send other words.
    const document = await requireRecord(ctx, "write", documentId);
    const user = await requireUser(ctx);
    // Another computer of the firm may have been faster, and what was written down stays.
    if (!document.sidecar?.needed) return null;
    for (const key of audio.audioKeys) {
      const ticket = await consumeTicket(ctx, key, user._id);
      if (ticket.purpose !== "derived-audio" || ticket.matterId !== document.matterId) return forbid("contribute");
    }
    await ctx.db.patch(documentId, {
      sidecar: { needed: false, attempts: document.sidecar.attempts, ...audio },
      status: "processing_transcribe",
      updatedAt: Date.now(),
    });
    await startIngest(ctx, documentId);
    const { organizationId, matterId, filename } = document;
    await audit(ctx, { action: "doc.sound", organizationId, matterId, documentId, metadata: { filename } });
    return null;
  },
});

/** Who speaks in a recording: names are proposed from its words, and somebody confirms or dismisses them. */
import { v } from "convex/values";
import type { Doc, Id } from "./_generated/dataModel";
import { internalMutation, type QueryCtx, query } from "./_generated/server";
import { findRecord, requireRecord } from "./access";
import { mutation } from "./lib/mutation";
import { texts } from "./schema/fields";

/**
 * Takes the first row because a recording has one at most: propose deletes the former before it
 * inserts, and confirm patches a row that exists.
 */
function speakersOf(ctx: QueryCtx, documentId: Id<"documents">): Promise<Doc<"avSpeakers"> | null> {
  return ctx.db
    .query("avSpeakers")
    .withIndex("by_document", (q) => q.eq("documentId", documentId))
    .first();
}

export const forDocument = query({
  args: { documentId: v.string() },
  handler: async (ctx, { documentId }) => {
    const document = await findRecord(ctx, "read", "documents", documentId);
    // Null stands both for a recording that can't be read and for one whose speakers nobody has
    // named or proposed.
    return document && speakersOf(ctx, document._id);
  },
});

/** What was found in the words of the recording, until somebody confirms it. */
export const propose = internalMutation({
  args: {
    documentId: v.id("documents"),
    speakers: v.array(
      v.object({
        key: v.string(),
        name: v.optional(v.string()),
        role: v.optional(v.string()),
        evidence: v.optional(v.string()),
      }),
    ),
    turns: texts,
  },
  handler: async (ctx, { documentId, speakers, turns }) => {
    const former = await speakersOf(ctx, documentId);
    // Somebody has named them while the model was reading.
    if (former?.status === "confirmed") return;
    // A newer proposal takes the place of the older one. Both steps are one transaction, so no
    // reader sees the recording between them.
    if (former) await ctx.db.delete(former._id);
    await ctx.db.insert("avSpeakers", { documentId, status: "proposed", proposedAt: Date.now(), speakers, turns });
  },
});

export const confirm = mutation({
  args: {
    documentId: v.id("documents"),
    names: v.array(v.object({ key: v.string(), name: v.string(), role: v.string() })),
  },
  handler: async (ctx, { documentId, names }) => {
    await requireRecord(ctx, "write", documentId);
    const known = await speakersOf(ctx, documentId);
    const now = Date.now();
    // Screens read the transcript again when this time changes.
    const confirmedAt = Math.max(now, (known?.confirmedAt ?? 0) + 1);
    // The names given replace the whole list: a speaker who is left out is gone. The evidence
    // isn't sent by the caller, so it is carried over from the stored speaker with the same key.
    const speakers = names.map((speaker) => {
      const evidence = known?.speakers.find(({ key }) => key === speaker.key)?.evidence;
      return { ...speaker, ...(evidence && { evidence }) };
    });
    const confirmed = { status: "confirmed" as const, confirmedAt, speakers };
    // The patch leaves proposedAt and turns as they were. Names given without any proposal get a
    // row without turns.
    if (known) await ctx.db.patch(known._id, confirmed);
    else await ctx.db.insert("avSpeakers", { documentId, proposedAt: now, ...confirmed });
    // The same time goes to the document, where avArtifactsNode.read compares it with the
    // transcripts to find the outdated ones.
    await ctx.db.patch(documentId, { speakersNamedAt: confirmedAt });
  },
});

export const dismiss = mutation({
  args: { documentId: v.id("documents") },
  handler: async (ctx, { documentId }) => {
    await requireRecord(ctx, "write", documentId);
    const known = await speakersOf(ctx, documentId);
    // Dismissing twice is no error.
    if (!known) return;
    await ctx.db.delete(known._id);
    // A proposal hasn't touched speakersNamedAt, so dropping it leaves the time alone. Dropping
    // confirmed names moves it, and transcripts made before count as outdated.
    if (known.status === "confirmed") await ctx.db.patch(documentId, { speakersNamedAt: Date.now() });
  },
});

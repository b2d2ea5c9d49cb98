/** How a recording is written down, piece by piece, and how often a failed piece is tried again. */
import { v } from "convex/values";
import { internal } from "./_generated/api";
import type { Id } from "./_generated/dataModel";
import { internalAction, internalMutation, internalQuery, type MutationCtx } from "./_generated/server";
import { noteFile, noteReading, storedFile } from "./ingest";
import { transcribePiece } from "./lib/reading/readingService";
import { stampedLine } from "./lib/reading/transcripts";
import { maybeNumber } from "./schema/fields";

const NO_SOUND = "[no audio track — there is nothing to transcribe]";
const MAX_ATTEMPTS = 4;
const RETRY_MS = 15_000;

/**
 * Where the writing down has come to. `file` counts the sound files that a member's computer made of a large
 * recording; without them the recording itself is heard.
 */
const step = {
  documentId: v.id("documents"),
  storageKey: v.string(),
  file: v.number(),
  second: v.number(),
  pageNumber: v.number(),
  attempt: maybeNumber,
};
type Step = {
  documentId: Id<"documents">;
  storageKey: string;
  file: number;
  second: number;
  pageNumber: number;
  attempt?: number | undefined;
};

/** Begins to write a recording down; a large one waits until a computer of the firm has taken its sound out. */
export const begin = internalMutation({
  args: storedFile,
  handler: async (ctx, stored) => {
    const document = await noteFile(ctx, stored);
    if (!document) return;
    const args = { documentId: document._id, storageKey: document.storageKey };
    if (document.sidecar?.needed) await noteReading(ctx, args, { status: "queued" });
    else await goOn(ctx, { ...args, file: 0, second: 0, pageNumber: 1 });
  },
});

async function goOn(ctx: MutationCtx, next: Step, delayMs = 0): Promise<void> {
  const ingestJob = await ctx.scheduler.runAfter(delayMs, internal.transcription.hear, next);
  await ctx.db.patch(next.documentId, { status: "processing_transcribe", ingestJob, updatedAt: Date.now() });
}

/** Writes down one piece. The next gets a call of its own, so that nothing is lost when the work is broken off. */
export const hear = internalAction({
  args: step,
  handler: async (ctx, args): Promise<void> => {
    const { documentId, storageKey, file, second } = args;
    const source = await ctx.runQuery(internal.transcription.sourceOf, { documentId, storageKey, file });
    if (!source) return;
    const stored = { documentId, storageKey };
    const settle = (detail: string) => ctx.runMutation(internal.ingest.settle, { ...stored, status: "ready", detail });
    try {
      const heard = await transcribePiece(source.key, second);
      if (heard.state === "no_service") return void (await settle("AV transcription not enabled"));
      if (heard.state === "no_sound") {
        await ctx.runMutation(internal.transcription.store, { ...args, text: NO_SOUND });
        return void (await settle("No audio track"));
      }
      const text = heard.lines.map((line) => stampedLine(line.second + source.offset, line.text)).join("\n");
      const next = heard.next === undefined ? { file: file + 1, second: 0 } : { file, second: heard.next };
      const isEnd = heard.next === undefined && source.isLast;
      const pageCount = await ctx.runMutation(internal.transcription.store, { ...args, text, ...(!isEnd && { next }) });
      if (!isEnd) return;
      if (pageCount === 0) await settle("No speech detected");
      else await ctx.runMutation(internal.ingest.finish, { ...stored, pageCount });
    } catch (error) {
      await ctx.runMutation(internal.transcription.tryAgain, args);
      throw error;
    }
  },
});

export const sourceOf = internalQuery({
  args: { documentId: v.id("documents"), storageKey: v.string(), file: v.number() },
  handler: async (ctx, { documentId, storageKey, file }) => {
    const document = await ctx.db.get(documentId);
    if (document?.storageKey !== storageKey) return null;
    const { audioKeys = [], segmentOffsetsSec = [] } = document.sidecar ?? {};
    const key = audioKeys[file] ?? storageKey;
    return { key, offset: segmentOffsetsSec[file] ?? 0, isLast: file >= audioKeys.length - 1 };
  },
});

/** Keeps what was heard and goes on to the next piece; answers how many pages there are. */
export const store = internalMutation({
  args: { ...step, text: v.string(), next: v.optional(v.object({ file: v.number(), second: v.number() })) },
  handler: async (ctx, { text, next, attempt: _, ...args }): Promise<number> => {
    const { documentId, storageKey, pageNumber } = args;
    if ((await ctx.db.get(documentId))?.storageKey !== storageKey) return 0;
    const former = await ctx.db
      .query("documentPages")
      .withIndex("by_document", (q) => q.eq("documentId", documentId).gte("pageNumber", pageNumber))
      .collect();
    for (const page of former) await ctx.db.delete(page._id);
    // Silence leaves no page.
    if (text) await ctx.db.insert("documentPages", { documentId, pageNumber, text, extractionMethod: "transcript" });
    const nextPage = text ? pageNumber + 1 : pageNumber;
    if (next) await goOn(ctx, { ...args, ...next, pageNumber: nextPage });
    return nextPage - 1;
  },
});

/** A service that was away or overloaded may be there later. */
export const tryAgain = internalMutation({
  args: step,
  handler: async (ctx, args) => {
    const { documentId, storageKey, attempt = 1 } = args;
    if ((await ctx.db.get(documentId))?.storageKey !== storageKey) return;
    if (attempt < MAX_ATTEMPTS) return goOn(ctx, { ...args, attempt: attempt + 1 }, RETRY_MS * attempt);
    const errorMessage = "The recording could not be transcribed just now. Try again later.";
    await noteReading(ctx, { documentId, storageKey }, { status: "error", errorMessage });
  },
});

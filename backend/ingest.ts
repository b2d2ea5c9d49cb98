import { v } from "convex/values";
import { internal } from "./_generated/api";
import type { Doc } from "./_generated/dataModel";
import { internalAction, internalMutation, type MutationCtx } from "./_generated/server";
import { afterFile } from "./intake/clientRead";
import { noteForMap } from "./intake/mapMaker";
import { addManifest, noteDuplicates } from "./lib/afterIngest";
import { readPhotoFacts } from "./lib/exif";
import { type ExtractionFailure, extractText, methodOf, splitPages } from "./lib/ingest";
import { proposalsFor } from "./lib/manifest";
import { readObject } from "./lib/storage";
import { documentStatus, extractionMethod } from "./schema/documents";
import { maybeNumber, maybeText, texts } from "./schema/fields";

/** A scan of more pages waits until somebody says that reading it is worth the firm's allowance. */
const MAX_UNASKED_OCR_PAGES = 20;
const MAX_ATTEMPTS = 4;
/** Cameras write their facts at the beginning. */
const PHOTO_HEAD_BYTES = 256 * 1024;
const RETRY_MS = 15_000;
const PAGES_AT_ONCE = 50;
const BYTES_AT_ONCE = 3_000_000;

const FAILURES: Record<ExtractionFailure, Partial<Doc<"documents">>> = {
  password_locked: { status: "ready", passwordLocked: true, statusDetail: "Stored — password-protected" },
  unsupported_type: { status: "ready", statusDetail: "Stored — this kind of file has no text to read" },
  unreadable: { status: "error", errorMessage: "The file is damaged: its text can't be read." },
  too_large: { status: "error", errorMessage: "The file is too large to be read." },
  not_found: { status: "error", errorMessage: "The file didn't arrive. Please upload it again." },
};

/**
 * Reads a document's text and files away what it tells. Each step names the stored file it read, so that a newer
 * version that arrives meanwhile isn't given the text of the older one.
 */
export const run = internalAction({
  args: { documentId: v.id("documents"), forceOcr: v.optional(v.literal(true)), attempt: maybeNumber },
  handler: async (ctx, { documentId, forceOcr, attempt = 1 }): Promise<void> => {
    const document = await ctx.runMutation(internal.ingest.begin, { documentId });
    if (!document) return;
    const { storageKey, fileType } = document;
    const step = { documentId, storageKey };
    if (fileType === "audio" || fileType === "video") {
      await ctx.runMutation(internal.ingest.settle, {
        ...step,
        status: "ready",
        detail: "AV transcription not enabled",
      });
      return;
    }
    try {
      if (fileType === "image") {
        const lines = readPhotoFacts(await readObject(storageKey, PHOTO_HEAD_BYTES));
        if (lines.length > 0) await ctx.runMutation(internal.ingest.storePhotoFacts, { documentId, lines });
      }
      let ocr = forceOcr === true || fileType === "image";
      if (ocr) await ctx.runMutation(internal.ingest.settle, { ...step, status: "processing_ocr" });
      let text = await extractText(storageKey, fileType, ocr);
      const isScan = text.ok && fileType === "pdf" && text.pages.every((page) => page.trim() === "");
      if (text.ok && isScan && !ocr) {
        if (text.pageCount > MAX_UNASKED_OCR_PAGES) {
          const held = { ...step, status: "ocr_hold" as const, pageCount: text.pageCount };
          return void (await ctx.runMutation(internal.ingest.settle, held));
        }
        ocr = true;
        await ctx.runMutation(internal.ingest.settle, { ...step, status: "processing_ocr" });
        text = await extractText(storageKey, fileType, ocr);
      }
      if (!text.ok) return void (await ctx.runMutation(internal.ingest.fail, { ...step, reason: text.reason }));

      const pages = splitPages(text.pages);
      const method = methodOf(fileType, ocr);
      if (pages.every((page) => page.trim() === "")) {
        const status = fileType === "pdf" ? ("needs_ocr" as const) : ("ready" as const);
        const detail = fileType === "image" ? "Visual-only" : undefined;
        return void (await ctx.runMutation(internal.ingest.settle, {
          ...step,
          status,
          detail,
          pageCount: text.pageCount,
        }));
      }
      while (await ctx.runMutation(internal.ingest.dropPages, step));
      for (let from = 0; from < pages.length; ) {
        const part = takePart(pages, from);
        await ctx.runMutation(internal.ingest.storePages, { ...step, method, firstPage: from + 1, pages: part });
        from += part.length;
      }
      await ctx.runMutation(internal.ingest.finish, { ...step, pageCount: text.pageCount });
    } catch (error) {
      if (attempt < MAX_ATTEMPTS) {
        await ctx.scheduler.runAfter(RETRY_MS * attempt, internal.ingest.run, {
          ...{ documentId, forceOcr, attempt: attempt + 1 },
        });
      } else {
        const errorMessage = "The file could not be read just now. Try again later.";
        await ctx.runMutation(internal.ingest.settle, { ...step, status: "error", errorMessage });
      }
      throw error;
    }
  },
});

/** As many pages as fit into one write. */
function takePart(pages: string[], from: number): string[] {
  let room = BYTES_AT_ONCE;
  let to = from + 1;
  while (to < pages.length && to - from < PAGES_AT_ONCE && room > 0) room -= (pages[to++]?.length ?? 0) * 3;
  return pages.slice(from, to);
}

const step = { documentId: v.id("documents"), storageKey: v.string() };

export const begin = internalMutation({
  args: { documentId: v.id("documents") },
  handler: async (ctx, { documentId }): Promise<Pick<Doc<"documents">, "storageKey" | "fileType"> | null> => {
    const document = await ctx.db.get(documentId);
    if (!document) return null;
    await ctx.db.patch(documentId, { status: "processing", updatedAt: Date.now() });
    return { storageKey: document.storageKey, fileType: document.fileType };
  },
});

export const settle = internalMutation({
  args: {
    ...step,
    status: documentStatus,
    detail: maybeText,
    errorMessage: maybeText,
    pageCount: maybeNumber,
  },
  handler: async (ctx, { detail: statusDetail, pageCount, status, errorMessage, ...args }) => {
    await change(ctx, args, { status, statusDetail, errorMessage, ...(pageCount !== undefined && { pageCount }) });
  },
});

export const fail = internalMutation({
  args: { ...step, reason: v.string() },
  handler: async (ctx, { reason, ...args }) => {
    await change(ctx, args, FAILURES[reason as ExtractionFailure]);
  },
});

async function change(
  ctx: MutationCtx,
  { documentId, storageKey }: Pick<Doc<"documents">, "storageKey"> & { documentId: Doc<"documents">["_id"] },
  patch: Partial<Doc<"documents">>,
): Promise<Doc<"documents"> | null> {
  const document = await ctx.db.get(documentId);
  if (document?.storageKey !== storageKey) return null;
  await ctx.db.patch(documentId, { ...patch, updatedAt: Date.now() });
  const changed = await ctx.db.get(documentId);
  if (changed && !changed.status.startsWith("processing")) await afterReading(ctx, changed);
  return changed;
}

async function afterReading(ctx: MutationCtx, document: Doc<"documents">): Promise<void> {
  await afterFile(ctx, document);
  const { _id: documentId, storageKey } = document;
  if (document.source === "generated")
    await ctx.scheduler.runAfter(0, internal.reviews.run, { documentId, storageKey });
}

/** Removes some pages of an earlier reading; true while there may be more. */
export const dropPages = internalMutation({
  args: step,
  handler: async (ctx, { documentId, storageKey }): Promise<boolean> => {
    if ((await ctx.db.get(documentId))?.storageKey !== storageKey) return false;
    const pages = await ctx.db
      .query("documentPages")
      .withIndex("by_document", (q) => q.eq("documentId", documentId))
      .take(PAGES_AT_ONCE / 5);
    for (const page of pages) await ctx.db.delete(page._id);
    return pages.length > 0;
  },
});

export const storePages = internalMutation({
  args: { ...step, method: extractionMethod, firstPage: v.number(), pages: texts },
  handler: async (ctx, { documentId, storageKey, method, firstPage, pages }) => {
    if ((await ctx.db.get(documentId))?.storageKey !== storageKey) return;
    for (const [index, text] of pages.entries()) {
      await ctx.db.insert("documentPages", {
        documentId,
        pageNumber: firstPage + index,
        text,
        extractionMethod: method,
      });
    }
  },
});

export const storePhotoFacts = internalMutation({
  args: { documentId: v.id("documents"), lines: v.array(v.object({ label: v.string(), value: v.string() })) },
  handler: async (ctx, { documentId, lines }) => {
    const former = await ctx.db
      .query("photoMetadata")
      .withIndex("by_document", (q) => q.eq("documentId", documentId))
      .first();
    if (former) await ctx.db.patch(former._id, { lines });
    else if (await ctx.db.get(documentId)) await ctx.db.insert("photoMetadata", { documentId, lines });
  },
});

export const finish = internalMutation({
  args: { ...step, pageCount: v.number() },
  handler: async (ctx, { pageCount, ...args }) => {
    const first = await ctx.db
      .query("documentPages")
      .withIndex("by_document", (q) => q.eq("documentId", args.documentId))
      .take(5);
    const pages = first.map((page) => page.text ?? "");
    const before = await ctx.db.get(args.documentId);
    if (!before) return;
    const ready = {
      status: "ready" as const,
      statusDetail: undefined,
      errorMessage: undefined,
      passwordLocked: undefined,
    };
    const document = await change(ctx, args, { ...ready, pageCount, ...proposalsFor(before, pages) });
    if (!document) return;
    await addManifest(ctx, document, pages);
    await noteDuplicates(ctx, document);
    await noteForMap(ctx, document);
  },
});

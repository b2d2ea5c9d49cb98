import { v } from "convex/values";
import { internal } from "../_generated/api";
import type { Doc, Id } from "../_generated/dataModel";
import { internalAction, internalMutation, type MutationCtx } from "../_generated/server";
import { requireRecord } from "../access";
import { getsPdfCopy } from "../lib/documents/fileTypes";
import { deleteFiles } from "../lib/erase";
import { mutation } from "../lib/mutation";
import { convertFile, copyKey } from "../lib/reading/readingService";
import { watchWork } from "../lib/reading/startReading";
import { oneOf } from "../schema/fields";

type Status = "unavailable" | "pending" | "ready";

/** Asks for a PDF copy of a document that the window can't show as it is. */
export const requestRendition = mutation({
  args: { documentId: v.id("documents"), retryGaveUp: v.optional(v.literal(true)) },
  handler: async (ctx, { documentId, retryGaveUp }): Promise<Status> =>
    orderRendition(ctx, await requireRecord(ctx, "read", documentId), retryGaveUp),
});

export async function orderRendition(
  ctx: MutationCtx,
  { _id: documentId, fileType, pdfRenditionStatus: status, storageKey }: Doc<"documents">,
  retryGaveUp = false,
): Promise<Status> {
  if (!getsPdfCopy(fileType)) return "unavailable";
  if (status === "ready" || status === "pending") return status;
  if (status) {
    // The program that converts may have been installed since, so it is tried again. Whoever waits is told what is known:
    // "in a few seconds" would never come true for most of these.
    if (status === "unavailable" || retryGaveUp) {
      await ctx.scheduler.runAfter(0, internal.intake.docxRender.convert, { documentId, storageKey });
    }
    return "unavailable";
  }
  await schedule(ctx, { documentId, storageKey }, 0);
  await watchWork(ctx, documentId);
  return "pending";
}

type Source = { documentId: Id<"documents">; storageKey: string };

async function schedule(ctx: MutationCtx, args: Source, delayMs: number): Promise<void> {
  const renditionJob = await ctx.scheduler.runAfter(delayMs, internal.intake.docxRender.convert, args);
  await ctx.db.patch(args.documentId, { pdfRenditionStatus: "pending", renditionJob });
}

const source = { documentId: v.id("documents"), storageKey: v.string() };

export const convert = internalAction({
  args: source,
  handler: async (ctx, args): Promise<void> => {
    const key = copyKey(args.storageKey, "pdf");
    try {
      const copy = await convertFile(args.storageKey, key);
      if ("busySeconds" in copy) {
        return void (await ctx.runMutation(internal.intake.docxRender.postpone, {
          ...args,
          seconds: copy.busySeconds,
        }));
      }
      const status = copy.status === "unneeded" ? "unavailable" : copy.status;
      await ctx.runMutation(internal.intake.docxRender.settle, { ...args, status, key });
    } catch (error) {
      await ctx.runMutation(internal.intake.docxRender.settle, { ...args, status: "failed", key });
      throw error;
    }
  },
});

export const postpone = internalMutation({
  args: { ...source, seconds: v.number() },
  handler: async (ctx, { seconds, ...args }) => {
    if ((await ctx.db.get(args.documentId))?.storageKey === args.storageKey) await schedule(ctx, args, seconds * 1000);
  },
});

export const settle = internalMutation({
  args: { ...source, status: oneOf("ready", "failed", "unavailable"), key: v.string() },
  handler: async (ctx, { documentId, storageKey, status, key }) => {
    const document = await ctx.db.get(documentId);
    // A newer version has come meanwhile: this copy shows the old one.
    const isCurrent = document?.storageKey === storageKey;
    if (isCurrent) {
      const copy = status === "ready" ? { pdfRenditionKey: key } : {};
      await ctx.db.patch(documentId, { pdfRenditionStatus: status, ...copy });
    } else if (status === "ready") await deleteFiles(ctx, [key]);
  },
});

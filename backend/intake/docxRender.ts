import { v } from "convex/values";
import { internal } from "../_generated/api";
import { internalAction, internalMutation, mutation } from "../_generated/server";
import { requireRecord } from "../access";
import { deleteFiles } from "../lib/erase";
import { convertToPdf } from "../lib/ingest";
import { oneOf } from "../schema/fields";

const CONVERTIBLE = ["docx", "doc", "xlsx", "pptx", "eml", "msg"];

type Status = "unavailable" | "pending" | "ready";

/** Asks for a PDF copy of a document that the window can't show as it is. */
export const requestRendition = mutation({
  args: { documentId: v.id("documents"), retryGaveUp: v.optional(v.literal(true)) },
  handler: async (ctx, { documentId, retryGaveUp }): Promise<Status> => {
    const { fileType, pdfRenditionStatus: status, storageKey } = await requireRecord(ctx, "read", documentId);
    if (!CONVERTIBLE.includes(fileType)) return "unavailable";
    if (status === "ready" || status === "pending") return status;
    if (status && !retryGaveUp) return "unavailable";
    await ctx.db.patch(documentId, { pdfRenditionStatus: "pending" });
    await ctx.scheduler.runAfter(0, internal.intake.docxRender.convert, { documentId, storageKey });
    return "pending";
  },
});

const source = { documentId: v.id("documents"), storageKey: v.string() };

export const convert = internalAction({
  args: source,
  handler: async (ctx, args): Promise<void> => {
    const key = `${args.storageKey.slice(0, args.storageKey.lastIndexOf("/"))}/${crypto.randomUUID()}.pdf`;
    const status = await convertToPdf(args.storageKey, key);
    await ctx.runMutation(internal.intake.docxRender.settle, { ...args, status, key });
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

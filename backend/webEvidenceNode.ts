/** Downloads the files of a captured web page; for the firm's own people only. */
import { v } from "convex/values";
import { CAPTURE_FILES } from "../shared/capture-files";
import { internal } from "./_generated/api";
import { action, internalQuery } from "./_generated/server";
import { findRecord } from "./access";
import { notFound } from "./lib/errors";
import { downloadAddress } from "./lib/fileAddresses";
import { oneOf } from "./schema/fields";

const file = { evidenceId: v.id("webEvidence"), file: oneOf("pdf", "png", "txt", "json") };

export const evidenceFileUrl = action({
  args: { ...file, disposition: v.optional(v.literal("attachment")) },
  handler: async (ctx, { disposition, ...args }): Promise<{ url: string }> => {
    const found = await ctx.runQuery(internal.webEvidenceNode.findFile, args);
    if (!found) return notFound("This capture has no such file.");
    return { url: await downloadAddress(found.key, disposition && `${found.itemId}-${CAPTURE_FILES[args.file]}`) };
  },
});

export const findFile = internalQuery({
  args: file,
  handler: async (ctx, { evidenceId, file }): Promise<{ key: string; itemId: string } | null> => {
    const evidence = await findRecord(ctx, "write", "webEvidence", evidenceId);
    const key = evidence?.keys[file];
    return key ? { key, itemId: evidence.itemId } : null;
  },
});

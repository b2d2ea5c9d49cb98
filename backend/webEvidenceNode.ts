/** Downloads the files of a captured web page; for the firm's own people only. */
import { v } from "convex/values";
import { CAPTURE_FILES } from "../shared/documents/capture-files";
import { internal } from "./_generated/api";
import { action, internalMutation } from "./_generated/server";
import { findRecord } from "./access";
import { downloadAddress } from "./lib/documents/fileAddresses";
import { notFound } from "./lib/errors";
import { isSupport, logDownload } from "./lib/supportDownloads";
import { oneOf } from "./schema/fields";

/**
 * Both functions take these fields. The action adds the disposition for itself and strips it again
 * before the inner call, whose validator would refuse an extra field.
 */
const file = { evidenceId: v.id("webEvidence"), file: oneOf("pdf", "png", "txt", "json") };

export const evidenceFileUrl = action({
  args: { ...file, disposition: v.optional(v.literal("attachment")) },
  handler: async (ctx, { disposition, ...args }): Promise<{ url: string }> => {
    const found = await ctx.runMutation(internal.webEvidenceNode.takeFile, args);
    if (!found) return notFound("This capture has no such file.");
    // The file name goes along only when an attachment is asked for; without a disposition
    // undefined is passed in its place.
    return { url: await downloadAddress(found.key, disposition && found.filename) };
  },
});

/**
 * A mutation though it reads, for it may write a log entry, and that happens before the key leaves
 * it.
 */
export const takeFile = internalMutation({
  args: file,
  handler: async (ctx, { evidenceId, file }): Promise<{ key: string; filename: string } | null> => {
    const evidence = await findRecord(ctx, "write", "webEvidence", evidenceId);
    const key = evidence?.keys[file];
    // No record or no key for this kind of file cuts the lookup short, so those cases and a
    // missing matter all end in null.
    const matter = key && (await ctx.db.get(evidence.matterId));
    if (!matter) return null;
    const filename = `${evidence.itemId}-${CAPTURE_FILES[file]}`;
    const { _id: matterId, organizationId } = matter;
    if (await isSupport(ctx, organizationId)) await logDownload(ctx, { organizationId, matterId, filename });
    return { key, filename };
  },
});

/** Takes in a firm's letterhead from a Word file, finds the placeholders in it, and prints a preview. */
import { v } from "convex/values";
import { internal } from "./_generated/api";
import type { Doc, Id } from "./_generated/dataModel";
import { action, internalAction, internalMutation, internalQuery, type MutationCtx } from "./_generated/server";
import { findOrg, requireOrg, requireUser } from "./access";
import { downloadAddress, type UploadTicket, uploadTicket } from "./lib/documents/fileAddresses";
import { extensionOf } from "./lib/documents/paths";
import { consumeTicket, issueTicket } from "./lib/documents/uploadTickets";
import { deleteFiles } from "./lib/erase";
import { invalid, refuse } from "./lib/errors";
import { logFirmChange } from "./lib/firm/firmChangesLog";
import { findLetterhead, findShownLine } from "./lib/firm/letterheads";
import { convertFile, copyKey } from "./lib/reading/readingService";
import { MAX_LETTERHEAD_BYTES } from "./lib/word/letterheadFile";
import { takeLetterhead } from "./lib/word/wordService";
import { maybeText } from "./schema/fields";
import { letterheadFile } from "./schema/people";

const organization = { organizationId: v.id("organizations") };
/**
 * Shared by requestUploadUrl and issue, because the action hands its arguments on unchanged.
 */
const file = { ...organization, fileName: v.string(), contentType: v.string(), sizeBytes: v.number() };

export const requestUploadUrl = action({
  args: file,
  handler: async (ctx, args): Promise<UploadTicket> => {
    // Both checks come before the ticket, so an unsuitable file is turned away before anything is
    // uploaded.
    if (extensionOf(args.fileName) !== "docx") invalid("The letterhead must be a Word document (.docx).");
    if (args.sizeBytes > MAX_LETTERHEAD_BYTES) invalid("The letterhead may have at most 10 MB.");
    return uploadTicket(await ctx.runMutation(internal.letterheadNode.issue, args), args);
  },
});

export const issue = internalMutation({
  args: file,
  handler: async (ctx, { fileName, ...upload }): Promise<string> => {
    // The action itself checks no rights. This throws before a ticket exists, and so no upload
    // address is made either.
    await requireOrg(ctx, "orgAdmin", upload.organizationId);
    const user = await requireUser(ctx);
    // take looks for this purpose when the ticket is spent, so that a file uploaded for something
    // else can't become a letterhead.
    const ticket = { ...upload, filename: fileName, purpose: "letterhead" as const, userId: user._id };
    return issueTicket(ctx, `org_${upload.organizationId}/letterhead`, ticket);
  },
});

export const finalizeUpload = action({
  args: { storageKey: v.string(), fileName: v.string() },
  handler: async (ctx, args): Promise<null> => {
    // The ticket is spent first: only then is it sure that the file may be read at all.
    const organizationId = await ctx.runMutation(internal.letterheadNode.take, { storageKey: args.storageKey });
    const file = await takeLetterhead(args.storageKey);
    if ("refused" in file) {
      // The ticket is spent by now and no row names the file, so nothing else would clear it away.
      await ctx.runAction(internal.storage.deleteObjects, { keys: [args.storageKey] });
      return invalid(file.refused);
    }
    // frameText isn't kept with the letterhead; findOldAddress takes it from the file again when
    // it needs it.
    const { frameText, ...description } = file;
    await ctx.runMutation(internal.letterheadNode.store, {
      ...args,
      organizationId,
      ...description,
      // The same file uploaded anew counts as a new one, so that every computer takes it over.
      contentHash: `${file.contentHash}-${Date.now()}`,
    });
    return null;
  },
});

export const take = internalMutation({
  args: { storageKey: v.string() },
  handler: async (ctx, { storageKey }): Promise<Id<"organizations">> => {
    const user = await requireUser(ctx);
    const { purpose, organizationId } = await consumeTicket(ctx, storageKey, user._id);
    if (purpose !== "letterhead" || !organizationId) {
      return refuse("FORBIDDEN", "That file was not uploaded as a letterhead.");
    }
    // Asked again, because somebody may have stopped being an admin between the request for the
    // address and the end of the upload.
    return (await requireOrg(ctx, "orgAdmin", organizationId))._id;
  },
});

export const store = internalMutation({
  args: letterheadFile,
  handler: async (ctx, letterhead) => {
    await requireOrg(ctx, "orgAdmin", letterhead.organizationId);
    // Read before the insert, because afterwards the firm has two rows for a moment and the new
    // one could be taken for the former.
    const former = await findLetterhead(ctx, letterhead.organizationId);
    // A replacement keeps the firm's choice: where the former was turned off, the new one is off
    // too. A first letterhead starts turned on.
    await ctx.db.insert("letterheads", { ...letterhead, updatedAt: Date.now(), enabled: former?.enabled ?? true });
    if (former) await drop(ctx, former);
    await logFirmChange(ctx, letterhead.organizationId, "letterhead", former?.fileName);
    // The scheduled run starts once this mutation has been committed, so storePreview can find the
    // new row.
    await ctx.scheduler.runAfter(0, internal.letterheadNode.preparePreview, { storageKey: letterhead.storageKey });
  },
});

/** Prints the letterhead, so that it can be looked at. Where the printer is busy it comes back later. */
export const preparePreview = internalAction({
  args: { storageKey: v.string() },
  handler: async (ctx, { storageKey }): Promise<void> => {
    // Derived from the letterhead's own key, so a repeated attempt writes to the same place.
    const previewKey = copyKey(storageKey, "pdf");
    const copy = await convertFile(storageKey, previewKey);
    if ("busySeconds" in copy) {
      // The wait comes in seconds and runAfter takes milliseconds: 5 becomes 5000. No outcome is
      // stored yet, so the letterhead keeps its present state until then.
      await ctx.scheduler.runAfter(copy.busySeconds * 1000, internal.letterheadNode.preparePreview, { storageKey });
      return;
    }
    const isReady = copy.status === "ready";
    // Leaving previewKey out is how storePreview learns that the printing failed.
    await ctx.runMutation(internal.letterheadNode.storePreview, { storageKey, ...(isReady && { previewKey }) });
  },
});

export const storePreview = internalMutation({
  args: { storageKey: v.string(), previewKey: maybeText },
  handler: async (ctx, { storageKey, previewKey }) => {
    const letterhead = await findByKey(ctx, storageKey);
    // Both fields are set together: a key clears an earlier failure, and a failure clears an
    // earlier key. So a row doesn't carry both.
    if (letterhead) await ctx.db.patch(letterhead._id, { previewKey, previewFailed: previewKey ? undefined : true });
    // Replaced or removed meanwhile.
    else if (previewKey) await deleteFiles(ctx, [previewKey]);
  },
});

/** Looks for lines of a former address in the header and footer of a letterhead. */
export const findOldAddress = internalAction({
  args: { storageKey: v.string(), gone: v.array(v.string()) },
  handler: async (ctx, { storageKey, gone }): Promise<void> => {
    const file = await takeLetterhead(storageKey);
    // A file that is refused and one without any of the lines both give undefined, and the
    // letterhead stays as it is.
    const oldAddress = "refused" in file ? undefined : findShownLine(file.frameText, gone);
    if (oldAddress) await ctx.runMutation(internal.letterheadNode.storeOldAddress, { storageKey, oldAddress });
  },
});

export const storeOldAddress = internalMutation({
  args: { storageKey: v.string(), oldAddress: v.string() },
  handler: async (ctx, { storageKey, oldAddress }) => {
    const letterhead = await findByKey(ctx, storageKey);
    if (letterhead) await ctx.db.patch(letterhead._id, { oldAddress });
  },
});

/**
 * Goes by the file and not by the firm. The background steps may end after the letterhead was
 * replaced, and their results must not land on the row that followed it.
 */
const findByKey = (ctx: MutationCtx, storageKey: string): Promise<Doc<"letterheads"> | null> =>
  ctx.db
    .query("letterheads")
    .withIndex("by_storage_key", (q) => q.eq("storageKey", storageKey))
    .first();

/**
 * Removes the row together with its files, for store when it replaces a letterhead and for
 * removeOf. A letterhead that has no preview has no previewKey, hence the filter.
 */
async function drop(ctx: MutationCtx, letterhead: Doc<"letterheads">): Promise<void> {
  await ctx.db.delete(letterhead._id);
  await deleteFiles(
    ctx,
    [letterhead.storageKey, letterhead.previewKey].filter((key) => key !== undefined),
  );
}

export const remove = action({
  args: organization,
  handler: async (ctx, args): Promise<null> => ctx.runMutation(internal.letterheadNode.removeOf, args),
});

export const removeOf = internalMutation({
  args: organization,
  handler: async (ctx, { organizationId }): Promise<null> => {
    const letterhead = await findLetterhead(ctx, (await requireOrg(ctx, "orgAdmin", organizationId))._id);
    // Removing what is already gone is no error and leaves no entry in the log.
    if (!letterhead) return null;
    await drop(ctx, letterhead);
    // The name comes from the row read above, which is still in memory after drop has deleted it.
    await logFirmChange(ctx, organizationId, "letterhead", letterhead.fileName);
    return null;
  },
});

export const requestDownloadUrl = action({
  args: organization,
  handler: async (ctx, args): Promise<{ downloadUrl: string } | null> => {
    const keys = await ctx.runQuery(internal.letterheadNode.keysOf, args);
    // Null where the caller isn't a member of the firm or the firm has no letterhead.
    return keys && { downloadUrl: await downloadAddress(keys.storageKey) };
  },
});

export const requestPreviewUrl = action({
  args: organization,
  handler: async (ctx, args): Promise<{ downloadUrl: string } | null> => {
    let keys = await ctx.runQuery(internal.letterheadNode.keysOf, args);
    if (keys?.previewFailed) {
      // The program that prints it may have been installed since.
      await ctx.runAction(internal.letterheadNode.preparePreview, { storageKey: keys.storageKey });
      // preparePreview hands back nothing; its outcome is in the row, so the row has to be read
      // again.
      keys = await ctx.runQuery(internal.letterheadNode.keysOf, args);
    }
    // Reached with the mark still set where the new attempt failed too, or where the printer was
    // busy and the attempt was put off.
    if (keys?.previewFailed) return invalid("This letterhead can't be shown as a PDF here.");
    // Null means that there is no letterhead to show or that its first preview isn't printed yet.
    return keys?.previewKey ? { downloadUrl: await downloadAddress(keys.previewKey) } : null;
  },
});

export const keysOf = internalQuery({
  args: organization,
  handler: async (
    ctx,
    { organizationId },
  ): Promise<Pick<Doc<"letterheads">, "storageKey" | "previewKey" | "previewFailed"> | null> => {
    // Being a member is enough to look at the letterhead; uploading and removing ask for an admin.
    const firm = await findOrg(ctx, "member", organizationId);
    return firm && findLetterhead(ctx, firm._id);
  },
});

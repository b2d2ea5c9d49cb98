/** Opens drafts for editing, and saves what people wrote as new versions of the document. */
import { v } from "convex/values";
import { internal } from "./_generated/api";
import type { Id } from "./_generated/dataModel";
import { action, internalAction, internalMutation, internalQuery } from "./_generated/server";
import { requireRecord } from "./access";
import { latestVersion } from "./lib/documents/documentVersions";
import { isDraft } from "./lib/drafts/draftState";
import { currentPaper, findDraft, isTooLarge, saveSnapshot, wholeDocOf } from "./lib/drafts/draftSteps";
import { receiveExternal } from "./lib/drafts/externalVersions";
import {
  addEdited,
  type Finished,
  type PaperToBuild,
  type Saved,
  saveEdited,
  takeEdited,
} from "./lib/drafts/saveVersion";
import { fileToRead, saveReading, takeReading } from "./lib/drafts/wordReadings";
import { deleteFiles } from "./lib/erase";
import { invalid } from "./lib/errors";
import { type FileToRead, readAsPaper } from "./lib/word/wordService";

const ofDocument = { documentId: v.id("documents") };

/**
 * Given by open before anything is stored, and by finishImport when saveReading keeps nothing.
 */
const TOO_LARGE = {
  ok: false as const,
  message: "This draft is too large to edit here.",
  reasons: ["Edit the Word file instead."],
};

/**
 * The version's id travels with its file, so that whatever is read from the file can later be
 * matched to the version it came from.
 */
type Newest = { versionId: Id<"documentVersions">; file: FileToRead };
type Opened = { ok: true } | { ok: false; message: string; reasons?: string[] };

export const openForEditing = action({
  args: { ...ofDocument, acceptsCaution: v.optional(v.literal(true)) },
  handler: async (ctx, { documentId }): Promise<Opened> =>
    ctx.runMutation(internal.liveDraftsNode.open, { documentId }),
});

/**
 * Calling it again for a draft that is already open changes nothing and answers ok. Convex runs a
 * mutation as one transaction, so two people who open the same draft at once can't both insert a
 * row.
 */
export const open = internalMutation({
  args: ofDocument,
  handler: async (ctx, { documentId }): Promise<Opened> => {
    const document = await requireRecord(ctx, "contribute", documentId);
    if (await findDraft(ctx, documentId)) return { ok: true };
    // A document that isn't a draft gets no paper here, and so ends in the refusal below instead
    // of needing one of its own.
    const paper = isDraft(document) ? await currentPaper(ctx, documentId) : undefined;
    const doc = wholeDocOf(paper);
    if (doc && isTooLarge(doc)) return TOO_LARGE;
    // The row needs a matter as well as a text, so a draft outside any matter is refused too.
    if (!paper || !doc || !document.matterId) {
      return { ok: false, message: "This draft can't be edited here.", reasons: ["Ask Tolvo to rebuild it."] };
    }
    // This id ties the row to its snapshots. The row starts at version 0 and so does the snapshot
    // saved below: the two numbers must agree.
    const syncId = crypto.randomUUID();
    await ctx.db.insert("liveDrafts", {
      documentId,
      matterId: document.matterId,
      path: document.sourcePath ?? document.relativePath ?? document.filename,
      syncId,
      savedSyncVersion: 0,
      latestVersion: 0,
      baseVersionId: paper.versionId,
    });
    // In the same transaction as the insert, so no draft row is ever seen without its first
    // snapshot.
    await saveSnapshot(ctx, syncId, 0, doc);
    return { ok: true };
  },
});

/** Reads a Word draft of the firm's own into the form that the editor needs. */
export const importForEditing = action({
  args: ofDocument,
  // Reading the file happens between two mutations, because a transaction can't wait for an
  // outside service. Nothing is locked meanwhile, so finishImport has to check again what
  // beginImport found.
  handler: async (ctx, args): Promise<Opened> => {
    const { file, versionId } = await ctx.runMutation(internal.liveDraftsNode.beginImport, args);
    const read = await readAsPaper(file);
    if (!read.ok)
      return {
        ok: false,
        message: "This Word file can't be edited here. Change it in Word, or ask Tolvo to.",
        reasons: read.reasons,
      };
    // The paper crosses as JSON text, since the mutation's validator takes the spec as a string.
    return ctx.runMutation(internal.liveDraftsNode.finishImport, { versionId, spec: JSON.stringify(read.paper) });
  },
});

export const beginImport = internalMutation({
  args: ofDocument,
  handler: async (ctx, { documentId }): Promise<Newest> => {
    const document = await requireRecord(ctx, "contribute", documentId);
    const newest = await fileToRead(ctx, documentId);
    return newest && isDraft(document) ? newest : invalid("Only Word drafts can be edited here.");
  },
});

export const finishImport = internalMutation({
  args: { versionId: v.id("documentVersions"), spec: v.string() },
  // Access is asked for again, this time through the version, and the document is taken from that
  // version rather than from the caller.
  handler: async (ctx, { versionId, spec }): Promise<Opened> => {
    const { documentId } = await requireRecord(ctx, "contribute", versionId);
    // If version 3 was being read while version 4 arrived, the text of 3 must not be stored as
    // that of the document.
    const isCurrent = (await latestVersion(ctx, documentId))?._id === versionId;
    if (!isCurrent) return { ok: false, message: "A newer version has come meanwhile. Try again." };
    // The reading is stored first, and an open draft is told of it only if that succeeded.
    if (await saveReading(ctx, documentId, spec)) {
      // A draft that is open with an earlier text takes it in.
      await receiveExternal(ctx, documentId);
      return { ok: true };
    }
    return TOO_LARGE;
  },
});

/** Of a draft that is changed in place; nobody has asked for it. */
export const readWordFile = internalAction({
  args: ofDocument,
  // The counterpart of importForEditing without a person: it checks no access and gives no
  // message, and does nothing if there is no file to read.
  handler: async (ctx, args): Promise<void> => {
    const newest = await ctx.runQuery(internal.liveDraftsNode.newestFile, args);
    if (!newest) return;
    const read = await readAsPaper(newest.file);
    // A file that can't be read still goes on to finishReading, without a spec, so that
    // takeReading hears of the failure as well.
    const spec = read.ok ? JSON.stringify(read.paper) : undefined;
    await ctx.runMutation(internal.liveDraftsNode.finishReading, { ...args, versionId: newest.versionId, spec });
  },
});

export const newestFile = internalQuery({
  args: ofDocument,
  handler: async (ctx, { documentId }): Promise<Newest | null> => (await fileToRead(ctx, documentId)) ?? null,
});

export const finishReading = internalMutation({
  args: { ...ofDocument, versionId: v.id("documentVersions"), spec: v.optional(v.string()) },
  handler: (ctx, reading): Promise<void> => takeReading(ctx, reading),
});

export const saveVersion = action({
  args: ofDocument,
  // An action has no database of its own, so saveEdited can read and write only through queries
  // and mutations that it runs.
  handler: (ctx, { documentId }): Promise<Saved> => saveEdited(ctx, documentId),
});

export const beginSave = internalMutation({
  args: ofDocument,
  handler: (ctx, { documentId }): Promise<PaperToBuild> => takeEdited(ctx, documentId),
});

export const dropSave = internalMutation({
  args: { storageKey: v.string() },
  handler: async (ctx, { storageKey }) => deleteFiles(ctx, [storageKey]),
});

/**
 * The arguments are handed to addEdited as one object, so the names here must stay those that it
 * expects. Without newestId the caller knew of no newest version.
 */
export const finishSave = internalMutation({
  args: {
    ...ofDocument,
    version: v.number(),
    savedBefore: v.number(),
    newestId: v.optional(v.id("documentVersions")),
    spec: v.string(),
    storageKey: v.string(),
    sizeBytes: v.number(),
  },
  handler: (ctx, built): Promise<Finished> => addEdited(ctx, built),
});

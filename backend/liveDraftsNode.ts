/** Opens drafts for editing, and saves what people wrote as new versions of the document. */
import { v } from "convex/values";
import { docToPaper, readPaper } from "../shared/editor/paper";
import { wordToPaper } from "../shared/editor/word-to-paper";
import { baseName } from "../shared/file-names";
import { internal } from "./_generated/api";
import type { Id } from "./_generated/dataModel";
import { action, internalMutation } from "./_generated/server";
import { requireRecord, requireUser } from "./access";
import { addVersion, latestVersion } from "./lib/documents";
import { isDraft } from "./lib/drafts/draftState";
import {
  currentPaper,
  documentAt,
  findDraft,
  isTooLarge,
  paperOf,
  saveSnapshot,
  wholeDocOf,
} from "./lib/drafts/draftSteps";
import { fitsStructure, saveStructure } from "./lib/drafts/editorStructures";
import { receiveExternal } from "./lib/drafts/externalVersions";
import { followEdit } from "./lib/drafts/mendedFlags";
import { deleteFiles } from "./lib/erase";
import { invalid, notFound } from "./lib/errors";
import { newKey, readObject } from "./lib/objectStorage";
import { personName } from "./lib/people";
import { buildPaper } from "./lib/reading/readingService";
import { audit } from "./lib/writeAudit";

const ofDocument = { documentId: v.id("documents") };

const TOO_LARGE = {
  ok: false as const,
  message: "This draft is too large to edit here.",
  reasons: ["Edit the Word file instead."],
};

type Opened = { ok: true } | { ok: false; message: string; reasons?: string[] };

export const openForEditing = action({
  args: { ...ofDocument, acceptsCaution: v.optional(v.literal(true)) },
  handler: async (ctx, { documentId }): Promise<Opened> =>
    ctx.runMutation(internal.liveDraftsNode.open, { documentId }),
});

export const open = internalMutation({
  args: ofDocument,
  handler: async (ctx, { documentId }): Promise<Opened> => {
    const document = await requireRecord(ctx, "read", documentId);
    if (await findDraft(ctx, documentId)) return { ok: true };
    const paper = isDraft(document) ? await currentPaper(ctx, documentId) : undefined;
    const doc = wholeDocOf(paper);
    if (doc && isTooLarge(doc)) return TOO_LARGE;
    if (!paper || !doc || !document.matterId) {
      return { ok: false, message: "This draft can't be edited here.", reasons: ["Ask Tolvo to rebuild it."] };
    }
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
    await saveSnapshot(ctx, syncId, 0, doc);
    return { ok: true };
  },
});

/** Reads a Word draft of the firm's own into the form that the editor needs. */
export const importForEditing = action({
  args: ofDocument,
  handler: async (ctx, args): Promise<Opened> => {
    const { storageKey, versionId } = await ctx.runMutation(internal.liveDraftsNode.beginImport, args);
    const read = wordToPaper(await readObject(storageKey));
    if (!read.ok)
      return {
        ok: false,
        message: "This Word file can't be edited here. Change it in Word, or ask Tolvo to.",
        reasons: read.reasons,
      };
    return ctx.runMutation(internal.liveDraftsNode.finishImport, { versionId, spec: JSON.stringify(read.paper) });
  },
});

export const beginImport = internalMutation({
  args: ofDocument,
  handler: async (ctx, { documentId }): Promise<{ storageKey: string; versionId: Id<"documentVersions"> }> => {
    const document = await requireRecord(ctx, "write", documentId);
    const version = await latestVersion(ctx, documentId);
    if (!version || !isDraft(document)) return invalid("Only Word drafts can be edited here.");
    return { storageKey: version.storageKey, versionId: version._id };
  },
});

export const finishImport = internalMutation({
  args: { versionId: v.id("documentVersions"), spec: v.string() },
  handler: async (ctx, { versionId, spec }): Promise<Opened> => {
    const { documentId } = await requireRecord(ctx, "write", versionId);
    const isCurrent = (await latestVersion(ctx, documentId))?._id === versionId;
    if (!isCurrent) return { ok: false, message: "A newer version has come meanwhile. Try again." };
    if (await saveStructure(ctx, documentId, { spec })) {
      // A draft that is open with an earlier text takes it in.
      await receiveExternal(ctx, documentId);
      return { ok: true };
    }
    return TOO_LARGE;
  },
});

type Saved = { failures?: { message: string }[]; checkedAgainst?: string; superseded: boolean };

export const saveVersion = action({
  args: ofDocument,
  handler: async (ctx, { documentId }): Promise<Saved> => {
    const { version, newestId, ...paper } = await ctx.runMutation(internal.liveDraftsNode.beginSave, { documentId });
    const { failures, checkedAgainst, sizeBytes } = await buildPaper(paper);
    const { targetKey: storageKey, spec } = paper;
    const saved = { documentId, version, newestId, spec, storageKey, sizeBytes };
    if (failures.length > 0) {
      await ctx.runMutation(internal.liveDraftsNode.dropSave, { storageKey });
      return { failures, ...(checkedAgainst && { checkedAgainst }), superseded: false };
    }
    return { superseded: !(await ctx.runMutation(internal.liveDraftsNode.finishSave, saved)) };
  },
});

type PaperToBuild = {
  version: number;
  newestId?: Id<"documentVersions">;
  spec: string;
  title: string;
  targetKey: string;
  earlierKey?: string;
};

export const beginSave = internalMutation({
  args: ofDocument,
  handler: async (ctx, { documentId }): Promise<PaperToBuild> => {
    const document = await requireRecord(ctx, "write", documentId);
    const draft = await findDraft(ctx, documentId);
    const base = draft && (await ctx.db.get(draft.baseVersionId));
    const spec = base && readPaper((await paperOf(ctx, base))?.spec ?? "");
    if (!draft || !spec) return notFound("This draft isn't open for editing.");
    const doc = await documentAt(ctx, draft.syncId, draft.latestVersion);
    const edited = JSON.stringify(docToPaper(doc, spec));
    // Saved without its structure, the draft could neither be edited nor saved again.
    if (!fitsStructure(edited) || isTooLarge(doc)) {
      return invalid("This draft has grown too large to be saved here. Move a part of it into another document.");
    }
    return {
      version: draft.latestVersion,
      newestId: (await latestVersion(ctx, documentId))?._id,
      spec: edited,
      title: baseName(document.filename).replace(/\.[^.]+$/, ""),
      ...(spec.stationery && { earlierKey: base.storageKey }),
      targetKey: newKey(document.storageKey.split("/").slice(0, 2).join("/"), document.filename),
    };
  },
});

export const dropSave = internalMutation({
  args: { storageKey: v.string() },
  handler: async (ctx, { storageKey }) => deleteFiles(ctx, [storageKey]),
});

/** False when the draft has changed since its text was taken, or another version has come that nobody was told of. */
export const finishSave = internalMutation({
  args: {
    ...ofDocument,
    version: v.number(),
    newestId: v.optional(v.id("documentVersions")),
    spec: v.string(),
    storageKey: v.string(),
    sizeBytes: v.number(),
  },
  handler: async (ctx, { documentId, version, newestId, spec, storageKey, sizeBytes }): Promise<boolean> => {
    const document = await requireRecord(ctx, "write", documentId);
    const user = await requireUser(ctx);
    const draft = await findDraft(ctx, documentId);
    if (draft?.latestVersion !== version || (await latestVersion(ctx, documentId))?._id !== newestId) {
      await deleteFiles(ctx, [storageKey]);
      return false;
    }
    const base = await ctx.db.get(draft.baseVersionId);
    const paper = base && (await paperOf(ctx, base));
    const court = paper?.court;
    const facts = { source: "editor" as const, byAgent: false, actorUserId: user._id, revisedBy: personName(user) };
    const baseVersionId = await addVersion(
      ctx,
      document,
      { storageKey, sizeBytes },
      { ...facts, syncVersion: version },
    );
    await saveStructure(ctx, documentId, { spec, court });
    await followEdit(ctx, documentId, paper?.spec, spec);
    await ctx.db.patch(draft._id, { savedSyncVersion: version, baseVersionId, externalVersion: undefined });
    const versionNumber = (await ctx.db.get(baseVersionId))?.versionNumber;
    await audit(ctx, {
      action: "doc.generated.revised",
      matterId: document.matterId,
      documentId,
      metadata: { filename: document.filename, versionNumber, sizeBytes, system: false },
    });
    return true;
  },
});

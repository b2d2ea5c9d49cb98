/** Opens drafts for editing, and saves what people wrote as new versions of the document. */
import { v } from "convex/values";
import { docToPaper, readPaper } from "../shared/editor/paper";
import { internal } from "./_generated/api";
import { action, internalMutation } from "./_generated/server";
import { requireRecord, requireUser } from "./access";
import { audit } from "./lib/audit";
import { addVersion } from "./lib/documents";
import { isDraft } from "./lib/draftState";
import { saveStructure } from "./lib/editorStructures";
import { deleteFiles } from "./lib/erase";
import { notFound } from "./lib/errors";
import { buildPaper } from "./lib/ingest";
import { currentPaper, docOfPaper, documentAt, findDraft, paperOf, saveSnapshot } from "./lib/liveDrafts";
import { baseName } from "./lib/paths";
import { personName } from "./lib/people";
import { newKey } from "./lib/storage";

const ofDocument = { documentId: v.id("documents") };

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
    const doc = docOfPaper(paper);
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

type Saved = { failures?: { message: string }[]; checkedAgainst?: string; superseded: boolean };

export const saveVersion = action({
  args: ofDocument,
  handler: async (ctx, { documentId }): Promise<Saved> => {
    const { version, ...paper } = await ctx.runMutation(internal.liveDraftsNode.beginSave, { documentId });
    const { failures, checkedAgainst, sizeBytes } = await buildPaper(paper);
    const { targetKey: storageKey, spec } = paper;
    const saved = { documentId, version, spec, storageKey, sizeBytes };
    if (failures.length > 0) {
      await ctx.runMutation(internal.liveDraftsNode.dropSave, { storageKey });
      return { failures, ...(checkedAgainst && { checkedAgainst }), superseded: false };
    }
    return { superseded: !(await ctx.runMutation(internal.liveDraftsNode.finishSave, saved)) };
  },
});

type PaperToBuild = { version: number; spec: string; title: string; targetKey: string };

export const beginSave = internalMutation({
  args: ofDocument,
  handler: async (ctx, { documentId }): Promise<PaperToBuild> => {
    const document = await requireRecord(ctx, "write", documentId);
    const draft = await findDraft(ctx, documentId);
    const base = draft && (await ctx.db.get(draft.baseVersionId));
    const spec = base && readPaper((await paperOf(ctx, base))?.spec ?? "");
    if (!draft || !spec) return notFound("This draft isn't open for editing.");
    const doc = await documentAt(ctx, draft.syncId, draft.latestVersion);
    return {
      version: draft.latestVersion,
      spec: JSON.stringify(docToPaper(doc, spec)),
      title: baseName(document.filename).replace(/\.[^.]+$/, ""),
      targetKey: newKey(document.storageKey.split("/").slice(0, 2).join("/"), document.filename),
    };
  },
});

export const dropSave = internalMutation({
  args: { storageKey: v.string() },
  handler: async (ctx, { storageKey }) => deleteFiles(ctx, [storageKey]),
});

/** False when the draft has changed since its text was taken. */
export const finishSave = internalMutation({
  args: { ...ofDocument, version: v.number(), spec: v.string(), storageKey: v.string(), sizeBytes: v.number() },
  handler: async (ctx, { documentId, version, spec, storageKey, sizeBytes }): Promise<boolean> => {
    const document = await requireRecord(ctx, "write", documentId);
    const user = await requireUser(ctx);
    const draft = await findDraft(ctx, documentId);
    if (draft?.latestVersion !== version) {
      await deleteFiles(ctx, [storageKey]);
      return false;
    }
    const base = await ctx.db.get(draft.baseVersionId);
    const court = base ? (await paperOf(ctx, base))?.court : undefined;
    const facts = { source: "editor" as const, byAgent: false, actorUserId: user._id, revisedBy: personName(user) };
    const baseVersionId = await addVersion(
      ctx,
      document,
      { storageKey, sizeBytes },
      { ...facts, syncVersion: version },
    );
    await saveStructure(ctx, documentId, { spec, court });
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

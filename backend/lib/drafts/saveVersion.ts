/** Saves what people wrote in the editor as a new version of their draft, or refuses to. */
import { docToPaper, readPaper } from "../../../shared/editor/paper";
import { hasSuggestions } from "../../../shared/editor/suggest-changes";
import { baseName } from "../../../shared/file-names";
import { internal } from "../../_generated/api";
import type { Id } from "../../_generated/dataModel";
import type { ActionCtx, MutationCtx } from "../../_generated/server";
import { requireRecord, requireUser } from "../../access";
import { addVersion, latestVersion } from "../documents/documentVersions";
import { newKey } from "../documents/objectStorage";
import { deleteFiles } from "../erase";
import { invalid, notFound } from "../errors";
import { namesOfWriters } from "../namesakes";
import { buildPaper } from "../reading/readingService";
import { audit } from "../writeAudit";
import {
  docOfPaper,
  documentAt,
  findDraft,
  isChangedInPlace,
  isTooLarge,
  type LiveDraft,
  type PaperRow,
  paperOf,
  replaceDraft,
  stepsBetween,
} from "./draftSteps";
import { fitsStructure, saveStructure } from "./editorStructures";
import { followEdit } from "./mendedFlags";

/** What was saved; a text with failures is not, and its file goes again. */
export type Saved = { failures?: { message: string }[]; checkedAgainst?: string; superseded: boolean };

/** So often at most a save begins anew because a colleague has saved or dropped edits of the draft at the same moment. */
const TRIES = 3;

export async function saveEdited(ctx: ActionCtx, documentId: Id<"documents">): Promise<Saved> {
  let paper: PaperToBuild = await ctx.runMutation(internal.liveDraftsNode.beginSave, { documentId });
  for (let tries = 1; ; tries++) {
    const saved = await saveTaken(ctx, documentId, paper);
    if (!("newer" in saved)) return saved;
    if (!saved.newer || tries === TRIES) return { superseded: true };
    paper = saved.newer;
  }
}

async function saveTaken(
  ctx: ActionCtx,
  documentId: Id<"documents">,
  { version, savedBefore, newestId, ...paper }: PaperToBuild,
): Promise<Saved | { newer: PaperToBuild | undefined }> {
  const { failures, checkedAgainst, sizeBytes, refusal, spec: told = "" } = await buildPaper(paper);
  if (refusal) return invalid(`Not saved: ${refusal} Change it in Word, or ask Tolvo to.`);
  const { targetKey: storageKey } = paper;
  const spec = told && fitsStructure(told) ? told : paper.spec;
  const saved = { documentId, version, savedBefore, newestId, spec, storageKey, sizeBytes };
  if (failures.length > 0) {
    await ctx.runMutation(internal.liveDraftsNode.dropSave, { storageKey });
    return { failures, ...(checkedAgainst && { checkedAgainst }), superseded: false };
  }
  const outcome: Finished = await ctx.runMutation(internal.liveDraftsNode.finishSave, saved);
  return outcome === "saved" ? { superseded: false } : { newer: outcome === "overtaken" ? undefined : outcome };
}

export type PaperToBuild = {
  version: number;
  /** The draft's saved version at that moment. */
  savedBefore: number;
  newestId?: Id<"documentVersions">;
  spec: string;
  title: string;
  targetKey: string;
  earlierKey: string;
  earlierSpec: string;
};

/** The text as it stands in the editor now. */
export async function takeEdited(ctx: MutationCtx, documentId: Id<"documents">): Promise<PaperToBuild> {
  const document = await requireRecord(ctx, "contribute", documentId);
  const draft = await findDraft(ctx, documentId);
  const base = draft && (await ctx.db.get(draft.baseVersionId));
  const earlierSpec = (base && (await paperOf(ctx, base))?.spec) ?? "";
  const spec = base && readPaper(earlierSpec);
  if (!draft || !spec) return notFound("This draft isn't open for editing.");
  const doc = await documentAt(ctx, draft.syncId, draft.latestVersion);
  const edited = JSON.stringify(docToPaper(doc, spec));
  // Saved without its structure, the draft could neither be edited nor saved again.
  if (!fitsStructure(edited) || isTooLarge(doc)) {
    return invalid("This draft has grown too large to be saved here. Move a part of it into another document.");
  }
  return {
    version: draft.latestVersion,
    savedBefore: draft.savedSyncVersion,
    newestId: (await latestVersion(ctx, documentId))?._id,
    spec: edited,
    title: baseName(document.filename).replace(/\.[^.]+$/, ""),
    earlierKey: base.storageKey,
    // A paper that is changed in place says itself how it was.
    earlierSpec: spec.document ? "" : earlierSpec,
    targetKey: newKey(document.storageKey.split("/").slice(0, 2).join("/"), document.filename),
  };
}

export type BuiltPaper = {
  documentId: Id<"documents">;
  version: number;
  savedBefore: number;
  newestId?: Id<"documentVersions"> | undefined;
  spec: string;
  storageKey: string;
  sizeBytes: number;
};

/** "overtaken": another version has come from elsewhere, which somebody has to look at first. Else what to save instead. */
export type Finished = "saved" | "overtaken" | PaperToBuild;

/** Saves the text as it was taken. What was typed since stays in the draft as unsaved edits. */
export async function addEdited(
  ctx: MutationCtx,
  { documentId, version, savedBefore, newestId, spec, storageKey, sizeBytes }: BuiltPaper,
): Promise<Finished> {
  const document = await requireRecord(ctx, "contribute", documentId);
  const user = await requireUser(ctx);
  const draft = await findDraft(ctx, documentId);
  const newest = await latestVersion(ctx, documentId);
  if (draft?.savedSyncVersion !== savedBefore || newest?._id !== newestId) {
    await deleteFiles(ctx, [storageKey]);
    if (newest?._id === newestId) return takeEdited(ctx, documentId);
    const savedByColleague = newest?._id === draft?.baseVersionId ? newest?.syncVersion : undefined;
    if (savedByColleague === undefined) return "overtaken";
    return savedByColleague < version ? takeEdited(ctx, documentId) : "saved";
  }
  const base = await ctx.db.get(draft.baseVersionId);
  const paper = base && (await paperOf(ctx, base));
  const court = paper?.court;
  const unsaved = await stepsBetween(ctx, draft.syncId, draft.savedSyncVersion, version);
  const writerIds = [...new Set(unsaved.flatMap(({ userId }) => userId ?? []))];
  const actor = { actorUserId: user._id, writerIds, organizationId: document.organizationId };
  const revisedBy = await namesOfWriters(ctx, actor);
  const facts = { source: "editor" as const, byAgent: false, actorUserId: user._id, writerIds, revisedBy };
  const baseVersionId = await addVersion(ctx, document, { storageKey, sizeBytes }, { ...facts, syncVersion: version });
  await saveStructure(ctx, documentId, { spec, court });
  await followEdit(ctx, documentId, paper?.spec, spec);
  const rest = { baseVersionId, externalVersion: undefined };
  if (draft.latestVersion > version) {
    const savedSize = (await documentAt(ctx, draft.syncId, version)).content.size;
    await ctx.db.patch(draft._id, { savedSyncVersion: version, savedSize, ...rest });
  } else {
    const savedSyncVersion = await followFile(ctx, draft, await paperOf(ctx, { _id: baseVersionId }));
    await ctx.db.patch(draft._id, { savedSyncVersion, ...rest });
  }
  const versionNumber = (await ctx.db.get(baseVersionId))?.versionNumber;
  await audit(ctx, {
    action: "doc.generated.revised",
    matterId: document.matterId,
    documentId,
    metadata: { filename: document.filename, versionNumber, sizeBytes, system: false },
  });
  return "saved";
}

/** The open draft of a paper that is changed in place gets the form that its file has now. */
async function followFile(ctx: MutationCtx, draft: LiveDraft, paper: PaperRow | undefined): Promise<number> {
  const wanted = isChangedInPlace(paper) ? docOfPaper(paper) : undefined;
  const current = wanted && (await documentAt(ctx, draft.syncId, draft.latestVersion));
  // What nobody has decided on is in the draft only.
  return current && !hasSuggestions(current) ? replaceDraft(ctx, draft, wanted) : draft.latestVersion;
}

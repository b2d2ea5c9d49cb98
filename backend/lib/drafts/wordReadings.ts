/**
 * When a draft's Word file is read without anybody asking: a paper that is changed in place is read again with each
 * version made elsewhere, and one that was read into sections once, when nobody has unsaved edits in it.
 */
import { readPaper } from "../../../shared/editor/paper";
import { internal } from "../../_generated/api";
import type { Doc, Id } from "../../_generated/dataModel";
import type { MutationCtx, QueryCtx } from "../../_generated/server";
import { latestVersion } from "../documents/documentVersions";
import { docOfPaper, findDraft, isChangedInPlace, type LiveDraft, paperOf, replaceDraft } from "./draftSteps";
import { saveStructure } from "./editorStructures";
import { receiveExternal } from "./externalVersions";
import { hasUnsavedEdits } from "./unsavedEdits";

/** What our builder makes has its editor's form from the start; what was read from a file has it later. */
const IMPORTED_AFTER_MS = 1000;
const isImported = (paper: Doc<"editorStructures">, version: Doc<"documentVersions">): boolean =>
  paper._creationTime - version._creationTime > IMPORTED_AFTER_MS;

/** Somebody may save in Word several times before anybody opens the paper here. Each may have a form of a megabyte. */
const VERSIONS_BACK = 10;

/** The last version that our builder has set, unless the paper has been changed in place since. */
async function lastBuilt(ctx: QueryCtx, documentId: Id<"documents">) {
  const versions = ctx.db.query("documentVersions").withIndex("by_document", (q) => q.eq("documentId", documentId));
  for (const version of await versions.order("desc").take(VERSIONS_BACK)) {
    const paper = await newestPaper(ctx, version._id);
    if (isChangedInPlace(paper ?? undefined)) return undefined;
    if (paper && !isImported(paper, version)) return { version, paper };
  }
  return undefined;
}

const newestPaper = (ctx: QueryCtx, versionId: Id<"documentVersions">) =>
  ctx.db
    .query("editorStructures")
    .withIndex("by_version", (q) => q.eq("versionId", versionId))
    .order("desc")
    .first();

/** The newest version's file, with what a reader has to know of it: Word leaves out how our builder made it. */
export async function fileToRead(ctx: QueryCtx, documentId: Id<"documents">) {
  const version = await latestVersion(ctx, documentId);
  if (!version) return undefined;
  const built = await lastBuilt(ctx, documentId);
  const earlier = { earlierKey: built?.version.storageKey ?? "", earlierSpec: built?.paper.spec ?? "" };
  return { versionId: version._id, file: { storageKey: version.storageKey, ...earlier } };
}

/** Keeps what was read of the newest version's file. A court paper goes on having its court's page. */
export async function saveReading(ctx: MutationCtx, documentId: Id<"documents">, spec: string): Promise<boolean> {
  const built = readPaper(spec)?.document ? undefined : await lastBuilt(ctx, documentId);
  return saveStructure(ctx, documentId, { spec, court: built?.paper.court });
}

/** Called when somebody opens a draft that nobody had open. */
export async function readOldImport(ctx: MutationCtx, draft: LiveDraft): Promise<void> {
  const version = await ctx.db.get(draft.baseVersionId);
  if (!version || hasUnsavedEdits(draft)) return;
  const paper = await newestPaper(ctx, version._id);
  if (paper && isImported(paper, version) && !isChangedInPlace(paper)) await scheduleReading(ctx, draft.documentId);
}

export const scheduleReading = async (ctx: MutationCtx, documentId: Id<"documents">): Promise<void> =>
  void (await ctx.scheduler.runAfter(0, internal.liveDraftsNode.readWordFile, { documentId }));

type Reading = {
  documentId: Id<"documents">;
  versionId: Id<"documentVersions"> /** None: the editor can't open it. */;
  spec?: string | undefined;
};

export async function takeReading(ctx: MutationCtx, { documentId, versionId, spec }: Reading): Promise<void> {
  const [draft, version] = [await findDraft(ctx, documentId), await latestVersion(ctx, documentId)];
  if (version?._id !== versionId) return;
  if (draft?.baseVersionId !== versionId) {
    if (spec) await saveReading(ctx, documentId, spec);
    return receiveExternal(ctx, documentId);
  }
  // The text of the open draft changes with its form: whoever writes in it goes on with the old one.
  if (!spec || hasUnsavedEdits(draft)) return;
  if (!(await saveReading(ctx, documentId, spec))) return;
  const doc = docOfPaper(await paperOf(ctx, version));
  if (doc) await ctx.db.patch(draft._id, { savedSyncVersion: await replaceDraft(ctx, draft, doc) });
}

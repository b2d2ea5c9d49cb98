/**
 * When a draft's Word file is read without anybody asking: a paper that is changed in place is read again with each
 * version made elsewhere, and one that was read into sections once, when nobody has unsaved edits in it.
 */
import { internal } from "../../_generated/api";
import type { Id } from "../../_generated/dataModel";
import type { MutationCtx } from "../../_generated/server";
import { latestVersion } from "../documentVersions";
import { docOfPaper, findDraft, isChangedInPlace, type LiveDraft, paperOf, replaceDraft } from "./draftSteps";
import { saveStructure } from "./editorStructures";
import { receiveExternal } from "./externalVersions";
import { hasUnsavedEdits } from "./unsavedEdits";

/** What our builder makes has its editor's form from the start; what was read from a file has it later. */
const IMPORTED_AFTER_MS = 1000;

/** Called when somebody opens a draft that nobody had open. */
export async function readOldImport(ctx: MutationCtx, draft: LiveDraft): Promise<void> {
  const version = await ctx.db.get(draft.baseVersionId);
  if (!version || hasUnsavedEdits(draft)) return;
  const rows = ctx.db.query("editorStructures").withIndex("by_version", (q) => q.eq("versionId", version._id));
  const paper = await rows.order("desc").first();
  const isImported = paper !== null && paper._creationTime - version._creationTime > IMPORTED_AFTER_MS;
  if (isImported && !isChangedInPlace(paper)) await scheduleReading(ctx, draft.documentId);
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
    if (spec) await saveStructure(ctx, documentId, { spec });
    return receiveExternal(ctx, documentId);
  }
  // The text of the open draft changes with its form: whoever writes in it goes on with the old one.
  if (!spec || hasUnsavedEdits(draft)) return;
  if (!(await saveStructure(ctx, documentId, { spec }))) return;
  const doc = docOfPaper(await paperOf(ctx, version));
  if (doc) await ctx.db.patch(draft._id, { savedSyncVersion: await replaceDraft(ctx, draft, doc) });
}

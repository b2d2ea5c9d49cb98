/** Whether a draft says anything that its newest saved version doesn't: edits that were all undone are none. */
import type { Node } from "@tiptap/pm/model";
import { saysOnceAccepted } from "../../../shared/editor/suggest-changes";
import type { MutationCtx, QueryCtx } from "../../_generated/server";
import { latestVersion } from "../documents/documentVersions";
import { documentAt, type LiveDraft, savedDocument } from "./draftSteps";

export const hasUnsavedEdits = (draft: Pick<LiveDraft, "latestVersion" | "savedSyncVersion">): boolean =>
  draft.latestVersion > draft.savedSyncVersion;

/** Whether people have changed what the newest version says. That already holds what is only proposed in the draft. */
export async function isEditedSinceSaved(ctx: QueryCtx, draft: LiveDraft): Promise<boolean> {
  if (!hasUnsavedEdits(draft)) return false;
  const saved = (await isEarlier(ctx, draft)) ? undefined : await savedDocument(ctx, draft);
  return !saved || !saysOnceAccepted(await documentAt(ctx, draft.syncId, draft.latestVersion), saved);
}

/** Beside a newer version, kept over it or not yet decided on, an earlier text is one to save, however it came about. */
const isEarlier = async (ctx: QueryCtx, draft: LiveDraft): Promise<boolean> =>
  (await latestVersion(ctx, draft.documentId))?._id !== draft.baseVersionId;

type Change = { before: Node; after: Node; version: number };

/** Called with each change that people make: one that brings back the saved text leaves nothing to save. */
export async function noteSavedAgain(ctx: MutationCtx, draft: LiveDraft, change: Change): Promise<void> {
  const { before, after, version } = change;
  const savedSize = hasUnsavedEdits(draft) ? draft.savedSize : before.content.size;
  if (savedSize !== draft.savedSize) await ctx.db.patch(draft._id, { savedSize });
  // Nearly every change leaves another length: the saved text of a long paper isn't read for each of them.
  if (savedSize !== undefined && savedSize !== after.content.size) return;
  if ((await isEarlier(ctx, draft)) || !(await savedDocument(ctx, draft))?.eq(after)) return;
  await noteSavedAt(ctx, draft, version);
}

/** The draft says again what was saved, with the proposals that only its own steps hold. */
export async function noteSavedAt(ctx: MutationCtx, draft: LiveDraft, version: number): Promise<void> {
  await ctx.db.patch(draft._id, { savedSyncVersion: version });
  if (await ctx.db.get(draft.baseVersionId)) await ctx.db.patch(draft.baseVersionId, { syncVersion: version });
}

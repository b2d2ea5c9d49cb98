/** Whether a draft says anything that its newest saved version doesn't: edits that were all undone are none. */
import type { Node } from "@tiptap/pm/model";
import type { MutationCtx } from "../../_generated/server";
import { latestVersion } from "../documentVersions";
import { type LiveDraft, savedDocument } from "./draftSteps";

export const hasUnsavedEdits = (draft: Pick<LiveDraft, "latestVersion" | "savedSyncVersion">): boolean =>
  draft.latestVersion > draft.savedSyncVersion;

type Change = { before: Node; after: Node; version: number };

/** Called with each change that people make: one that brings back the saved text leaves nothing to save. */
export async function noteSavedAgain(ctx: MutationCtx, draft: LiveDraft, change: Change): Promise<void> {
  const { before, after, version } = change;
  const savedSize = hasUnsavedEdits(draft) ? draft.savedSize : before.content.size;
  if (savedSize !== draft.savedSize) await ctx.db.patch(draft._id, { savedSize });
  // Nearly every change leaves another length: the saved text of a long paper isn't read for each of them.
  if (savedSize !== undefined && savedSize !== after.content.size) return;
  // Beside a newer version, kept over it or not yet decided on, an earlier text is one to save, however it came about.
  const isEarlier = (await latestVersion(ctx, draft.documentId))?._id !== draft.baseVersionId;
  if (isEarlier || !(await savedDocument(ctx, draft))?.eq(after)) return;
  await noteSavedAt(ctx, draft, version);
}

/** The draft says again what was saved, with the proposals that only its own steps hold. */
export async function noteSavedAt(ctx: MutationCtx, draft: LiveDraft, version: number): Promise<void> {
  await ctx.db.patch(draft._id, { savedSyncVersion: version });
  if (await ctx.db.get(draft.baseVersionId)) await ctx.db.patch(draft.baseVersionId, { syncVersion: version });
}

/** Versions that were made outside the editor while a draft is open in it. */
import { hasSuggestions, suggestChanges } from "../../../shared/editor/suggest-changes";
import type { Doc, Id } from "../../_generated/dataModel";
import type { MutationCtx } from "../../_generated/server";
import { latestVersion } from "../documents/documentVersions";
import { nameOfActor } from "../namesakes";
import {
  appendSteps,
  docOfPaper,
  documentAt,
  findDraft,
  isChangedInPlace,
  type LiveDraft,
  paperOf,
  replaceDraft,
} from "./draftSteps";
import { hasUnsavedEdits } from "./unsavedEdits";

/**
 * Brings the newest version into the open draft, so that its next save doesn't undo it. What the assistant saves while
 * people work on the paper arrives as proposals, and so does what somebody changes in its Word file beside unsaved
 * edits; other versions wait while there are any. With `isStillDrafting` the same reply wrote the version before:
 * whoever has only watched it being written has nothing to decide.
 */
export async function receiveExternal(
  ctx: MutationCtx,
  documentId: Id<"documents">,
  { isStillDrafting = false } = {},
): Promise<void> {
  const draft = await findDraft(ctx, documentId);
  const version = draft && (await latestVersion(ctx, documentId));
  if (!draft || !version || version._id === draft.baseVersionId) return;
  const paper = await paperOf(ctx, version);
  const wanted = docOfPaper(paper);
  if (!wanted) return hold(ctx, draft, version, "no-structure", version.byAgent ? undefined : "by-person");
  const current = await documentAt(ctx, draft.syncId, draft.latestVersion);
  const base = await ctx.db.get(draft.baseVersionId);
  const isDirty = hasUnsavedEdits(draft);
  const isOpen = (draft.openUntil ?? 0) > Date.now() && !(isStillDrafting && base?.byAgent);
  const isUndecided = hasSuggestions(current);
  // Somebody changed the Word file beside the draft: both belong into the paper.
  const organizationId = (await ctx.db.get(documentId))?.organizationId;
  const byPerson =
    (version.source === "editor" && (await nameOfActor(ctx, { ...version, organizationId }))) || undefined;
  const earlier = base && (await paperOf(ctx, base));
  // A Word file that was built anew, or the other way round: every paragraph would be a proposal.
  const isOtherForm = earlier ? isChangedInPlace(earlier) !== isChangedInPlace(paper) : false;
  if (((!version.byAgent && !byPerson) || isOtherForm) && (isDirty || isUndecided)) {
    return hold(ctx, draft, version, "edits-refused", isDirty ? "unsaved-edits" : "undecided");
  }
  if (!isDirty && !isUndecided && (isOtherForm || !(version.byAgent && isOpen))) {
    return void (await loadExternal(ctx, draft));
  }

  // Its author began with the stored file, which knows nothing of what is only proposed.
  const before = earlier ? docOfPaper(earlier) : undefined;
  const { doc, steps } = suggestChanges({
    current,
    before: before ?? current,
    after: wanted,
    suggestionId: version._id,
    author: byPerson,
  });
  await appendSteps(ctx, draft, doc, steps, "assistant");
  const savedSize = wanted.content.size;
  await ctx.db.patch(draft._id, { baseVersionId: version._id, savedSize, externalVersion: undefined });
}

function hold(
  ctx: MutationCtx,
  draft: LiveDraft,
  { versionNumber }: Doc<"documentVersions">,
  held: "no-structure" | "edits-refused",
  reason?: "unsaved-edits" | "undecided" | "by-person",
): Promise<void> {
  return ctx.db.patch(draft._id, { externalVersion: { versionNumber, held, reason } });
}

/** Puts the newest version in the place of what the draft holds. */
export async function loadExternal(ctx: MutationCtx, draft: LiveDraft): Promise<boolean> {
  const version = await latestVersion(ctx, draft.documentId);
  const wanted = version && docOfPaper(await paperOf(ctx, version));
  if (!wanted) return false;
  const savedSyncVersion = await replaceDraft(ctx, draft, wanted);
  await ctx.db.patch(draft._id, { savedSyncVersion, baseVersionId: version._id, externalVersion: undefined });
  return true;
}

import { internal } from "../../_generated/api";
import type { Doc, Id } from "../../_generated/dataModel";
import type { MutationCtx, QueryCtx } from "../../_generated/server";
import { startIngest } from "../reading/startReading";
import { leavePairs } from "./duplicateDocuments";
import { needsSpeechFile } from "./largeRecordings";

type DocumentRow = Doc<"documents">;
export type VersionFacts = Pick<Doc<"documentVersions">, "source" | "byAgent"> & { note?: string };

type NewContent = Pick<DocumentRow, "storageKey" | "sizeBytes"> & { contentHash?: string };

/** Makes a further version of the document the current one. What was made from the old content is made again. */
export async function addVersion(
  ctx: MutationCtx,
  document: DocumentRow,
  content: NewContent,
  version: VersionFacts & {
    actorUserId: Id<"users">;
    writerIds?: Id<"users">[];
    revisedBy: string;
    syncVersion?: number;
  },
): Promise<Id<"documentVersions">> {
  const { revisedBy, ...facts } = version;
  const latest = await latestVersion(ctx, document._id);
  const versionNumber = (latest?.versionNumber ?? 0) + 1;
  const versionId = await ctx.db.insert("documentVersions", {
    documentId: document._id,
    versionNumber,
    ...facts,
    ...content,
  });
  // Members' computers know the versions by their times. Only a row's own time is never that of another paper, too.
  const { _creationTime: madeAt = Date.now() } = (await ctx.db.get(versionId)) ?? {};
  const now = Math.max(madeAt, contentTimeOf(document) + 1);
  await ctx.db.patch(document._id, {
    contentHash: undefined,
    lockedHash: undefined,
    ...content,
    // That nothing in it is privileged was said of other words. What is privileged stays so until somebody says otherwise.
    ...(document.privilegeFlag === "none" && { privilegeFlag: undefined, privilegeState: undefined }),
    status: "pending",
    statusDetail: undefined,
    errorMessage: undefined,
    updatedAt: now,
    contentUpdatedAt: now,
    versionMeta: { versionNumber, revisedBy, actorUserId: facts.actorUserId, revisedAt: now, note: facts.note },
    pdfRenditionStatus: undefined,
    pdfRenditionKey: undefined,
    imageRenditionKey: undefined,
    ...(await forgetSound(ctx, document, content, now)),
  });
  // Else a file could still be put aside as the copy of one that says something else now.
  await leavePairs(ctx, document);
  await reopenEngagement(ctx, document);
  // Nobody needs to be told of their own change.
  if (!facts.byAgent) await noteViewed(ctx, document, facts.actorUserId, now);
  const { pdfRenditionKey, imageRenditionKey, sidecar } = document;
  const made = [pdfRenditionKey, imageRenditionKey, ...(sidecar?.audioKeys ?? [])].filter((key) => key !== undefined);
  if (made.length > 0) await ctx.scheduler.runAfter(0, internal.storage.deleteObjects, { keys: made });
  const verdicts = ctx.db.query("docQuality").withIndex("by_document", (q) => q.eq("documentId", document._id));
  for (const verdict of await verdicts.collect()) await ctx.db.delete(verdict._id);
  const reports = ctx.db.query("citationReports").withIndex("by_document", (q) => q.eq("documentId", document._id));
  for (const report of await reports.collect()) await ctx.db.patch(report._id, { recheckingSince: Date.now() });
  await startIngest(ctx, document._id);
  return versionId;
}

/** The client has neither been sent nor signed these words. */
async function reopenEngagement(ctx: MutationCtx, { _id, matterId }: DocumentRow): Promise<void> {
  if (!matterId) return;
  const letters = ctx.db.query("engagementLetters").withIndex("by_matter", (q) => q.eq("matterId", matterId));
  for (const { _id: letterId, status, documentId } of await letters.collect()) {
    const isSettled = status === "sent" || status === "signed";
    if (documentId === _id && isSettled) await ctx.db.patch(letterId, { status: "draft" });
  }
}

/** Who speaks in a recording, and what was taken out of it to be written down, says nothing of another one. */
async function forgetSound(
  ctx: MutationCtx,
  { _id, fileType, transcriptDocId, transcriptPdfDocId }: DocumentRow,
  { sizeBytes }: NewContent,
  now: number,
): Promise<Partial<DocumentRow>> {
  const speakers = ctx.db.query("avSpeakers").withIndex("by_document", (q) => q.eq("documentId", _id));
  for (const row of await speakers.collect()) await ctx.db.delete(row._id);
  return {
    sidecar: needsSpeechFile({ fileType, sizeBytes }) ? { needed: true, attempts: 0 } : undefined,
    evidenceLogDocId: undefined,
    // The papers are made anew when somebody asks for them.
    ...((transcriptDocId || transcriptPdfDocId) && { speakersNamedAt: now }),
  };
}

/** Since when the user knows the document: lists mark what has changed after it. */
export async function noteViewed(
  ctx: MutationCtx,
  { _id: documentId, matterId }: DocumentRow,
  userId: Id<"users">,
  at: number,
): Promise<void> {
  if (!matterId) return;
  const views = ctx.db.query("documentViews").withIndex("by_document", (q) => q.eq("documentId", documentId));
  const own = (await views.collect()).find((view) => view.userId === userId);
  if (own) await ctx.db.patch(own._id, { at });
  else await ctx.db.insert("documentViews", { userId, matterId, documentId, at });
}

/** When the document got its present content. */
export const contentTimeOf = ({ contentUpdatedAt, _creationTime }: DocumentRow): number =>
  contentUpdatedAt ?? _creationTime;

export function latestVersion(ctx: QueryCtx, documentId: Id<"documents">): Promise<Doc<"documentVersions"> | null> {
  return ctx.db
    .query("documentVersions")
    .withIndex("by_document", (q) => q.eq("documentId", documentId))
    .order("desc")
    .first();
}

import { internal } from "../_generated/api";
import type { Doc, Id } from "../_generated/dataModel";
import type { MutationCtx, QueryCtx } from "../_generated/server";
import { eraseDocument } from "./erase";
import { needsSpeechFile } from "./largeRecordings";
import { setAside } from "./noteDuplicates";
import { cleanReceivedPath } from "./paths";
import { recordDocument } from "./today/counts";
import { audit } from "./writeAudit";

export type DocumentRow = Doc<"documents">;

export function toDocumentRecord(document: DocumentRow) {
  const { storageKey, sidecar, unlockTries, unlockDeclined, ingestJob, renditionJob, ...shown } = document;
  return { ...shown, createdAt: document._creationTime };
}

export function toLiteRow(document: DocumentRow) {
  const { _id, _creationTime, filename, fileType, relativePath, sourcePath, updatedAt, contentUpdatedAt } = document;
  const { sizeBytes, status, statusDetail, errorMessage, source, provenance, archivedAt, evidenceStatus } = document;
  const { contentHash, folderMappingAppliedAt, isReadingDeclined, pageCount, passwordLocked } = document;
  return {
    _id,
    filename,
    fileType,
    relativePath,
    sourcePath,
    createdAt: _creationTime,
    updatedAt,
    contentUpdatedAt,
    sizeBytes,
    status,
    statusDetail,
    errorMessage,
    isReadingDeclined,
    source,
    provenance,
    archivedAt,
    evidenceStatus,
    contentHash,
    folderMappingAppliedAt,
    pageCount,
    passwordLocked,
    title: titleOf(document),
    documentClass: document.manifestLite?.documentClass,
  };
}

/** What people call the document; without it, its file name stands for it. */
const titleOf = ({ displayTitle, suggestedTitle, suggestedTitleDismissed }: DocumentRow): string | undefined =>
  displayTitle || (suggestedTitleDismissed ? undefined : suggestedTitle) || undefined;

type NewDocument = Omit<
  DocumentRow,
  "_id" | "_creationTime" | "status" | "updatedAt" | "sidecar" | "relativePath" | "uploadedBy"
> & { relativePath?: string; uploadedBy: Id<"users"> };

type VersionFacts = Pick<Doc<"documentVersions">, "source" | "byAgent"> & { note?: string };

/** Takes an uploaded file into the matter or library, with its first version, and starts reading it. */
export async function registerDocument(
  ctx: MutationCtx,
  fields: NewDocument,
  version: VersionFacts = { source: "upload", byAgent: false },
): Promise<Id<"documents">> {
  const documentId = await ctx.db.insert("documents", {
    ...fields,
    relativePath: (fields.relativePath && cleanReceivedPath(fields.relativePath)) || undefined,
    status: "pending",
    updatedAt: Date.now(),
    ...(needsSpeechFile(fields) && { sidecar: { needed: true, attempts: 0 } }),
  });
  await recordDocument(ctx, fields, 1);
  await ctx.db.insert("documentVersions", {
    documentId,
    versionNumber: 1,
    ...version,
    storageKey: fields.storageKey,
    sizeBytes: fields.sizeBytes,
    contentHash: fields.contentHash,
    actorUserId: fields.uploadedBy,
  });
  await startIngest(ctx, documentId);
  return documentId;
}

export type NewContent = Pick<DocumentRow, "storageKey" | "sizeBytes"> & { contentHash?: string };

/** Makes a further version of the document the current one. What was made from the old content is made again. */
export async function addVersion(
  ctx: MutationCtx,
  document: DocumentRow,
  content: NewContent,
  version: VersionFacts & { actorUserId: Id<"users">; revisedBy: string; syncVersion?: number },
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
    ...content,
    status: "pending",
    statusDetail: undefined,
    errorMessage: undefined,
    updatedAt: now,
    contentUpdatedAt: now,
    versionMeta: { versionNumber, revisedBy, revisedAt: now, note: facts.note },
    pdfRenditionStatus: undefined,
    pdfRenditionKey: undefined,
    imageRenditionKey: undefined,
  });
  const renditions = [document.pdfRenditionKey, document.imageRenditionKey].filter((key) => key !== undefined);
  if (renditions.length > 0) await ctx.scheduler.runAfter(0, internal.storage.deleteObjects, { keys: renditions });
  const verdicts = ctx.db.query("docQuality").withIndex("by_document", (q) => q.eq("documentId", document._id));
  for (const verdict of await verdicts.collect()) await ctx.db.delete(verdict._id);
  const reports = ctx.db.query("citationReports").withIndex("by_document", (q) => q.eq("documentId", document._id));
  for (const report of await reports.collect()) await ctx.db.patch(report._id, { recheckingSince: Date.now() });
  await startIngest(ctx, document._id);
  return versionId;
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

export async function startIngest(ctx: MutationCtx, documentId: Id<"documents">, forceOcr?: true): Promise<void> {
  const ingestJob = await ctx.scheduler.runAfter(0, internal.ingest.run, { documentId, ...(forceOcr && { forceOcr }) });
  await ctx.db.patch(documentId, { ingestJob });
  await watchWork(ctx, documentId);
}

const WATCH_MS = 2 * 60_000;

/** Looks now and then whether the work on a document goes on, until it has ended. */
export async function watchWork(ctx: MutationCtx, documentId: Id<"documents">, revivals = 0): Promise<void> {
  await ctx.scheduler.runAfter(WATCH_MS, internal.ingest.watch, { documentId, revivals });
}

/** Takes a document out of the matter or library for good. */
export async function removeDocument(ctx: MutationCtx, document: DocumentRow): Promise<void> {
  const { _id: documentId, matterId, filename, fileType, sizeBytes } = document;
  if (matterId && document.sourcePath) await leaveTombstone(ctx, matterId, document.sourcePath);
  const results = ctx.db.query("investigationResults").withIndex("by_document", (q) => q.eq("documentId", documentId));
  for (const result of await results.collect()) await ctx.db.patch(result._id, { removedFromFiles: true });
  const drafts = ctx.db.query("workProduct").withIndex("by_document", (q) => q.eq("documentId", documentId));
  for (const draft of await drafts.collect()) await ctx.db.delete(draft._id);
  if (!document.archivedAt) await setAside(ctx, document, true);
  await eraseDocument(ctx, document);
  await audit(ctx, {
    action: "doc.delete",
    organizationId: document.organizationId,
    matterId,
    partyId: document.clientPartyId,
    documentId,
    metadata: { filename, fileType, sizeBytes },
  });
}

/** Tells members' computers that a draft of theirs was deleted here, and not merely never uploaded. */
export async function leaveTombstone(ctx: MutationCtx, matterId: Id<"projects">, sourcePath: string): Promise<void> {
  await removeTombstone(ctx, matterId, sourcePath);
  await ctx.db.insert("generatedTombstones", { matterId, sourcePath, deletedAt: Date.now() });
}

export async function removeTombstone(ctx: MutationCtx, matterId: Id<"projects">, sourcePath: string): Promise<void> {
  const old = ctx.db
    .query("generatedTombstones")
    .withIndex("by_matter", (q) => q.eq("matterId", matterId).eq("sourcePath", sourcePath));
  for (const tombstone of await old.collect()) await ctx.db.delete(tombstone._id);
}

export function findGenerated(
  ctx: QueryCtx,
  matterId: Id<"projects">,
  sourcePath: string,
): Promise<DocumentRow | null> {
  return ctx.db
    .query("documents")
    .withIndex("by_matter_path", (q) => q.eq("matterId", matterId).eq("sourcePath", sourcePath))
    .first();
}

/** Somebody has said whose paper it is: nothing is proposed any more. */
export const filedAs = <Origin extends NonNullable<DocumentRow["provenance"]>>(provenance: Origin) => ({
  provenance,
  proposedProvenance: undefined,
  provenanceConfidence: undefined,
});

/** The same for many papers at once. Privilege that was asked about only because of their origin needs no answer then. */
export const shelvedAs = (document: DocumentRow, provenance: NonNullable<DocumentRow["provenance"]>) => ({
  ...filedAs(provenance),
  ...(document.privilegeState === "proposed" &&
    document.privilegeConfidence === undefined && { privilegeState: undefined, privilegeFlag: undefined }),
});

/** Everything in a folder of the case file, at any depth. */
export const documentsBelow = (ctx: QueryCtx, matterId: Id<"projects">, folder: string) =>
  ctx.db
    .query("documents")
    // "0" comes right after "/".
    .withIndex("by_matter_place", (q) =>
      q.eq("matterId", matterId).gt("relativePath", `${folder}/`).lt("relativePath", `${folder}0`),
    );

export const isCaptured = (document: DocumentRow) => document.source === "web_capture";

/** Pages read from a client's web sites lie in the library too, and aren't shown among its files. */
export const isSitePage = (document: DocumentRow) =>
  isCaptured(document) && document.relativePath?.startsWith("Website/") === true;

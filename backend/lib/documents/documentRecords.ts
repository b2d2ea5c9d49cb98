/** What is known of a document, and how an uploaded file becomes one. */
import { diskKey } from "../../../shared/disk-file-names";
import { isStaff } from "../../../shared/matters/roles";
import { blockedKindFor } from "../../../shared/upload-rules";
import type { Doc, Id } from "../../_generated/dataModel";
import type { MutationCtx, QueryCtx } from "../../_generated/server";
import { invalid } from "../errors";
import { refuseEndless } from "../mutation";
import { findMembership } from "../people";
import { startIngest } from "../reading/startReading";
import { recordDocument } from "../today/counts";
import type { VersionFacts } from "./documentVersions";
import { needsSpeechFile } from "./largeRecordings";
import { cleanFileName, cleanReceivedPath, freePath } from "./paths";

export type DocumentRow = Doc<"documents">;

export function toDocumentRecord(document: DocumentRow) {
  const { storageKey, sidecar, unlockTries, unlockDeclined, ingestJob, renditionJob, diskPlace, ...shown } = document;
  const { reviewFlags } = document;
  return {
    ...shown,
    ...(reviewFlags && { reviewFlags: withoutFormerWords(reviewFlags) }),
    createdAt: document._creationTime,
  };
}

/**
 * Words that edits took out are kept for a version that brings them back, and not for whoever came later. So may those be
 * that stood around a place when it was found.
 */
const withoutFormerWords = ({ mended: _, items, ...flags }: NonNullable<DocumentRow["reviewFlags"]>) => ({
  ...flags,
  items: items.map((item) => ({ ...item, snippet: "" })),
});

export function toLiteRow(document: DocumentRow) {
  const { _id, _creationTime, filename, fileType, relativePath, sourcePath, updatedAt, contentUpdatedAt } = document;
  const { sizeBytes, status, statusDetail, errorMessage, source, provenance, archivedAt, evidenceStatus } = document;
  const { contentHash, lockedHash, folderMappingAppliedAt, isReadingDeclined, pageCount } = document;
  const { passwordLocked, besides, byGuest } = document;
  return {
    _id,
    filename,
    fileType,
    relativePath,
    sourcePath,
    besides,
    createdAt: _creationTime,
    updatedAt,
    contentUpdatedAt,
    sizeBytes,
    status,
    statusDetail,
    errorMessage,
    isReadingDeclined,
    source,
    byGuest,
    provenance,
    archivedAt,
    evidenceStatus,
    contentHash,
    lockedHash,
    folderMappingAppliedAt,
    pageCount,
    passwordLocked,
    title: titleOf(document),
    documentClass: document.manifestLite?.documentClass,
  };
}

/** What people call the document; without it, its file name stands for it. */
export const titleOf = ({ displayTitle, suggestedTitle, suggestedTitleDismissed }: DocumentRow): string | undefined =>
  displayTitle || (suggestedTitleDismissed ? undefined : suggestedTitle) || undefined;

type NewDocument = Omit<
  DocumentRow,
  "_id" | "_creationTime" | "status" | "updatedAt" | "sidecar" | "relativePath" | "uploadedBy"
> & { relativePath?: string; uploadedBy: Id<"users"> };

/** Takes an uploaded file into the matter or library, with its first version, and starts reading it. */
export async function registerDocument(
  ctx: MutationCtx,
  fields: NewDocument,
  version: VersionFacts = { source: "upload", byAgent: false },
): Promise<Id<"documents">> {
  // On people's computers the file gets the name that its path ends with.
  const refused = blockedKindFor(fields.filename) ?? blockedKindFor(fields.relativePath ?? "");
  if (refused) return invalid(refused.message);
  const { filename, relativePath, sourcePath, contentHash } = fields;
  refuseEndless({ filename, relativePath, sourcePath, contentHash });
  const documentId = await ctx.db.insert("documents", {
    ...fields,
    filename: cleanFileName(fields.filename),
    relativePath: (fields.relativePath && cleanReceivedPath(fields.relativePath)) || undefined,
    ...(fields.matterId && fields.sourcePath && { diskPlace: diskPlaceOf(fields.matterId, fields.sourcePath) }),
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

export const diskPlaceOf = (matterId: Id<"projects">, sourcePath: string): string =>
  `${matterId}/${diskKey(sourcePath)}`;

/** The path itself, or the first numbered one that no disk takes for another paper's of the matter. */
export async function freeDraftPath(ctx: QueryCtx, matterId: Id<"projects">, path: string): Promise<string> {
  const taken = new Set<string>();
  for (let free = path; ; free = freePath(path, taken)) {
    const place = diskPlaceOf(matterId, free);
    const other = ctx.db.query("documents").withIndex("by_disk_place", (q) => q.eq("diskPlace", place));
    // Right after an update a paper's place on disks may not be noted yet.
    if (!(await other.first()) && !(await findGenerated(ctx, matterId, free))) return free;
    taken.add(diskKey(free));
  }
}

/**
 * Sent by somebody without a seat in the firm, also where a colleague took it in: that says nothing of what it replaces.
 * Whoever has left the firm may take part as a guest since. What support staff bring in, they bring in for the firm.
 */
export async function isFromOutside(ctx: QueryCtx, document: DocumentRow): Promise<boolean> {
  const { organizationId, uploadedBy, source, matterId, byGuest } = document;
  if (source === "file_request") return true;
  const seat = await findMembership(ctx, organizationId, uploadedBy);
  if (seat?.status === "active") return false;
  // Their place ends with their access, and the file stays what it was.
  if (byGuest) return true;
  if (seat) {
    const place =
      matterId &&
      (await ctx.db
        .query("projectMembers")
        .withIndex("by_matter_user", (q) => q.eq("matterId", matterId).eq("userId", uploadedBy))
        .first());
    return place ? document._creationTime >= place._creationTime : false;
  }
  const sender = await ctx.db.get(uploadedBy);
  return !sender || !isStaff(sender);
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

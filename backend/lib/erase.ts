/** What is erased for good with a matter, chat or document, and what stays: bills and the record of conflict checks. */
import { internal } from "../_generated/api";
import type { Doc, Id, TableNames } from "../_generated/dataModel";
import type { MutationCtx } from "../_generated/server";
import { eraseChat } from "./chats/removeMessages";
import { markClientsOf } from "./parties/clientMark";
import { isDraft, recordDocument, recordMatterState } from "./today/counts";
import { audit } from "./writeAudit";

/** Rows of a document, by the index that finds them. */
const OF_DOCUMENT = [
  ["documentSetMembers", "by_document"],
  ["documentManifests", "by_document"],
  ["partyDocuments", "by_document"],
  ["duplicateRelationships", "by_document"],
  ["avSpeakers", "by_document"],
  ["photoMetadata", "by_document"],
  ["citationReports", "by_document"],
  ["corpusCiteChecks", "by_document"],
  ["docQuality", "by_document"],
  ["documentViews", "by_document"],
  ["editorStructures", "by_document"],
  ["documentPages", "by_document"],
] as const;

/** Tables with rows of a matter. */
type OfMatter = { [Table in TableNames]: "matterId" extends keyof Doc<Table> ? Table : never }[TableNames];
/** Rows that go with their document or chat. */
type OfPart =
  | "documents"
  | "documentManifests"
  | "documentSetMembers"
  | "documentViews"
  | "docQuality"
  | "duplicateRelationships"
  | "partyDocuments"
  | "liveDrafts"
  | "chats"
  | "chatMessages"
  | "chatSummaries";
/** Rows that the last step looks at one by one. */
type LooseEnd =
  "requestedUploads" | "uploadTickets" | "feedback" | "investigationResults" | "webEvidence" | "auditEntries";
/** What the firm was billed for, its record of conflict checks, and which computers have cleared their copies. */
type Staying = "usageDays" | "usageEvents" | "usageTotals" | "conflictChecks" | "reclaimAcks";

/** The index that finds a matter's rows. A new table doesn't compile until it is said here how its rows go. */
const OF_MATTER: Readonly<Record<Exclude<OfMatter, OfPart | LooseEnd | Staying>, string>> = {
  matterParties: "by_matter",
  matterTeam: "by_matter",
  projectMembers: "by_matter",
  projectInvites: "by_matter_status",
  matterPresence: "by_matter",
  matterAgentLocks: "by_matter_user",
  feeArrangements: "by_matter",
  engagementLetters: "by_matter",
  filingForms: "by_matter_state",
  setupConfirmations: "by_matter",
  tasks: "by_matter_status",
  matterCalendarEvents: "by_matter",
  removedCalendarEvents: "by_matter",
  documentSets: "by_matter",
  generatedTombstones: "by_matter",
  deletedDocuments: "by_matter",
  uploadConsents: "by_matter",
  fileRequests: "by_matter",
  corpusCiteChecks: "by_matter_file",
  workProduct: "by_matter",
  investigations: "by_matter",
  investigationQueries: "by_matter",
  statuteCheckTotals: "by_matter_jurisdiction",
  unresolvedCitations: "by_matter_pattern",
  clientReads: "by_matter",
  matterMaps: "by_matter",
  missingDocReviews: "by_matter_key",
  clauseDeviations: "by_matter",
  investigationLog: "by_matter",
};

/** So many rows go in one step: large matters must not outgrow a transaction. */
const STEP = 100;
/** Of those that may hold a megabyte each. A row is read twice: to find it, and as it goes. */
const LARGE_ROWS = 6;

/** Removes the matter at once, and everything that hangs on it in steps that follow. */
export async function eraseMatter(ctx: MutationCtx, matter: Doc<"projects">): Promise<void> {
  await markClientsOf(ctx, matter);
  await ctx.db.delete(matter._id);
  await recordMatterState(ctx, matter, matter.status, undefined);
  await audit(ctx, {
    action: "matter.purge",
    organizationId: matter.organizationId,
    matterId: matter._id,
    metadata: { name: matter.name },
  });
  await ctx.scheduler.runAfter(0, internal.retention.eraseMatterRows, { matterId: matter._id });
}

/** Removes up to a step's worth of a matter's rows; false when none were left. */
export async function eraseSomeMatterRows(ctx: MutationCtx, matterId: Id<"projects">): Promise<boolean> {
  const documents = await ctx.db
    .query("documents")
    .withIndex("by_matter", (q) => q.eq("matterId", matterId))
    .take(STEP / 4);
  for (const document of documents) await eraseDocument(ctx, document);
  if (documents.length > 0) return true;

  const chat = await ctx.db
    .query("chats")
    .withIndex("by_matter", (q) => q.eq("matterId", matterId))
    .first();
  if (chat) {
    await eraseChat(ctx, chat);
    return true;
  }
  for (const [table, index] of Object.entries(OF_MATTER)) {
    // Every one of these indexes begins with the matter.
    const rows = await ctx.db
      .query(table as "matterParties")
      .withIndex(index as "by_matter", (q) => q.eq("matterId", matterId))
      .take(STEP);
    for (const row of rows) await ctx.db.delete(row._id);
    if (rows.length > 0) return true;
  }
  return eraseLooseEnds(ctx, matterId);
}

async function eraseLooseEnds(ctx: MutationCtx, matterId: Id<"projects">): Promise<boolean> {
  const uploads = await ctx.db
    .query("requestedUploads")
    .withIndex("by_matter_state", (q) => q.eq("matterId", matterId))
    .take(STEP);
  const results = await ctx.db
    .query("investigationResults")
    .withIndex("by_matter_state", (q) => q.eq("matterId", matterId))
    .take(STEP);
  const keys = uploads.filter((upload) => upload.state === "pending").map((upload) => upload.storageKey);
  for (const result of results) {
    const captures = await ctx.db
      .query("webEvidence")
      .withIndex("by_result", (q) => q.eq("resultId", result._id))
      .collect();
    keys.push(...captures.flatMap((capture) => Object.values(capture.keys).filter((key) => key !== undefined)));
    for (const capture of captures) await ctx.db.delete(capture._id);
  }
  // Files that were sent and never taken into the matter.
  const tickets = await ctx.db
    .query("uploadTickets")
    .withIndex("by_matter_state", (q) => q.eq("matterId", matterId))
    .take(STEP);
  keys.push(...tickets.filter((ticket) => ticket.state === "issued").map((ticket) => ticket.storageKey));
  const reports = await ctx.db
    .query("feedback")
    .withIndex("by_matter", (q) => q.eq("matterId", matterId))
    .take(STEP);
  keys.push(...reports.flatMap(({ screenshotKey }) => screenshotKey ?? []));
  await deleteFiles(ctx, keys);

  const links = [
    ...(await ctx.db
      .query("matterAssociations")
      .withIndex("by_from", (q) => q.eq("fromMatterId", matterId))
      .collect()),
    ...(await ctx.db
      .query("matterAssociations")
      .withIndex("by_to", (q) => q.eq("toMatterId", matterId))
      .collect()),
  ];
  const notes = await ctx.db
    .query("memories")
    .withIndex("by_owner", (q) => q.eq("scope", "matter").eq("ownerId", matterId))
    .take(STEP);
  const entries = await ctx.db
    .query("auditEntries")
    .withIndex("by_matter", (q) => q.eq("matterId", matterId))
    .filter((q) => q.neq(q.field("action"), "matter.purge"))
    .take(STEP);
  const rows = [...uploads, ...results, ...tickets, ...reports, ...links, ...notes, ...entries];
  for (const row of rows) await ctx.db.delete(row._id);
  return rows.length > 0;
}

/** Removes a document for good. What only its own screens read, and its files, go right after. */
export async function eraseDocument(ctx: MutationCtx, document: Doc<"documents">): Promise<void> {
  // Whoever removes one has often put it aside just before.
  const current = await ctx.db.get(document._id);
  if (current && isDraft(current)) await recordDocument(ctx, current, -1);
  await ctx.db.delete(document._id);
  const { _id: documentId, storageKey, pdfRenditionKey, imageRenditionKey, sidecar } = document;
  const own = (await isKeptElsewhere(ctx, storageKey, documentId)) ? undefined : storageKey;
  const keys = [own, pdfRenditionKey, imageRenditionKey, ...(sidecar?.audioKeys ?? [])];
  await deleteFiles(
    ctx,
    keys.filter((key) => key !== undefined),
  );
  await ctx.scheduler.runAfter(0, internal.retention.eraseDocumentRows, { documentId });
}

/** Removes up to a step's worth of a document's rows; false when none were left. */
export async function eraseSomeDocumentRows(ctx: MutationCtx, documentId: Id<"documents">): Promise<boolean> {
  let room = STEP;
  for (const [table, index] of OF_DOCUMENT) {
    const rows = await ctx.db
      .query(table as "documentPages")
      .withIndex(index, (q) => q.eq("documentId", documentId))
      .take(table === "documentPages" ? Math.min(room, LARGE_ROWS) : room);
    for (const row of rows) await ctx.db.delete(row._id);
    room -= rows.length;
    if (room <= 0) return true;
  }
  // Its copies that somebody still has to decide on find another original first: see `leavePairs`.
  const asTarget = await ctx.db
    .query("duplicateRelationships")
    .withIndex("by_target", (q) => q.eq("targetId", documentId))
    .filter((q) => q.neq(q.field("decision"), undefined))
    .take(STEP);
  for (const row of asTarget) await ctx.db.delete(row._id);

  const versions = await ctx.db
    .query("documentVersions")
    .withIndex("by_document", (q) => q.eq("documentId", documentId))
    .take(STEP);
  for (const version of versions) await ctx.db.delete(version._id);
  const keys = versions.map((version) => version.storageKey);
  const isShared = await Promise.all(keys.map((key) => isKeptElsewhere(ctx, key, documentId)));
  await deleteFiles(
    ctx,
    keys.filter((_key, index) => !isShared[index]),
  );

  const draft = await ctx.db
    .query("liveDrafts")
    .withIndex("by_document", (q) => q.eq("documentId", documentId))
    .first();
  if (draft) {
    await ctx.db.delete(draft._id);
    await ctx.scheduler.runAfter(0, internal.retention.eraseDraftSteps, { syncId: draft.syncId });
  }
  return room < STEP || asTarget.length + versions.length > 0;
}

/**
 * A version that was kept as a paper of its own has its file in common with the one it came from, and a filed web page
 * with its capture, which stays as evidence.
 */
async function isKeptElsewhere(ctx: MutationCtx, storageKey: string, documentId: Id<"documents">): Promise<boolean> {
  const holders = ctx.db.query("documentVersions").withIndex("by_key", (q) => q.eq("storageKey", storageKey));
  if ((await holders.collect()).some((version) => version.documentId !== documentId)) return true;
  const page = await ctx.db
    .query("investigationResults")
    .withIndex("by_document", (q) => q.eq("documentId", documentId))
    .first();
  const evidence = page?.evidenceId && (await ctx.db.get(page.evidenceId));
  return Object.values(evidence?.keys ?? {}).includes(storageKey);
}

/** Removes some of what was typed into a draft, each keystroke or two of which is a row; false when nothing was left. */
export async function eraseSomeSteps(ctx: MutationCtx, syncId: string): Promise<boolean> {
  const steps = await ctx.db
    .query("draftSteps")
    .withIndex("by_sync_version", (q) => q.eq("syncId", syncId))
    .take(STEP);
  const copies = await ctx.db
    .query("draftSnapshots")
    .withIndex("by_sync_version", (q) => q.eq("syncId", syncId))
    .take(LARGE_ROWS);
  for (const row of [...steps, ...copies]) await ctx.db.delete(row._id);
  return steps.length + copies.length > 0;
}

/** Removes stored files once the transaction that forgot them is through. */
export async function deleteFiles(ctx: MutationCtx, keys: string[]): Promise<void> {
  if (keys.length > 0) await ctx.scheduler.runAfter(0, internal.storage.deleteObjects, { keys: [...new Set(keys)] });
}

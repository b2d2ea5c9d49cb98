/** Stores a paper that a member's computer has sent: as a new draft, or as the newest version of one. */
import { type Infer, v } from "convex/values";
import { docTypeOf } from "../../../shared/documents/kind-by-filename";
import { baseName } from "../../../shared/file-names";
import { internal } from "../../_generated/api";
import type { Doc, Id } from "../../_generated/dataModel";
import type { MutationCtx } from "../../_generated/server";
import { isGuest } from "../../access";
import { docType, editorStructure, reviewFlags } from "../../schema/documents";
import { maybeText, texts } from "../../schema/fields";
import { noteReviewOfPaper } from "../chats/placesToReview";
import { type DocumentRow, registerDocument } from "../documents/documentRecords";
import { addVersion, contentTimeOf, latestVersion } from "../documents/documentVersions";
import { fileTypeOf } from "../documents/fileTypes";
import { invalid } from "../errors";
import { closedPapers, keepClosedAsSent } from "../guests/closedPapers";
import { nameOfActor } from "../namesakes";
import { createRowReader, WHOLE_ANSWER } from "../rowsWithRoom";
import { audit } from "../writeAudit";
import { removeTombstone } from "./deletedDrafts";
import { currentPaper, isChangedInPlace } from "./draftSteps";
import { saveStructure } from "./editorStructures";
import { receiveExternal } from "./externalVersions";
import { ownOrigin } from "./generatedOrigin";
import { keepBeside } from "./savedAtSameTime";
import { scheduleReading } from "./wordReadings";

/** What the computer says of the paper, beside the file itself. */
export const paperFields = {
  sourcePath: v.string(),
  docType: v.optional(docType),
  reviewFlags: v.optional(reviewFlags),
  generatedFromChatId: v.optional(v.string()),
  generatedFromMessageId: v.optional(v.string()),
  sourceDocumentIds: v.optional(texts),
  draftStructure: v.optional(editorStructure),
  revision: v.optional(v.object({ documentId: v.id("documents"), oldTextExcerpt: v.string() })),
  byPerson: v.optional(v.literal(true)),
  base: v.optional(v.object({ contentUpdatedAt: v.number(), sentKeys: v.optional(texts), contentHash: maybeText })),
};
const paperObject = v.object(paperFields);

export type SentPaper = Infer<typeof paperObject> & Pick<DocumentRow, "storageKey" | "sizeBytes">;

export type Stored = {
  /** What the next save names as its base. */
  contentUpdatedAt: number;
  /** Tolvo reads what somebody has changed in it, and learns from that. */
  isLearnedFrom?: true;
};

type Writer = { userId: Id<"users">; name: string; byGuest: boolean; byAgent: boolean };
/** What is recorded of the paper beside its content. */
type About = Pick<DocumentRow, "docType" | "reviewFlags"> & Awaited<ReturnType<typeof ownOrigin>>;

export const isByAgent = ({ revision, byPerson }: SentPaper, byGuest: boolean): boolean =>
  !revision && !byPerson && !byGuest;

/** `known`: the paper whose newest version it becomes. */
export async function storePaper(
  ctx: MutationCtx,
  matter: Doc<"projects">,
  user: Doc<"users">,
  paper: SentPaper,
  known: DocumentRow | null,
): Promise<Stored | null> {
  const { sourcePath, sizeBytes, revision } = paper;
  const { _id: matterId, organizationId } = matter;
  const byGuest = await isGuest(ctx, matter);
  // Nobody in the firm has checked what an outsider's computer says of a paper: the file itself has to tell.
  const said: Partial<SentPaper> = byGuest ? {} : paper;
  const filename = known?.filename ?? baseName(sourcePath);
  const about: About = {
    docType: paper.docType ?? docTypeOf(filename),
    reviewFlags: said.reviewFlags,
    ...(await ownOrigin(ctx, matterId, said)),
  };
  const byAgent = isByAgent(paper, byGuest);
  const name = byAgent ? "Tolvo" : await nameOfActor(ctx, { actorUserId: user._id, organizationId });
  const writer = { userId: user._id, name, byGuest, byAgent };
  const wasInPlace = known ? isChangedInPlace(await currentPaper(ctx, known._id)) : false;
  const documentId = known
    ? await storeVersion(ctx, known, paper, about, writer)
    : await storeNew(ctx, matter, paper, about, writer);

  await saveStructure(ctx, documentId, said.draftStructure);
  const { generatedFromChatId: chatId, generatedFromMessageId: reply } = about;
  // Somebody has changed the Word file itself: what it says now is read before the open draft hears of it.
  if (wasInPlace && !paper.draftStructure) await scheduleReading(ctx, documentId);
  else {
    const isStillDrafting = reply !== undefined && reply === known?.generatedFromMessageId;
    await receiveExternal(ctx, documentId, { isStillDrafting });
  }
  if (!revision) await removeTombstone(ctx, matterId, sourcePath);
  const isLearnedFrom = await learnFromRevision(ctx, matterId, documentId, paper, writer);
  const versionNumber = (await latestVersion(ctx, documentId))?.versionNumber;
  await audit(ctx, {
    action: known ? "doc.generated.revised" : "doc.generated",
    matterId,
    documentId,
    chatId,
    metadata: { filename, versionNumber, sizeBytes, system: byAgent },
  });
  if (!revision && chatId) await noteReviewOfPaper(ctx, chatId, sourcePath);
  const saved = await ctx.db.get(documentId);
  return saved && { contentUpdatedAt: contentTimeOf(saved), ...(isLearnedFrom && { isLearnedFrom }) };
}

/** Known at once, not only when the text has been read: the same text may come again at any moment. */
const contentOf = ({ storageKey, sizeBytes, base }: SentPaper) => ({
  storageKey,
  sizeBytes,
  contentHash: base?.contentHash,
});

async function storeVersion(
  ctx: MutationCtx,
  known: DocumentRow,
  paper: SentPaper,
  about: About,
  { userId, name, byGuest, byAgent }: Writer,
): Promise<Id<"documents">> {
  const { revision, byPerson, base } = paper;
  const keptBeside = base && (await keepBeside(ctx, known, base));
  await ctx.db.patch(known._id, about);
  await addVersion(ctx, known, contentOf(paper), {
    source: revision || byGuest ? "user_upload" : byPerson ? "editor" : "generated",
    byAgent,
    actorUserId: userId,
    revisedBy: name,
    ...(keptBeside && { note: `${keptBeside.by}’s version is kept as “${keptBeside.filename}”` }),
  });
  return known._id;
}

async function storeNew(
  ctx: MutationCtx,
  { _id: matterId, organizationId }: Doc<"projects">,
  paper: SentPaper,
  about: About,
  { userId, name, byGuest, byAgent }: Writer,
): Promise<Id<"documents">> {
  if (byGuest) await refuseMoreByGuest(ctx, matterId, userId);
  const { sourcePath, base } = paper;
  const filename = baseName(sourcePath);
  const documentId = await registerDocument(
    ctx,
    {
      organizationId,
      matterId,
      filename,
      sourcePath,
      ...contentOf(paper),
      source: "generated",
      provenance: byGuest ? "received" : "tolvo_generated",
      fileType: fileTypeOf(filename),
      uploadedBy: userId,
      ...(byGuest && { byGuest }),
      ...about,
      versionMeta: { versionNumber: 1, revisedBy: name, revisedAt: Date.now() },
    },
    { source: byGuest ? "user_upload" : "generated", byAgent },
  );
  if (!byGuest) {
    await keepClosedAsSent(ctx, matterId, documentId, { sourcePath, contentHash: base?.contentHash });
  }
  return documentId;
}

/** What is learned becomes a note of the matter. Guests read those, and what the firm earns is no business of theirs. */
async function learnFromRevision(
  ctx: MutationCtx,
  matterId: Id<"projects">,
  documentId: Id<"documents">,
  { revision, storageKey }: SentPaper,
  { userId, byGuest }: Writer,
): Promise<boolean> {
  const before = revision?.oldTextExcerpt;
  if (!before || (await closedPapers(ctx, matterId)).has(documentId)) return false;
  await ctx.scheduler.runAfter(0, internal.editLessons.learn, { documentId, storageKey, before, userId, byGuest });
  return true;
}

/** All drafts of a matter are read together when it is closed or shown on Today: a guest's must leave room. */
const MOST_BY_GUEST = 500;

async function refuseMoreByGuest(ctx: MutationCtx, matterId: Id<"projects">, userId: Id<"users">): Promise<void> {
  // Not by who sent them: co-counsel may have added thousands of other files.
  const drafts = ctx.db
    .query("documents")
    .withIndex("by_matter_source", (q) => q.eq("matterId", matterId).eq("source", "generated"))
    .order("desc");
  let theirs = 0;
  for await (const { uploadedBy } of createRowReader(WHOLE_ANSWER).each(drafts)) {
    if (uploadedBy === userId && ++theirs === MOST_BY_GUEST)
      invalid("Guests can't add more drafts here. Add documents to the files instead.");
  }
}

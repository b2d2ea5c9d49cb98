/** Takes in a paper that a member's computer sends: as a new draft, or as a new version of one. */
import { type Infer, v } from "convex/values";
import { baseName } from "../../../shared/file-names";
import { docTypeOf } from "../../../shared/kind-by-filename";
import { internal } from "../../_generated/api";
import type { Doc, Id } from "../../_generated/dataModel";
import type { MutationCtx } from "../../_generated/server";
import { isGuest } from "../../access";
import { docType, editorStructure, reviewFlags } from "../../schema/documents";
import { maybeText, texts } from "../../schema/fields";
import { noteReviewOfPaper } from "../chats/placesToReview";
import { findRenamed, removeTombstone } from "../deletedDrafts";
import { type DocumentRow, findGenerated, registerDocument } from "../documentRecords";
import { addVersion, contentTimeOf, latestVersion } from "../documentVersions";
import { invalid, notFound } from "../errors";
import { fileTypeOf } from "../fileTypes";
import { ownOrigin } from "../generatedOrigin";
import { closedPapers, hadClosed, keepClosed, keepClosedAsSent } from "../guests/closedPapers";
import { nameOfActor } from "../namesakes";
import { personName } from "../people";
import { createRowReader, WHOLE_ANSWER } from "../rowsWithRoom";
import { audit } from "../writeAudit";
import { adoptDraft } from "./adoptDraft";
import { currentPaper, findDraft, isChangedInPlace } from "./draftSteps";
import { saveStructure } from "./editorStructures";
import { receiveExternal } from "./externalVersions";
import { findOtherSidesPaper, mayChange } from "./otherSidesPaper";
import { isMadeFrom, keepBeside, pathBeside } from "./savedAtSameTime";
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

type Paper = Infer<typeof paperObject> & Pick<DocumentRow, "storageKey" | "sizeBytes">;
export type Received = {
  /** What the next save names as its base; below 0 where the text stands beside the firm's. */
  contentUpdatedAt: number;
  /** Where the paper is by now: the sender's copy still has its old name. */
  renamedTo?: string;
  /** Under which name an outsider's version of the firm's paper was saved as a paper of its own. */
  savedAs?: string;
  /** Tolvo reads what somebody has changed in it, and learns from that. */
  isLearnedFrom?: true;
};

/**
 * Takes the paper in as a new one, or as a new version of the one it belongs to. A text that knows nothing of what the
 * firm has got since its writer began stands beside that.
 */
export async function receivePaper(
  ctx: MutationCtx,
  matter: Doc<"projects">,
  user: Doc<"users">,
  paper: Paper,
): Promise<Received | null> {
  const byGuest = await isGuest(ctx, matter);
  const byAgent = isByAgent(paper, byGuest);
  const there = await findThere(ctx, matter._id, paper);
  const wanted = there ?? (await findNamesake(ctx, matter, paper));
  if (!wanted) {
    if (byGuest && (await hadClosed(ctx, matter._id, paper.sourcePath))) {
      return invalid("An earlier draft here had this name. Choose another one.");
    }
    const madeFrom = byAgent ? await adoptDraft(ctx, matter, paper) : null;
    // The draft lies at this place now. The computer knows of no version of it there.
    if (madeFrom) return receivePaper(ctx, matter, user, { ...paper, base: { ...paper.base, ...madeFrom } });
    return savePaper(ctx, matter, user, paper, null);
  }

  const besides = wanted.sourcePath ?? paper.sourcePath;
  const isOutsiders = !(await mayChange(ctx, wanted));
  if (!isOutsiders && !(await isOutdated(ctx, wanted, paper, byAgent))) {
    if (there) return savePaper(ctx, matter, user, paper, wanted);
    const saved = await savePaper(ctx, matter, user, { ...paper, sourcePath: besides }, wanted);
    return saved && { ...saved, renamedTo: besides };
  }

  const { revision: _, base, ...own } = paper;
  // The next save of the same text goes to the same place.
  const isOwnVersion = async (other: DocumentRow) =>
    base !== undefined && isMadeFrom(other, { ...base, contentUpdatedAt: -base.contentUpdatedAt });
  // Guests choose their own names, also that of the attorney whose paper it is.
  const by = byAgent ? "Tolvo" : `${byGuest ? "guest " : ""}${personName(user)}`;
  const sourcePath = await pathBeside(
    ctx,
    matter._id,
    besides,
    by,
    isOutsiders ? (other) => mayChange(ctx, other) : isOwnVersion,
  );
  const former = await findGenerated(ctx, matter._id, sourcePath);
  // By its content a paper that is new here is known for a copy, also of one that is closed to guests.
  const added = { ...own, sourcePath, ...(base && !former && { base }) };
  const saved = await savePaper(ctx, matter, user, added, former);
  // The text of the firm's papers is the firm's: nobody need hear of what somebody from outside has made of it.
  const kept = isOutsiders ? null : await findGenerated(ctx, matter._id, sourcePath);
  if (kept) await ctx.db.patch(kept._id, { besides });
  if (kept && !former) await keepClosed(ctx, wanted, kept._id);
  // A time of no version of the firm's paper: the copy on the sender's computer gives way to the firm's text.
  const answer = isOutsiders ? { savedAs: baseName(sourcePath) } : {};
  return saved && { contentUpdatedAt: isOutsiders ? 0 : -saved.contentUpdatedAt, ...answer };
}

/** What `receivePaper` said of this file, for a computer that the answer hasn't reached. */
export async function answerAgain(ctx: MutationCtx, matter: Doc<"projects">, sent: Paper): Promise<Received> {
  const { storageKey, sourcePath } = sent;
  const paper = await findByKey(ctx, storageKey);
  // Where somebody has replaced it since, a time of no version: the sender's copy is the older one.
  if (paper?.storageKey !== storageKey) return { contentUpdatedAt: 0 };
  const wanted = (await findThere(ctx, matter._id, sent)) ?? (await findNamesake(ctx, matter, sent));
  if (wanted && !(await mayChange(ctx, wanted))) {
    return { contentUpdatedAt: 0, savedAs: baseName(paper.sourcePath ?? paper.filename) };
  }
  const contentUpdatedAt = contentTimeOf(paper);
  if (paper.sourcePath === sourcePath) return { contentUpdatedAt };
  return paper.besides ? { contentUpdatedAt: -contentUpdatedAt } : { contentUpdatedAt, renamedTo: paper.sourcePath };
}

/** The paper that the sender means. */
const findThere = (ctx: MutationCtx, matterId: Id<"projects">, { revision, sourcePath }: Paper) =>
  revision ? requirePaper(ctx, matterId, revision.documentId) : findGenerated(ctx, matterId, sourcePath);

/** The paper that this one would be taken for: it had the name before, or is the other side's in other letters. */
const findNamesake = async (ctx: MutationCtx, matter: Doc<"projects">, paper: Paper) =>
  (await findFormer(ctx, matter._id, paper)) ?? (await findOtherSidesPaper(ctx, matter, paper.sourcePath));

/** The paper that had this name before, if the text comes from it. */
async function findFormer(ctx: MutationCtx, matterId: Id<"projects">, { base, sourcePath }: Paper) {
  const renamed = base && (await findRenamed(ctx, matterId, sourcePath));
  if (!renamed || base.contentUpdatedAt !== 0) return renamed;
  const sent = await Promise.all((base.sentKeys ?? []).map((key) => findByKey(ctx, key)));
  return sent.some((paper) => paper?._id === renamed._id) ? renamed : null;
}

async function findByKey(ctx: MutationCtx, storageKey: string): Promise<DocumentRow | null> {
  const versions = ctx.db.query("documentVersions").withIndex("by_key", (q) => q.eq("storageKey", storageKey));
  const version = await versions.first();
  return version && ctx.db.get(version.documentId);
}

const isByAgent = ({ revision, byPerson }: Paper, byGuest: boolean): boolean => !revision && !byPerson && !byGuest;

async function isOutdated(ctx: MutationCtx, wanted: DocumentRow, { base }: Paper, byAgent: boolean): Promise<boolean> {
  if (!base || isMadeFrom(wanted, base)) return false;
  // Whoever has the paper open gets the assistant's changes as proposals, whatever it began with.
  return !(byAgent && ((await findDraft(ctx, wanted._id))?.openUntil ?? 0) > Date.now());
}

async function savePaper(
  ctx: MutationCtx,
  matter: Doc<"projects">,
  user: Doc<"users">,
  paper: Paper,
  known: DocumentRow | null,
): Promise<Received | null> {
  const { sourcePath, storageKey, sizeBytes, revision, byPerson, base } = paper;
  const byGuest = await isGuest(ctx, matter);
  // Nobody in the firm has checked what an outsider's computer says of a paper: the file itself has to tell.
  const { reviewFlags, draftStructure } = byGuest ? {} : paper;
  const filename = known?.filename ?? baseName(sourcePath);
  const kind = paper.docType ?? docTypeOf(filename);
  const origin = await ownOrigin(ctx, matter._id, byGuest ? {} : paper);
  const byAgent = isByAgent(paper, byGuest);
  const { organizationId } = matter;
  const revisedBy = byAgent ? "Tolvo" : await nameOfActor(ctx, { actorUserId: user._id, organizationId });
  const lastReply = known?.generatedFromMessageId;
  const keptBeside = known && base && (await keepBeside(ctx, known, base));
  const wasInPlace = known ? isChangedInPlace(await currentPaper(ctx, known._id)) : false;
  // Known at once, not only when the text has been read: the same text may come again at any moment.
  const content = { storageKey, sizeBytes, contentHash: base?.contentHash };
  if (byGuest && !known) await refuseMoreByGuest(ctx, matter._id, user._id);

  if (known) {
    await ctx.db.patch(known._id, { docType: kind, reviewFlags, ...origin });
    await addVersion(ctx, known, content, {
      source: revision || byGuest ? "user_upload" : byPerson ? "editor" : "generated",
      byAgent,
      actorUserId: user._id,
      revisedBy,
      ...(keptBeside && { note: `${keptBeside.by}’s version is kept as “${keptBeside.filename}”` }),
    });
  }
  const documentId =
    known?._id ??
    (await registerDocument(
      ctx,
      {
        organizationId,
        matterId: matter._id,
        filename,
        sourcePath,
        ...content,
        source: "generated",
        provenance: byGuest ? "received" : "tolvo_generated",
        docType: kind,
        fileType: fileTypeOf(filename),
        reviewFlags,
        uploadedBy: user._id,
        ...(byGuest && { byGuest }),
        ...origin,
        versionMeta: { versionNumber: 1, revisedBy, revisedAt: Date.now() },
      },
      { source: byGuest ? "user_upload" : "generated", byAgent },
    ));
  if (!known && !byGuest) {
    await keepClosedAsSent(ctx, matter._id, documentId, { sourcePath, contentHash: base?.contentHash });
  }
  await saveStructure(ctx, documentId, draftStructure);
  const reply = origin.generatedFromMessageId;
  // Somebody has changed the Word file itself: what it says now is read before the open draft hears of it.
  if (wasInPlace && !paper.draftStructure) await scheduleReading(ctx, documentId);
  else await receiveExternal(ctx, documentId, { isStillDrafting: reply !== undefined && reply === lastReply });
  if (!revision) await removeTombstone(ctx, matter._id, sourcePath);
  // What is learned becomes a note of the matter. Guests read those, and what the firm earns is no business of theirs.
  const isLearnedFrom = revision?.oldTextExcerpt && !(await closedPapers(ctx, matter._id)).has(documentId);
  if (isLearnedFrom) {
    const edit = { documentId, storageKey, before: revision.oldTextExcerpt };
    const who = { userId: user._id, byGuest };
    await ctx.scheduler.runAfter(0, internal.editLessons.learn, { ...edit, ...who });
  }
  const versionNumber = (await latestVersion(ctx, documentId))?.versionNumber;
  await audit(ctx, {
    action: known ? "doc.generated.revised" : "doc.generated",
    matterId: matter._id,
    documentId,
    chatId: origin.generatedFromChatId,
    metadata: { filename, versionNumber, sizeBytes, system: byAgent },
  });
  if (!revision && origin.generatedFromChatId) await noteReviewOfPaper(ctx, origin.generatedFromChatId, sourcePath);
  const saved = await ctx.db.get(documentId);
  return saved && { contentUpdatedAt: contentTimeOf(saved), ...(isLearnedFrom && { isLearnedFrom }) };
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

async function requirePaper(
  ctx: MutationCtx,
  matterId: Id<"projects">,
  documentId: Id<"documents">,
): Promise<DocumentRow> {
  const paper = await ctx.db.get(documentId);
  return paper?.matterId === matterId ? paper : notFound("This document is no longer there.");
}

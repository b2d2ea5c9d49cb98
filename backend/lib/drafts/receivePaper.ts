/** Decides what becomes of a paper that a member's computer sends: a new draft, or a new version of which one. */
import { baseName } from "../../../shared/file-names";
import type { Doc, Id } from "../../_generated/dataModel";
import type { MutationCtx } from "../../_generated/server";
import { isGuest } from "../../access";
import { type DocumentRow, findGenerated } from "../documents/documentRecords";
import { contentTimeOf } from "../documents/documentVersions";
import { invalid, notFound } from "../errors";
import { hadClosed, keepClosed } from "../guests/closedPapers";
import { personName } from "../people";
import { adoptDraft } from "./adoptDraft";
import { findRenamed } from "./deletedDrafts";
import { findDraft } from "./draftSteps";
import { findOtherSidesPaper, mayChange } from "./otherSidesPaper";
import { isMadeFrom, pathBeside } from "./savedAtSameTime";
import { isByAgent, type SentPaper, type Stored, storePaper } from "./storePaper";

/** Its time is below 0 where the text stands beside the firm's. */
export type Received = Stored & {
  /** Where the paper is by now: the sender's copy still has its old name. */
  renamedTo?: string;
  /** Under which name an outsider's version of the firm's paper was saved as a paper of its own. */
  savedAs?: string;
};

/**
 * Takes the paper in as a new one, or as a new version of the one it belongs to. A text that knows nothing of what the
 * firm has got since its writer began stands beside that.
 */
export async function receivePaper(
  ctx: MutationCtx,
  matter: Doc<"projects">,
  user: Doc<"users">,
  paper: SentPaper,
): Promise<Received | null> {
  const there = await findThere(ctx, matter._id, paper);
  const wanted = there ?? (await findNamesake(ctx, matter, paper));
  if (!wanted) return receiveNew(ctx, matter, user, paper);
  if (!(await mayChange(ctx, wanted))) return storeOutsiders(ctx, matter, user, paper, wanted);
  if (await isOutdated(ctx, matter, paper, wanted)) return storeBeside(ctx, matter, user, paper, wanted);
  if (there) return storePaper(ctx, matter, user, paper, wanted);
  const renamedTo = wanted.sourcePath ?? paper.sourcePath;
  const saved = await storePaper(ctx, matter, user, { ...paper, sourcePath: renamedTo }, wanted);
  return saved && { ...saved, renamedTo };
}

async function receiveNew(
  ctx: MutationCtx,
  matter: Doc<"projects">,
  user: Doc<"users">,
  paper: SentPaper,
): Promise<Received | null> {
  const byGuest = await isGuest(ctx, matter);
  if (byGuest && (await hadClosed(ctx, matter._id, paper.sourcePath))) {
    return invalid("An earlier draft here had this name. Choose another one.");
  }
  const madeFrom = isByAgent(paper, byGuest) ? await adoptDraft(ctx, matter, paper) : null;
  // The draft lies at this place now. The computer knows of no version of it there.
  if (madeFrom) return receivePaper(ctx, matter, user, { ...paper, base: { ...paper.base, ...madeFrom } });
  return storePaper(ctx, matter, user, paper, null);
}

/** The text of the firm's papers is the firm's: nobody need hear of what somebody from outside has made of it. */
async function storeOutsiders(
  ctx: MutationCtx,
  matter: Doc<"projects">,
  user: Doc<"users">,
  paper: SentPaper,
  firms: DocumentRow,
): Promise<Received | null> {
  const path = firms.sourcePath ?? paper.sourcePath;
  const by = await writerOf(ctx, matter, user, paper);
  const sourcePath = await pathBeside(ctx, matter._id, path, by, (other) => mayChange(ctx, other));
  const { saved } = await storeAt(ctx, matter, user, paper, sourcePath);
  // A time of no version of the firm's paper: the copy on the sender's computer gives way to the firm's text.
  return saved && { contentUpdatedAt: 0, savedAs: baseName(sourcePath) };
}

async function storeBeside(
  ctx: MutationCtx,
  matter: Doc<"projects">,
  user: Doc<"users">,
  paper: SentPaper,
  newer: DocumentRow,
): Promise<Received | null> {
  const besides = newer.sourcePath ?? paper.sourcePath;
  const { base } = paper;
  // The next save of the same text goes to the same place.
  const isOwnVersion = async (other: DocumentRow) =>
    base !== undefined && isMadeFrom(other, { ...base, contentUpdatedAt: -base.contentUpdatedAt });
  const by = await writerOf(ctx, matter, user, paper);
  const sourcePath = await pathBeside(ctx, matter._id, besides, by, isOwnVersion);
  const { saved, isNew } = await storeAt(ctx, matter, user, paper, sourcePath);
  const kept = await findGenerated(ctx, matter._id, sourcePath);
  if (kept) await ctx.db.patch(kept._id, { besides });
  if (kept && isNew) await keepClosed(ctx, newer, kept._id);
  return saved && { contentUpdatedAt: -saved.contentUpdatedAt };
}

/** Guests choose their own names, also that of the attorney whose paper it is. */
async function writerOf(ctx: MutationCtx, matter: Doc<"projects">, user: Doc<"users">, paper: SentPaper) {
  const byGuest = await isGuest(ctx, matter);
  if (isByAgent(paper, byGuest)) return "Tolvo";
  return byGuest ? `guest ${personName(user)}` : personName(user);
}

async function storeAt(
  ctx: MutationCtx,
  matter: Doc<"projects">,
  user: Doc<"users">,
  { revision: _, base, ...own }: SentPaper,
  sourcePath: string,
) {
  const former = await findGenerated(ctx, matter._id, sourcePath);
  // By its content a paper that is new here is known for a copy, also of one that is closed to guests.
  const added = { ...own, sourcePath, ...(base && !former && { base }) };
  return { saved: await storePaper(ctx, matter, user, added, former), isNew: !former };
}

/** What `receivePaper` said of this file, for a computer that the answer hasn't reached. */
export async function answerAgain(ctx: MutationCtx, matter: Doc<"projects">, sent: SentPaper): Promise<Received> {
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
const findThere = (ctx: MutationCtx, matterId: Id<"projects">, { revision, sourcePath }: SentPaper) =>
  revision ? requirePaper(ctx, matterId, revision.documentId) : findGenerated(ctx, matterId, sourcePath);

/** The paper that this one would be taken for: it had the name before, or is the other side's in other letters. */
const findNamesake = async (ctx: MutationCtx, matter: Doc<"projects">, paper: SentPaper) =>
  (await findFormer(ctx, matter._id, paper)) ?? (await findOtherSidesPaper(ctx, matter, paper.sourcePath));

/** The paper that had this name before, if the text comes from it. */
async function findFormer(ctx: MutationCtx, matterId: Id<"projects">, { base, sourcePath }: SentPaper) {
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

async function isOutdated(
  ctx: MutationCtx,
  matter: Doc<"projects">,
  paper: SentPaper,
  wanted: DocumentRow,
): Promise<boolean> {
  if (!paper.base || isMadeFrom(wanted, paper.base)) return false;
  // Whoever has the paper open gets the assistant's changes as proposals, whatever it began with.
  if (!isByAgent(paper, await isGuest(ctx, matter))) return true;
  return ((await findDraft(ctx, wanted._id))?.openUntil ?? 0) <= Date.now();
}

async function requirePaper(
  ctx: MutationCtx,
  matterId: Id<"projects">,
  documentId: Id<"documents">,
): Promise<DocumentRow> {
  const paper = await ctx.db.get(documentId);
  return paper?.matterId === matterId ? paper : notFound("This document is no longer there.");
}

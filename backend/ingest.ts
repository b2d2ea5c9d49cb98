/**
 * How an uploaded file is read: its text, scans and photographs. A scan of more than 20 pages waits for somebody's yes.
 */
import { type ObjectType, v } from "convex/values";
import { isBeingRead, STORED_ONLY } from "../shared/documents/being-read";
import { internal } from "./_generated/api";
import type { Doc, Id } from "./_generated/dataModel";
import { type ActionCtx, internalAction, internalMutation, internalQuery, type MutationCtx } from "./_generated/server";
import { afterFile } from "./intake/clientRead";
import { orderRendition } from "./intake/docxRender";
import { noteForMap } from "./intake/mapMaker";
import { latestVersion } from "./lib/documents/documentVersions";
import { noteSameContent } from "./lib/documents/duplicateDocuments";
import { noteEarlierVersion } from "./lib/documents/earlierVersions";
import { readObject } from "./lib/documents/objectStorage";
import { createPageReader } from "./lib/documents/textPages";
import { deleteFiles } from "./lib/erase";
import { privilegeOfMail } from "./lib/reading/clientMail";
import { readPhotoFacts } from "./lib/reading/exif";
import { isMailbox, MAILBOX, whyWithoutText } from "./lib/reading/noText";
import { proposalsFor } from "./lib/reading/proposedPrivilegeAndOrigin";
import {
  convertFile,
  copyKey,
  type ExtractionFailure,
  extractText,
  measureFile,
  methodOf,
  recognisePages,
  splitPages,
} from "./lib/reading/readingService";
import { watchWork } from "./lib/reading/startReading";
import { addManifest, dropManifest } from "./lib/reading/storeManifest";
import { recordWork } from "./lib/usage/recordWork";
import { documentStatus, fileType } from "./schema/documents";
import { maybeNumber, maybeText } from "./schema/fields";

/** A scan of more pages waits until somebody says that reading it is worth the firm's allowance. */
const MAX_UNASKED_OCR_PAGES = 20;
/**
 * Counts the first try. A failure of attempts 1, 2 and 3 plans another, and a failure of attempt 4
 * ends in the status "error".
 */
const MAX_ATTEMPTS = 4;
/**
 * How often watch starts broken-off work again. Counts 0, 1 and 2 restart it, and 3 gives up.
 */
const MAX_REVIVALS = 3;
/**
 * Multiplied by the number of the failed attempt, so the waits are 15, 30 and 45 seconds.
 */
const RETRY_MS = 15_000;
/** Cameras write their facts at the beginning. */
const PHOTO_HEAD_BYTES = 256 * 1024;
/**
 * Bounds one write in takePart and one look for scans in findScans. A fifth of it, 10 rows, bounds
 * one deletion in dropPages.
 */
const PAGES_AT_ONCE = 50;
const BYTES_AT_ONCE = 3_000_000;
/** Few, so that a large scan neither keeps other work waiting nor loses much when it is broken off. */
const SCANS_AT_ONCE = 8;

/**
 * What each reason for reading no text does to the document. The first two end as "ready", because
 * the file is on record although no text was taken from it; the others end as "error". A field
 * given as undefined is removed by the patch.
 */
const FAILURES: Record<ExtractionFailure, Partial<Doc<"documents">>> = {
  password_locked: { status: "ready", passwordLocked: true, statusDetail: `${STORED_ONLY}password-protected` },
  unsupported_type: {
    status: "ready",
    statusDetail: `${STORED_ONLY}files of this kind are not read. Unpack an archive to have its papers read.`,
  },
  no_reader: {
    status: "error",
    errorMessage: "This form of file can't be read here. Save it as a PDF, and upload that.",
  },
  unreadable: { status: "error", errorMessage: "The file is damaged: its text can't be read." },
  too_large: { status: "error", errorMessage: "The file is too large to be read." },
  // Without its hash, so that the next upload of it is not skipped as being on file.
  not_found: {
    status: "error",
    errorMessage: "The file didn't arrive. Please upload it again.",
    contentHash: undefined,
    lockedHash: undefined,
  },
};

/** Each step names the stored file it read, so that a newer version that arrives meanwhile isn't given its text. */
const step = { documentId: v.id("documents"), storageKey: v.string() };
type Step = { documentId: Id<"documents">; storageKey: string };

/** Reads a document's text and files away what it tells. */
export const run = internalAction({
  args: { documentId: v.id("documents"), forceOcr: v.optional(v.literal(true)), attempt: maybeNumber },
  // The storage key found at the start goes along with each later step, and the mutations compare
  // it with the document's key before they write. If a newer file takes the document's place
  // halfway, the rest of this run leaves that file's record alone.
  handler: async (ctx, { documentId, forceOcr, attempt }): Promise<void> => {
    const storageKey = await ctx.runQuery(internal.ingest.findFile, { documentId });
    if (!storageKey) return;
    const args = { documentId, storageKey };
    try {
      const stored = await measureFile(storageKey);
      if (!stored) return void (await ctx.runMutation(internal.ingest.fail, { ...args, reason: "not_found" }));
      if (stored.fileType === "audio" || stored.fileType === "video") {
        return void (await ctx.runMutation(internal.transcription.begin, { ...args, ...stored }));
      }
      // Has to come before the reading: it clears what an earlier reading left behind and puts the
      // measured file type on the document, where findScans later picks it up for recognise.
      await ctx.runMutation(internal.ingest.noteStored, { ...args, ...stored });
      await readFile(ctx, { ...args, fileType: stored.fileType, forceOcr });
    } catch (error) {
      // Plans the next attempt or, after the last one, notes the error. True comes back only in
      // that last case, when the words on file belong to an earlier version; the loop then deletes
      // the pages from number 1 on, a batch per transaction. The error is thrown on afterwards, so
      // that this run still counts as failed.
      const isOutdated = await ctx.runMutation(internal.ingest.tryAgain, { ...args, forceOcr, attempt });
      while (isOutdated && (await ctx.runMutation(internal.ingest.dropPages, { ...args, after: 0 })));
      throw error;
    }
  },
});

/**
 * Stores the pages first and then decides how the document goes on: failed, held for a yes, on to
 * recognising scans, or finished. An error thrown anywhere in here reaches the catch in run, which
 * has the whole file read again.
 */
async function readFile(
  ctx: ActionCtx,
  { fileType: type, forceOcr, ...args }: Step & Pick<Doc<"documents">, "fileType"> & { forceOcr?: true },
): Promise<void> {
  if (type === "image") await readPhoto(ctx, args);
  const text = await extractText(args.storageKey, type);
  // A page that is null is a picture without text of its own. Failed extraction gives no pages at
  // all, so that the dropPages loop below clears whatever an earlier reading had stored.
  const pages = text.ok ? splitPages(text) : [];
  for (let from = 0; from < pages.length; ) {
    const part = takePart(pages, from);
    await ctx.runMutation(internal.ingest.storePages, { ...args, fileType: type, firstPage: from + 1, pages: part });
    from += part.length;
  }
  // Runs until a call finds nothing more. If an earlier reading had 30 pages and this one has 12,
  // pages 13 to 30 go in batches of 10 and 8, and the third call answers false.
  while (await ctx.runMutation(internal.ingest.dropPages, { ...args, after: pages.length }));

  if (!text.ok) return void (await ctx.runMutation(internal.ingest.fail, { ...args, reason: text.reason }));
  const { pageCount } = text;
  const scans = pages.filter((page) => page === null).length;
  // A file with 20 scans is read without asking, one with 21 is held unless forceOcr is set. The
  // limit counts the pages that are pictures, not the length of the file: 300 typed pages with 5
  // scans go straight on.
  if (scans > MAX_UNASKED_OCR_PAGES && !forceOcr) {
    await ctx.runMutation(internal.ingest.settle, { ...args, status: "ocr_hold", pageCount });
  } else if (scans > 0) {
    await ctx.runMutation(internal.ingest.recogniseNext, { ...args, pageCount, from: 1 });
  } else await ctx.runMutation(internal.ingest.finish, { ...args, pageCount });
}

/** What the camera noted, and a copy for windows that can't show the photograph itself. */
async function readPhoto(ctx: ActionCtx, args: Step): Promise<void> {
  const key = copyKey(args.storageKey, "jpg");
  const copy = await convertFile(args.storageKey, key);
  const isCopied = "status" in copy && copy.status === "ready";
  // The facts come from the converted copy if there is one, and otherwise from the photograph as
  // it was uploaded.
  const lines = readPhotoFacts(await readObject(isCopied ? key : args.storageKey, PHOTO_HEAD_BYTES));
  await ctx.runMutation(internal.ingest.storePhoto, { ...args, lines, copy: isCopied ? key : undefined });
}

/** As many pages as fit into one write. */
function takePart(pages: (string | null)[], from: number): (string | null)[] {
  // Three bytes for each UTF-16 unit is the most that UTF-8 can need, so the text needn't be
  // encoded to be measured. At least one page is taken, however long, because the loop in readFile
  // moves on by the length of the part. 120 short pages are written as 50, 50 and 20.
  let room = BYTES_AT_ONCE;
  let to = from + 1;
  while (to < pages.length && to - from < PAGES_AT_ONCE && room > 0) room -= (pages[to++]?.length ?? 0) * 3;
  return pages.slice(from, to);
}

/** Reads the words off the next few pages that are pictures; those after them get a call of their own. */
export const recognise = internalAction({
  args: { ...step, pageCount: v.number(), from: v.number(), attempt: maybeNumber },
  // One link of a chain: find a few scans, read them, store their words, and let storeWords plan
  // the next link. Since each link commits its words, a break costs no more than the pages in
  // hand. The link that finds no scan left calls finish.
  handler: async (ctx, { from, attempt, ...args }): Promise<void> => {
    const { documentId, storageKey, pageCount } = args;
    let next = await ctx.runQuery(internal.ingest.findScans, { documentId, storageKey, from });
    // Passes over stretches of typed pages without a call of their own. If pages 1 to 50 hold no
    // scan, the next look starts at 51, and so on until a scan turns up or the page count is
    // passed.
    while (next && next.scans.length === 0 && next.from <= pageCount) {
      next = await ctx.runQuery(internal.ingest.findScans, { documentId, storageKey, from: next.from });
    }
    // Null means that the document is gone or has another file by now, so the chain stops without
    // finishing anything.
    if (!next) return;
    if (next.scans.length === 0) return void (await ctx.runMutation(internal.ingest.finish, args));
    try {
      const words = await recognisePages(storageKey, next.fileType, next.scans);
      // The service may answer for fewer pages than it was asked for. If it was given 3, 4, 5 and
      // 9 and answered 3 and 4, the next link starts at 5; if it answered all of them, it starts
      // where findScans left off.
      const isRead = new Set(words.map((page) => page.pageNumber));
      const left = next.scans.find((page) => !isRead.has(page));
      await ctx.runMutation(internal.ingest.storeWords, { ...args, words, from: left ?? next.from });
    } catch (error) {
      // With pageCount and from given, the next attempt takes up recognition at this place and
      // doesn't extract the whole file again.
      await ctx.runMutation(internal.ingest.tryAgain, { ...args, from, attempt });
      throw error;
    }
  },
});

/** Pages that are still pictures, and where to look for more. */
export const findScans = internalQuery({
  args: { ...step, from: v.number() },
  handler: async (ctx, { documentId, storageKey, from }) => {
    const document = await ctx.db.get(documentId);
    if (document?.storageKey !== storageKey) return null;
    const { pages } = await createPageReader(ctx)(documentId, { from, most: PAGES_AT_ONCE });
    // A missing text marks a picture that has not been read. A scan in which no word was found has
    // an empty text instead, and so isn't sent to the service a second time.
    const scans = pages.filter((page) => page.text === undefined).slice(0, SCANS_AT_ONCE);
    // With a full batch the search goes on behind its last scan, since further scans may follow
    // within the same stretch; otherwise behind the last page looked at. With no pages left, the
    // huge number lies beyond any page count and ends the loop in recognise.
    const last = scans.length === SCANS_AT_ONCE ? scans.at(-1) : pages.at(-1);
    return {
      scans: scans.map((page) => page.pageNumber),
      from: last ? last.pageNumber + 1 : Number.MAX_SAFE_INTEGER,
      fileType: document.fileType,
    };
  },
});

export const findFile = internalQuery({
  args: { documentId: v.id("documents") },
  handler: async (ctx, { documentId }): Promise<string | undefined> => (await ctx.db.get(documentId))?.storageKey,
});

export const storedFile = { ...step, sizeBytes: v.number(), contentHash: v.string(), fileType };

export const noteStored = internalMutation({
  args: storedFile,
  handler: async (ctx, args) => void (await noteFile(ctx, args)),
});

/**
 * The sender's word about a file counts only until the file itself was looked at: it may have changed on its way.
 * Answers the document, unless it has another file by now.
 */
export async function noteFile(
  ctx: MutationCtx,
  { documentId, storageKey, fileType, ...stored }: ObjectType<typeof storedFile>,
): Promise<Doc<"documents"> | null> {
  // The other statements rely on this check: a late call for a replaced file would otherwise put
  // that file's size and hash on the new one.
  if (!(await isCurrent(ctx, { documentId, storageKey }))) return null;
  await ctx.db.patch(documentId, {
    ...CLEARED,
    ...stored,
    fileType,
    status: "processing",
    updatedAt: Date.now(),
  });
  // Size and hash are kept on the newest version as well, but only if that version is this very
  // file.
  const version = await latestVersion(ctx, documentId);
  if (version?.storageKey === storageKey) await ctx.db.patch(version._id, stored);
  // Read again after the patch, so that the comparison with other documents sees the measured hash
  // and not the one sent with the upload.
  const document = await ctx.db.get(documentId);
  if (document) await noteSameContent(ctx, document);
  return document;
}

/** What an earlier reading said, perhaps of another version. */
const CLEARED = {
  statusDetail: undefined,
  errorMessage: undefined,
  passwordLocked: undefined,
  isReadingDeclined: undefined,
};

export const settle = internalMutation({
  args: { ...step, status: documentStatus, detail: maybeText, pageCount: maybeNumber },
  handler: async (ctx, { detail: statusDetail, pageCount, status, ...args }) => {
    // The page count is left out when it isn't known, because undefined in a patch would remove
    // the number on file.
    const patch = { ...CLEARED, status, statusDetail, ...(pageCount !== undefined && { pageCount }) };
    await noteWordless(ctx, args, patch);
  },
});

export const fail = internalMutation({
  args: { ...step, reason: v.string() },
  handler: async (ctx, { reason, ...args }) => {
    await noteWordless(ctx, args, FAILURES[reason as ExtractionFailure]);
  },
});

/**
 * A service that was away or overloaded may be there later. True when it has been asked often enough, and the words on
 * file are those of an earlier version.
 */
export const tryAgain = internalMutation({
  args: {
    ...step,
    forceOcr: v.optional(v.literal(true)),
    attempt: maybeNumber,
    pageCount: maybeNumber,
    from: maybeNumber,
  },
  // Called from two places: run gives no page count and is started anew, recognise gives pageCount
  // and from and goes on there. False means that the caller has nothing to clear away, either
  // because another attempt is planned, because the document has another file, or because its
  // words are up to date.
  handler: async (ctx, { forceOcr, attempt = 1, pageCount, from, ...args }): Promise<boolean> => {
    if (!(await isCurrent(ctx, args))) return false;
    if (attempt >= MAX_ATTEMPTS) {
      const errorMessage = "The file could not be read just now. Try again later.";
      // Goes through noteReading and not a bare patch, so that whatever waits for this file is
      // told that no more is coming for now.
      await noteReading(ctx, args, { status: "error", statusDetail: undefined, errorMessage });
      // They may have been taken out since, and would pass for what the file says.
      const isOutdated = await isDescribedAsBefore(ctx, args.documentId);
      if (isOutdated) await dropManifest(ctx, args.documentId);
      return isOutdated;
    }
    // After the first failure this gives 15 seconds and attempt 2, after the third 45 seconds and
    // attempt 4.
    const [delay, again] = [RETRY_MS * attempt, { attempt: attempt + 1 }];
    const ingestJob =
      pageCount === undefined || from === undefined
        ? await ctx.scheduler.runAfter(delay, internal.ingest.run, { documentId: args.documentId, forceOcr, ...again })
        : await ctx.scheduler.runAfter(delay, internal.ingest.recognise, { ...args, pageCount, from, ...again });
    // The job on the document is how watch recognises that a planned attempt is still to come.
    // Without it the waiting time would look like broken-off work.
    await ctx.db.patch(args.documentId, { ingestJob });
    return false;
  },
});

/** Whether what is known of the words was found before the newest version came. */
async function isDescribedAsBefore(ctx: MutationCtx, documentId: Id<"documents">): Promise<boolean> {
  const manifests = ctx.db.query("documentManifests").withIndex("by_document", (q) => q.eq("documentId", documentId));
  // Without a manifest the date lies infinitely late, and without a version the other side is 0.
  // Both give false, so nothing is deleted on missing evidence.
  const { madeAt = Number.POSITIVE_INFINITY } = (await manifests.first()) ?? {};
  return madeAt < ((await latestVersion(ctx, documentId))?._creationTime ?? 0);
}

/**
 * Also false for a document that has been deleted, since a missing one has no key to match.
 */
async function isCurrent(ctx: MutationCtx, { documentId, storageKey }: Step): Promise<boolean> {
  return (await ctx.db.get(documentId))?.storageKey === storageKey;
}

/** What became of reading a file. Whatever waits for its words goes on. */
export async function noteReading(
  ctx: MutationCtx,
  args: Step,
  patch: Partial<Doc<"documents">>,
): Promise<Doc<"documents"> | null> {
  // Null tells the caller that nothing was written, so that it leaves out its own follow-up steps
  // too.
  if (!(await isCurrent(ctx, args))) return null;
  await ctx.db.patch(args.documentId, { ...patch, updatedAt: Date.now() });
  const changed = await ctx.db.get(args.documentId);
  // A status that begins with "processing" is a stage on the way. Any other, including "error" and
  // "ocr_hold", ends the wait for now and sets off what follows.
  if (changed && !changed.status.startsWith("processing")) await afterReading(ctx, changed);
  return changed;
}

/**
 * For a reading that ends without words to describe. The manifest goes only if the document still
 * has this file; otherwise it may already belong to the newer one.
 */
async function noteWordless(ctx: MutationCtx, args: Step, patch: Partial<Doc<"documents">>): Promise<void> {
  if (await noteReading(ctx, args, patch)) await dropManifest(ctx, args.documentId);
}

/**
 * The intake is told of each outcome, good or bad, since it waits until no file is under way. A
 * rendition is ordered only for a file that is ready and not locked.
 */
async function afterReading(ctx: MutationCtx, document: Doc<"documents">): Promise<void> {
  await afterFile(ctx, document);
  const { _id: documentId, storageKey } = document;
  if (document.status === "ready" && !document.passwordLocked) await orderRendition(ctx, document);
  if (document.source === "generated")
    await ctx.scheduler.runAfter(0, internal.reviews.run, { documentId, storageKey });
}

/**
 * Work that was broken off again and again, by the end of the program or because it brought the backend down, has
 * nobody else to take it up or to say so.
 */
export const watch = internalMutation({
  args: { documentId: v.id("documents"), revivals: v.number() },
  // Looks at two jobs separately: the making of a PDF copy and the reading. A lost copy is marked
  // as failed and not tried again, while a lost reading is taken up again up to the limit.
  handler: async (ctx, { documentId, revivals }) => {
    const document = await ctx.db.get(documentId);
    if (!document) return;
    const { storageKey, status, pageCount = 0 } = document;
    const isCopying = document.pdfRenditionStatus === "pending";
    const isReading = isBeingRead(document);
    if (isCopying && !(await goesOn(ctx, document.renditionJob))) {
      await ctx.db.patch(documentId, { pdfRenditionStatus: "failed" });
    }
    // Either nothing is being read or its job is alive. The watch goes on with the same count
    // while there is something to watch, and otherwise ends here.
    if (!isReading || (await goesOn(ctx, document.ingestJob))) {
      if (isReading || isCopying) await watchWork(ctx, documentId, revivals);
    } else if (revivals >= MAX_REVIVALS) {
      const errorMessage = "Reading this file was broken off again and again. Try again.";
      // The key was read in this same transaction, so the check in noteReading holds and the error
      // reaches the document.
      await noteReading(ctx, { documentId, storageKey }, { ...CLEARED, status: "error", errorMessage });
    } else {
      // Pages that were read off pictures before stay read.
      if (status === "processing_ocr") await readOn(ctx, { documentId, storageKey, pageCount, from: 1 });
      else
        await ctx.db.patch(documentId, {
          ingestJob: await ctx.scheduler.runAfter(0, internal.ingest.run, { documentId }),
        });
      // Only a restart raises the count. A long reading whose job stays alive can be looked at
      // many times without using up its revivals.
      await watchWork(ctx, documentId, revivals + 1);
    }
  },
});

/**
 * A job that succeeded, failed or was cancelled doesn't go on, and neither does one without an id
 * or whose record is no longer there.
 */
async function goesOn(ctx: MutationCtx, id: Id<"_scheduled_functions"> | undefined): Promise<boolean> {
  const state = id && (await ctx.db.system.get(id))?.state.kind;
  return state === "pending" || state === "inProgress";
}

/** Removes some of the pages that an earlier reading had beyond those of this one; true while there may be more. */
export const dropPages = internalMutation({
  args: { ...step, after: v.number() },
  // False for a replaced file as well, which ends the loops in run and readFile. True means that
  // this call deleted something, so the last call of a loop is one that finds no row.
  handler: async (ctx, { after, ...args }): Promise<boolean> => {
    if (!(await isCurrent(ctx, args))) return false;
    const pages = await ctx.db
      .query("documentPages")
      .withIndex("by_document", (q) => q.eq("documentId", args.documentId).gt("pageNumber", after))
      .take(PAGES_AT_ONCE / 5);
    for (const page of pages) await ctx.db.delete(page._id);
    return pages.length > 0;
  },
});

/** Puts pages in the place of those that an earlier reading had under their numbers. */
export const storePages = internalMutation({
  args: { ...step, fileType, firstPage: v.number(), pages: v.array(v.union(v.string(), v.null())) },
  handler: async (ctx, { fileType, firstPage, pages, ...args }) => {
    if (!(await isCurrent(ctx, args))) return;
    const { documentId } = args;
    // Exactly the numbers about to be written: 50 pages from 51 on cover 51 to 100, with 101 left
    // out. Rows already there are reused, so that a second reading doesn't leave two rows for one
    // page.
    const known = await ctx.db
      .query("documentPages")
      .withIndex("by_document", (q) =>
        q
          .eq("documentId", documentId)
          .gte("pageNumber", firstPage)
          .lt("pageNumber", firstPage + pages.length),
      )
      .collect();
    const rows = new Map(known.map((page) => [page.pageNumber, page._id]));
    for (const [index, text] of pages.entries()) {
      const pageNumber = firstPage + index;
      const extractionMethod = methodOf(fileType, text === null);
      // A scan gets no text field at all, which is how findScans knows it.
      const page = { documentId, pageNumber, extractionMethod, ...(text !== null && { text }) };
      const row = rows.get(pageNumber);
      // Replaced and not patched, so that text and confidence from an earlier reading vanish. A
      // leftover text on a page that is now a scan would keep it from being recognised.
      await (row ? ctx.db.replace(row, page) : ctx.db.insert("documentPages", page));
    }
  },
});

const scans = { ...step, pageCount: v.number(), from: v.number() };

export const recogniseNext = internalMutation({
  args: scans,
  handler: (ctx, args) => readOn(ctx, args),
});

export const storeWords = internalMutation({
  args: { ...scans, words: v.array(v.object({ pageNumber: v.number(), text: v.string(), confidence: v.number() })) },
  // Stores the words, records the work and plans the next link in one transaction: either all of
  // it holds or none, so no page is recorded as work without its words being kept.
  handler: async (ctx, { words, ...args }) => {
    if (!(await isCurrent(ctx, args))) return;
    for (const { pageNumber, text, confidence: ocrConfidence } of words) {
      const page = await ctx.db
        .query("documentPages")
        .withIndex("by_document", (q) => q.eq("documentId", args.documentId).eq("pageNumber", pageNumber))
        .first();
      // An empty text is stored too, and marks the page as read. A page whose row has gone is
      // passed over.
      if (page) await ctx.db.patch(page._id, { text, ocrConfidence });
    }
    const document = await ctx.db.get(args.documentId);
    if (document) {
      const { organizationId, matterId, uploadedBy: userId } = document;
      // Counts the pages that the service answered, not those it was asked for: 6 if it answered 6
      // of 8.
      const units = { ocr_pages: words.length };
      await recordWork(ctx, { organizationId, matterId, userId, role: "vision_ingest", units });
    }
    // The new link carries no attempt number, so each batch has its full number of attempts.
    await readOn(ctx, args);
  },
});

/**
 * Sets the status and plans the next recognise in the same transaction, so that the document isn't
 * left "in progress" without a job. Should the file have been replaced, noteReading writes
 * nothing, and the planned call stops when findScans answers null.
 */
async function readOn(ctx: MutationCtx, { from, ...args }: Step & { pageCount: number; from: number }): Promise<void> {
  const { pageCount } = args;
  // Past the last page there is nothing to announce; the planned call then finds no scan and
  // finishes the document.
  const statusDetail = from <= pageCount ? `Reading page ${from} of ${pageCount}` : undefined;
  const ingestJob = await ctx.scheduler.runAfter(0, internal.ingest.recognise, { ...args, from });
  await noteReading(ctx, args, { status: "processing_ocr", statusDetail, pageCount, ingestJob });
}

export const storePhoto = internalMutation({
  args: {
    ...step,
    lines: v.array(v.object({ label: v.string(), value: v.string() })),
    copy: maybeText,
  },
  handler: async (ctx, { lines, copy, ...args }) => {
    const { documentId } = args;
    const document = await ctx.db.get(documentId);
    // If the document has another file by now, the copy just made belongs to nobody and is the one
    // to go. That is why the return for a replaced file comes after the deletion.
    const outdated = document?.storageKey === args.storageKey ? document.imageRenditionKey : copy;
    if (outdated) await deleteFiles(ctx, [outdated]);
    if (document?.storageKey !== args.storageKey) return;
    await ctx.db.patch(documentId, { imageRenditionKey: copy });
    const former = await ctx.db
      .query("photoMetadata")
      .withIndex("by_document", (q) => q.eq("documentId", documentId))
      .first();
    // The facts of the earlier reading are replaced as a whole. A photograph without any facts
    // ends up without a row.
    if (former) await ctx.db.delete(former._id);
    if (lines.length > 0) await ctx.db.insert("photoMetadata", { documentId, lines });
  },
});

export const finish = internalMutation({
  args: { ...step, pageCount: v.number() },
  // Settles a document whose pages are all stored. What is derived from the words comes after
  // noteReading has confirmed the file: manifest, link to an earlier version and map are skipped
  // when it answers null.
  handler: async (ctx, { pageCount, ...args }) => {
    const before = await ctx.db.get(args.documentId);
    if (!before) return;
    const pages = await firstWords(ctx, args.documentId);
    if (pages.length === 0) {
      // The document counts as ready although it has no words, and the detail says why.
      const statusDetail = whyWithoutText(before);
      return noteWordless(ctx, args, { ...CLEARED, status: "ready", statusDetail, pageCount });
    }
    // The proposals rest on the first five pages at most, and the question of privileged mail on
    // the first page alone.
    const found = proposalsFor(before, pages, await privilegeOfMail(ctx, before, pages[0] ?? ""));
    const statusDetail = isMailbox(before.filename, pages) ? MAILBOX : undefined;
    const document = await noteReading(ctx, args, { ...CLEARED, status: "ready", statusDetail, pageCount, ...found });
    if (!document) return;
    await addManifest(ctx, document, pages);
    await noteEarlierVersion(ctx, document);
    await noteForMap(ctx, document);
  },
});

/** The first five pages, or none when there is no word in the whole document. */
async function firstWords(ctx: MutationCtx, documentId: Id<"documents">): Promise<string[]> {
  const pages: string[] = [];
  // Goes through the rows in page order and stops as soon as the answer is certain. With five
  // blank pages in front and the first word on page 40, it reads 40 rows and returns the five
  // blank ones: a list that isn't empty tells finish that there are words somewhere.
  for await (const { text = "" } of ctx.db
    .query("documentPages")
    .withIndex("by_document", (q) => q.eq("documentId", documentId))) {
    if (pages.length < 5) pages.push(text);
    const hasWords = text.trim() !== "" || pages.some((page) => page.trim() !== "");
    if (hasWords && pages.length === 5) return pages;
  }
  // Reached by documents of fewer than five pages, and by longer ones without a single word. A
  // letter of three pages returns all three.
  return pages.some((page) => page.trim() !== "") ? pages : [];
}

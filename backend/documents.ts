/** A matter's and a client's files: listing, taking in, naming, moving, archiving and deleting them. */
import { type FilterBuilder, type NamedTableInfo, paginationOptsValidator } from "convex/server";
import { v } from "convex/values";
import { contentTypeFor } from "../shared/content-types";
import { cleanRelPath } from "../shared/disk-file-names";
import { isPassing } from "../shared/documents/review-items";
import { blockedKindFor, intakeVerdictFor } from "../shared/upload-rules";
import { GENERATED_DIR } from "../shared/workspace-paths";
import { internal } from "./_generated/api";
import type { DataModel, Doc, Id } from "./_generated/dataModel";
import { type MutationCtx, type QueryCtx, query } from "./_generated/server";
import {
  cameAsGuestAt,
  createReadable,
  currentUser,
  findLibrary,
  findRecord,
  forbid,
  guestsOwn,
  isFirmAdmin,
  isGuest,
  libraryAccess,
  requireLibrary,
  requireRecord,
  requireUser,
} from "./access";
import { noteGoneFromMap } from "./intake/mapMaker";
import { noteReviewOfPaper } from "./lib/chats/placesToReview";
import {
  type DocumentRow,
  diskPlaceOf,
  documentsBelow,
  findGenerated,
  isSitePage,
  registerDocument,
  toDocumentRecord,
  toLiteRow,
} from "./lib/documents/documentRecords";
import { contentTimeOf, noteViewed } from "./lib/documents/documentVersions";
import { looksLikeOwnWork } from "./lib/documents/draftFolders";
import { setAside } from "./lib/documents/duplicateDocuments";
import { fileTypeOf } from "./lib/documents/fileTypes";
import { cleanFileName } from "./lib/documents/paths";
import { removeDocument } from "./lib/documents/removeDocument";
import { createPageReader } from "./lib/documents/textPages";
import { consumeTicket, findTicket } from "./lib/documents/uploadTickets";
import { leaveTombstone, refuseMoreRenames, removeTombstone } from "./lib/drafts/deletedDrafts";
import { refuseWhileWritten } from "./lib/drafts/draftSteps";
import { findOtherSidesPaper } from "./lib/drafts/otherSidesPaper";
import { answerAgain, type Received, receivePaper } from "./lib/drafts/receivePaper";
import { restorePaper } from "./lib/drafts/restorePaper";
import { paperFields } from "./lib/drafts/storePaper";
import { invalid, notFound } from "./lib/errors";
import { hadClosed } from "./lib/guests/closedPapers";
import { findInGuestsHands } from "./lib/guests/guestsOwnFiles";
import { refuseFirmsPlace } from "./lib/guests/refuseFirmsPlace";
import { versionsToRead } from "./lib/guests/versionsToRead";
import { mutation } from "./lib/mutation";
import { namesOfWriters } from "./lib/namesakes";
import { refuseOverNewer, seenTexts } from "./lib/newerTexts";
import { sayIn } from "./lib/ownWords";
import { findKeptParty } from "./lib/parties/keptParty";
import { startIngest, watchWork } from "./lib/reading/startReading";
import { unreadOf } from "./lib/reading/unread";
import { createRowReader, type MayGoOn, WHOLE_ANSWER, withGoesOn } from "./lib/rowsWithRoom";
import { audit, auditUnlessRecent } from "./lib/writeAudit";
import { fileType, reviewFlags, uploadConsent } from "./schema/documents";
import { maybeFlag, maybeNumber, maybeText, texts } from "./schema/fields";

/**
 * Given to somebody who may not read the matter or the client, so that it looks like an empty list
 * and not like an error. `isDone` must be true here, or a window that loads page after page would
 * go on asking.
 */
const EMPTY_PAGE = { page: [], isDone: true, continueCursor: "" };
const MAX_HASHES = 100;
/**
 * Holds only where the caller of `getExtractedPages` names a limit.
 */
const MAX_TEXT_PAGES = 400;
/**
 * This number and the next are also written out in the messages of `setAgentNote` and
 * `setDisplayTitle`; change both places together.
 */
const MAX_NOTE = 1500;
const MAX_TITLE = 300;
/** Whole folders are moved to Drafts, and what it leaves out stands nowhere else. */
const MAX_DRAFTS = 4000;
/**
 * Rows that one call of `removeFolder` goes through, whether it archives them or not. A step may
 * therefore archive nothing and still answer with a cursor.
 */
const FOLDER_STEP = 200;
/**
 * Counts rows before `listDeleted` sifts them, so a guest may get fewer even where older rows
 * would have passed.
 */
const MAX_DELETED = 1000;
/** So many attempts to take the sound out of a recording have failed. */
const SOUNDLESS_AFTER = 2;
const SOUNDLESS = "Visual-only — no sound could be taken out of this recording.";

// Reading

/** Outside guests are told which documents are theirs to change. */
async function markOwn(ctx: QueryCtx, matter: Doc<"projects"> | null) {
  // Worked out once for a whole list; the function handed back is then asked for each row. Without
  // a matter, as for a file in a client's library, there is nothing to ask and rows pass through
  // unchanged. The mark is either true or absent, never false.
  const isOwn = matter && (await guestsOwn(ctx, matter));
  return async <Row extends object>(document: DocumentRow, row: Row): Promise<Row & { isOwn?: true }> =>
    (await isOwn?.(document)) ? { ...row, isOwn: true } : row;
}

/**
 * The id is taken as plain text, as in the other queries here, so that a malformed one gets as far
 * as `findRecord` and isn't turned away by the argument check. The mutations take real ids.
 */
export const get = query({
  args: { documentId: v.string() },
  handler: async (ctx, { documentId }) => {
    const document = await findRecord(ctx, "read", "documents", documentId);
    const matter = document?.matterId ? await ctx.db.get(document.matterId) : null;
    const mark = await markOwn(ctx, matter);
    return document && mark(document, toDocumentRecord(document));
  },
});

/**
 * Rows that the asker may not read are taken out after the page was cut, so a page can be shorter
 * than asked for, or empty, while more follow. Go by `isDone` and `continueCursor`, never by the
 * number of rows.
 */
export const listPage = query({
  args: { matterId: v.string(), paginationOpts: paginationOptsValidator },
  handler: async (ctx, { matterId, paginationOpts }) => {
    const matter = await findRecord(ctx, "read", "projects", matterId);
    if (!matter) return EMPTY_PAGE;
    const found = await documentsOf(ctx, matter._id).order("desc").paginate(paginationOpts);
    const page = await readable(ctx, matter, found.page);
    const mark = await markOwn(ctx, matter);
    return { ...found, page: await Promise.all(page.map((each) => mark(each, toDocumentRecord(each)))) };
  },
});

/**
 * The same walk as `listPage` with slimmer rows and in the index's own ascending order, not
 * descending. The cursor of one doesn't fit the other.
 */
export const listLite = query({
  args: { matterId: v.string(), paginationOpts: paginationOptsValidator },
  handler: async (ctx, { matterId, paginationOpts }) => {
    const matter = await findRecord(ctx, "read", "projects", matterId);
    if (!matter) return EMPTY_PAGE;
    const found = await documentsOf(ctx, matter._id).paginate(paginationOpts);
    const page = await readable(ctx, matter, found.page);
    const mark = await markOwn(ctx, matter);
    return { ...found, page: await Promise.all(page.map((each) => mark(each, toLiteRow(each)))) };
  },
});

/** The last that were deleted for good. Guests are told of what went since they came. */
export const listDeleted = query({
  args: { matterId: v.string() },
  handler: async (ctx, { matterId }) => {
    const matter = await findRecord(ctx, "read", "projects", matterId);
    if (!matter) return [];
    const rows = ctx.db
      .query("deletedDocuments")
      .withIndex("by_matter", (q) => q.eq("matterId", matter._id))
      .order("desc");
    // A file deleted at the very moment when the guest came still counts as gone since then,
    // because the comparison includes equality.
    const since = await cameAsGuestAt(ctx, matter._id);
    const isReadable = await createReadable(ctx, matter);
    const deleted = await createRowReader()(rows, MAX_DELETED);
    // Whatever isn't named here goes out with `known`, so a new field on `deletedDocuments`
    // reaches the window without further ado. `deletedId` is the id of the document that went, not
    // of this row.
    return deleted
      .filter(({ deletedId, deletedAt }) => deletedAt >= since && isReadable(deletedId))
      .map(({ _id, _creationTime, matterId: _, deletedId, ...known }) => ({ deletedId, ...known }));
  },
});

/**
 * The rights are looked up once, and the answer for each row comes at once, without waiting. It
 * has to stay that way: `filter` would take a promise for a yes and let every row through.
 */
async function readable(ctx: QueryCtx, matter: Doc<"projects">, documents: DocumentRow[]): Promise<DocumentRow[]> {
  const isReadable = await createReadable(ctx, matter);
  return documents.filter(({ _id }) => isReadable(_id));
}

/**
 * Leaves the order and the amount to the caller. Archived files are included, so whoever wants
 * only those in use has to add `isInUse`.
 */
const documentsOf = (ctx: QueryCtx, id: Id<"projects">) =>
  ctx.db.query("documents").withIndex("by_matter", (q) => q.eq("matterId", id));

export const listGenerated = query({
  args: { matterId: v.string() },
  handler: async (ctx, { matterId }) => {
    const matter = await findRecord(ctx, "read", "projects", matterId);
    if (!matter) return [];
    // The index picks the matter's generated files, and `isInUse` then drops the archived ones row
    // by row. Those are still read from the database, though they don't appear in the answer.
    const rows = ctx.db
      .query("documents")
      .withIndex("by_matter_source", (q) => q.eq("matterId", matter._id).eq("source", "generated"))
      .order("desc")
      .filter(isInUse);
    const documents = await createRowReader(WHOLE_ANSWER)(rows, MAX_DRAFTS);
    return (await readable(ctx, matter, documents)).map(toDocumentRecord);
  },
});

export const listFirmWorkProduct = query({
  args: { matterId: v.string() },
  handler: async (ctx, args) => {
    const matter = await findRecord(ctx, "read", "projects", args.matterId);
    if (!matter) return [];
    // Goes by the settled `provenance`, whatever the file's source. What `create` stores for an
    // upload is only `proposedProvenance`, which this index doesn't look at, so a file that merely
    // looks like the firm's work isn't listed yet. A generated paper with this provenance stands
    // in `listGenerated` as well.
    const rows = ctx.db
      .query("documents")
      .withIndex("by_matter_provenance", (q) => q.eq("matterId", matter._id).eq("provenance", "firm_work_product"))
      .order("desc")
      .filter(isInUse);
    const documents = await createRowReader(WHOLE_ANSWER)(rows, MAX_DRAFTS);
    return (await readable(ctx, matter, documents)).map(toDocumentRecord);
  },
});

/** What members' computers compare their own drafts with: what there is, and what was deleted here. */
export const listGeneratedForReconcile = query({
  args: { matterId: v.string() },
  handler: async (ctx, args) => {
    const matter = await findRecord(ctx, "read", "projects", args.matterId);
    // `readable: false` tells a computer that it may not look, which is something else than a
    // matter without drafts. The empty lists alone couldn't tell the two apart.
    if (!matter) return { readable: false, live: [], deleted: [] };
    // A field that isn't set sorts before every string, so this range passes over documents
    // without a `sourcePath`. No filter takes out archived papers here: they are still reported as
    // live.
    const documents = ctx.db
      .query("documents")
      .withIndex("by_matter_path", (q) => q.eq("matterId", matter._id).gt("sourcePath", ""));
    const tombstones = await ctx.db
      .query("generatedTombstones")
      .withIndex("by_matter", (q) => q.eq("matterId", matter._id))
      .take(8000);
    const [isReadable, byGuest] = [await createReadable(ctx, matter), await isGuest(ctx, matter)];
    // Nobody has checked yet what somebody changed in Word. Only who may say what is found is asked.
    const mayNote = !byGuest && (await findRecord(ctx, "contribute", "projects", args.matterId)) !== null;
    // A paper without any `reviewFlags` counts as unsettled, since no check has been noted for it.
    // With flags it depends on the items: an empty list is settled, while one passing item among
    // several is enough to make it unsettled. For those who may not note findings the answer is
    // always false, and the field is then left out.
    const isUnsettled = ({ reviewFlags }: Doc<"documents">) =>
      mayNote && (reviewFlags?.items.some(({ pattern }) => isPassing(pattern)) ?? true);
    // A rename is told only to those who may read the document it led to, and rows with
    // `wasLetter` are kept from guests.
    const isKnown = ({ movedTo, wasLetter }: Doc<"generatedTombstones">) =>
      isReadable(movedTo) && !(wasLetter && byGuest);
    // `contentUpdatedAt` has to come from `contentTimeOf`, because `noteFindings` later compares
    // the value that the computer sends back with that very function, and exactly. A row with
    // `isRenamed` says that the path was given up while the paper lives on under another one.
    return {
      readable: true,
      live: (await readable(ctx, matter, await documents.take(8000))).map((document) => ({
        sourcePath: document.sourcePath ?? "",
        sizeBytes: document.sizeBytes,
        documentId: document._id,
        contentUpdatedAt: contentTimeOf(document),
        ...(isUnsettled(document) && { isUnsettled: true }),
      })),
      deleted: tombstones.filter(isKnown).map(({ sourcePath, deletedAt, movedTo }) => ({
        sourcePath,
        deletedAt,
        ...(movedTo && { isRenamed: true }),
      })),
      // To whom some of the matter's papers may be closed.
      ...(byGuest && { byGuest }),
    };
  },
});

export const listForClient = query({
  args: { partyId: v.string(), paginationOpts: paginationOptsValidator },
  handler: async (ctx, { partyId, paginationOpts }) => {
    const client = await findLibrary(ctx, partyId);
    if (!client) return EMPTY_PAGE;
    const found = await libraryOf(ctx, client._id).order("desc").paginate(paginationOpts);
    // Site pages are taken out after paging, so here too a page can come up short. Archived files
    // stay in the list, unlike in `listClientLibraryForMatter`.
    return { ...found, page: found.page.filter((document) => !isSitePage(document)).map(toDocumentRecord) };
  },
});

export const listClientLibraryForMatter = query({
  args: { matterId: v.string(), filesOnly: maybeFlag, paginationOpts: paginationOptsValidator },
  handler: async (ctx, { matterId, filesOnly, paginationOpts }) => {
    const matter = await findRecord(ctx, "read", "projects", matterId);
    // A matter without a client and one whose library is switched off get the same empty answer.
    if (!matter?.clientPartyId || matter.clientLibrary === "off") return EMPTY_PAGE;
    // Being allowed to read the matter isn't enough: the right to the client's library is asked
    // for separately.
    const client = await findLibrary(ctx, matter.clientPartyId);
    if (!client) return EMPTY_PAGE;
    const found = await libraryOf(ctx, client._id).paginate(paginationOpts);
    // Archived files are left out in any case, site pages only if the caller wants files alone.
    const shown = found.page.filter((document) => !document.archivedAt && !(filesOnly && isSitePage(document)));
    return { ...found, page: shown.map(toLiteRow) };
  },
});

const libraryOf = (ctx: QueryCtx, id: Id<"parties">) =>
  ctx.db.query("documents").withIndex("by_client", (q) => q.eq("clientPartyId", id));

/** With a limit fewer pages mean that the text has ended; without one a long text comes in several answers. */
export const getExtractedPages = query({
  args: { documentId: v.string(), startPage: maybeNumber, limit: maybeNumber },
  handler: async (ctx, { startPage = 1, limit, ...args }): Promise<MayGoOn<Doc<"documentPages">>[]> => {
    const document = await findRecord(ctx, "read", "documents", args.documentId);
    if (!document) return [];
    // The limit is rounded down and held between 0 and 400: 2.7 gives 2 pages, -5 gives none, and
    // 1000 gives 400. Whoever tells the end of the text by a short answer must therefore compare
    // with the capped number, not with a larger one that was asked for.
    if (limit !== undefined) {
      return ctx.db
        .query("documentPages")
        .withIndex("by_document", (q) => q.eq("documentId", document._id).gte("pageNumber", startPage))
        .take(Math.min(Math.max(Math.floor(limit), 0), MAX_TEXT_PAGES));
    }
    // Without a limit the reader itself decides how many pages fit. If it names a next page, the
    // answer is marked as going on, and the caller asks again from the page after the last one
    // received.
    const { pages, next } = await createPageReader(ctx)(document._id, { from: startPage });
    return withGoesOn(pages, next !== undefined);
  },
});

export const listVersions = query({
  args: { documentId: v.string() },
  handler: async (ctx, args) => {
    const document = await findRecord(ctx, "read", "documents", args.documentId);
    if (!document) return [];
    const versions = await versionsToRead(ctx, document);
    // The first entry is taken for the current version, so `versionsToRead` has to put that one
    // first. `storageKey` is split off here and doesn't go out to the window.
    return Promise.all(
      versions.map(async ({ storageKey, ...version }, index) => {
        const person = await namesOfWriters(ctx, { ...version, organizationId: document.organizationId });
        // Where the assistant wrote a version at somebody's request, it is the `actor` and that
        // person stands under `requestedBy`. Where the person wrote it, they are the `actor` and
        // `requestedBy` stays undefined.
        return {
          ...version,
          createdAt: version._creationTime,
          isCurrent: index === 0,
          actor: version.byAgent ? "Tolvo" : person,
          requestedBy: (version.byAgent && person) || undefined,
        };
      }),
    );
  },
});

const NOTHING_UNREAD = { failed: [], failedCount: 0, held: [], heldCount: 0, truncated: false };

/** What a turn has to wait for: files whose text isn't there yet. */
export const importGateStatus = query({
  args: { matterId: v.string() },
  handler: async (ctx, args) => {
    const matter = await findRecord(ctx, "read", "projects", args.matterId);
    // Look at `readable` first: the zeroes alone would read as if all the files had their text and
    // a turn could begin.
    if (!matter) return { readable: false, busy: 0, busyDocs: [], ...NOTHING_UNREAD };
    return { readable: true, ...(await unreadOf(ctx, matter)) };
  },
});

export const viewState = query({
  args: { matterId: v.string() },
  handler: async (ctx, args) => {
    const matter = await findRecord(ctx, "read", "projects", args.matterId);
    // Null both when the matter may not be read and when nobody is signed in, so one check covers
    // the two. `checkDuplicates` does the same.
    const user = matter && (await currentUser(ctx));
    if (!user) return {};
    const views = await ctx.db
      .query("documentViews")
      .withIndex("by_user_matter", (q) => q.eq("userId", user._id).eq("matterId", matter._id))
      .collect();
    // Gives the time of the asker's own last view by document id. A document that they haven't
    // opened has no entry at all, which differs from a time of 0.
    return Object.fromEntries(views.map((view) => [view.documentId, view.at])) as Record<Id<"documents">, number>;
  },
});

export const checkDuplicates = query({
  args: { matterId: v.string(), contentHashes: texts },
  handler: async (ctx, { contentHashes, ...args }) => {
    const matter = await findRecord(ctx, "read", "projects", args.matterId);
    const user = matter && (await currentUser(ctx));
    if (!user) return [];
    const isInGuestsHands = await findInGuestsHands(ctx, matter);
    // A file can match in two ways, by `contentHash` or by `lockedHash`, and the second is tried
    // only if the first has brought nothing that counts.
    return findByHash(contentHashes, async (hash) => {
      const documents = () => ctx.db.query("documents");
      const same = documents().withIndex("by_matter_hash", (q) => q.eq("matterId", matter._id).eq("contentHash", hash));
      const unlocked = documents().withIndex("by_matter_locked_hash", (q) =>
        q.eq("matterId", matter._id).eq("lockedHash", hash),
      );
      for (const copies of [same, unlocked]) {
        // Copies are read one by one until one counts. If the first two were uploaded by others
        // and are in guests' hands and the third isn't, the third is the answer; taking just the
        // first match would miss it. The asker's own upload counts even when it is in guests'
        // hands.
        for await (const document of copies.filter(isInUse)) {
          // The firm's own file must not stay out because of one that a guest may change tomorrow.
          if (document.uploadedBy === user._id || !(await isInGuestsHands(document))) return document;
        }
      }
      return null;
    });
  },
});

export const checkClientDuplicates = query({
  args: { partyId: v.string(), contentHashes: texts },
  handler: async (ctx, { partyId, contentHashes }) => {
    const client = await findLibrary(ctx, partyId);
    if (!client) return [];
    return findByHash(contentHashes, async (hash) => {
      const documents = () => ctx.db.query("documents");
      const same = documents().withIndex("by_client_hash", (q) =>
        q.eq("clientPartyId", client._id).eq("contentHash", hash),
      );
      const unlocked = documents().withIndex("by_client_locked_hash", (q) =>
        q.eq("clientPartyId", client._id).eq("lockedHash", hash),
      );
      // Any copy in use will do here, without the question of guests' hands that `checkDuplicates`
      // asks. The second index is read only if the first has no match.
      return (await same.filter(isInUse).first()) ?? unlocked.filter(isInUse).first();
    });
  },
});

/** What was put aside isn't on file: dropping its folder again brings it back. */
const isInUse = (q: FilterBuilder<NamedTableInfo<DataModel, "documents">>) => q.eq(q.field("archivedAt"), undefined);

async function findByHash(hashes: string[], find: (hash: string) => Promise<DocumentRow | null>) {
  // Doubles go first, then the list is cut. Of 250 hashes with 120 different ones, the first 100
  // are looked up and 20 get no answer. Silence therefore means "not found" only for a caller who
  // sends no more than `MAX_HASHES`.
  const wanted = [...new Set(hashes)].slice(0, MAX_HASHES);
  const found = await Promise.all(
    wanted.map(async (contentHash) => ({ contentHash, filename: (await find(contentHash))?.filename })),
  );
  // Compared with undefined and not merely tested, so that a match whose name is empty would still
  // be reported. Only the name goes out, not the document's id.
  return found.flatMap(({ contentHash, filename }) => (filename === undefined ? [] : [{ contentHash, filename }]));
}

// Taking files in

const uploaded = { filename: v.string(), fileType, sizeBytes: v.number(), storageKey: v.string() };

export const create = mutation({
  args: { matterId: v.id("projects"), ...uploaded, relativePath: maybeText, contentHash: maybeText },
  handler: async (ctx, { matterId, relativePath, ...file }) => {
    const matter = await requireRecord(ctx, "contribute", matterId);
    const user = await requireUser(ctx);
    // Comes before the ticket is touched. `refuseUnwanted` stops the call by the error that
    // `invalid` throws; it returns nothing that one could check.
    refuseUnwanted(file);
    // Has to come before `consumeTicket`: the ticket of a repeated call is already registered, and
    // the caller should get a quiet success and no second document.
    if (await isRegistered(ctx, file.storageKey, { matterId })) return;
    const ticket = await consumeTicket(ctx, file.storageKey, user._id);
    // A ticket is made out for one matter and one purpose, and both must fit. Otherwise a file
    // uploaded as a draft or for another matter could be registered here. An error thrown at this
    // point also undoes the use of the ticket, since a mutation is written as a whole or not at
    // all.
    if (ticket.matterId !== matterId || ticket.purpose !== "matter") return forbid("contribute");
    const filename = cleanFileName(file.filename);
    const byGuest = await isGuest(ctx, matter);
    // The order matters: `file` is spread first, so the cleaned name and the type worked out here
    // win over what the caller sent. The type goes by the name on the ticket, if it has one, and
    // only then by the name in the call. Own work is merely proposed, with a confidence of 0.8,
    // and never for a guest's upload, whatever folder it came from.
    const registeredId = await registerDocument(ctx, {
      ...file,
      organizationId: matter.organizationId,
      matterId,
      filename,
      relativePath,
      fileType: fileTypeOf(ticket.filename ?? filename),
      source: "upload",
      uploadedBy: user._id,
      ...(byGuest && { byGuest }),
      ...(!byGuest &&
        looksLikeOwnWork(relativePath) && { proposedProvenance: "firm_work_product", provenanceConfidence: 0.8 }),
    });
    if (matter.status === "draft") await ctx.db.patch(matterId, { updatedAt: Date.now() });
    await auditUpload(ctx, registeredId);
  },
});

export const createClientDocument = mutation({
  args: { partyId: v.id("parties"), ...uploaded, contentHash: maybeText },
  handler: async (ctx, { partyId, ...file }) => {
    // From here on `client._id` counts and not the `partyId` of the call. A ticket made out for a
    // client that was merged into this one meanwhile still passes, by way of `isMeant`.
    const client = await requireLibrary(ctx, "write", partyId);
    const user = await requireUser(ctx);
    refuseUnwanted(file);
    if (await isRegistered(ctx, file.storageKey, { partyId: client._id })) return;
    const ticket = await consumeTicket(ctx, file.storageKey, user._id);
    if (!(await isMeant(ctx, ticket.partyId, client._id)) || ticket.purpose !== "client") {
      return forbid("write", await sayIn(ctx, client.organizationId));
    }
    const filename = cleanFileName(file.filename);
    const registeredId = await registerDocument(ctx, {
      ...file,
      organizationId: client.organizationId,
      clientPartyId: client._id,
      filename,
      fileType: fileTypeOf(ticket.filename ?? filename),
      source: "upload",
      uploadedBy: user._id,
    });
    await auditUpload(ctx, registeredId);
  },
});

/** The window asks before it sends anything; others may call, too. */
function refuseUnwanted({ filename, sizeBytes }: { filename: string; sizeBytes: number }): void {
  // A verdict is given only for a refusal; nothing means that the file may come in.
  const refused = intakeVerdictFor(filename, sizeBytes);
  if (refused) invalid(refused.message);
}

/** A call that was answered but whose answer got lost comes once more; the file is there already. */
async function isRegistered(
  ctx: MutationCtx,
  storageKey: string,
  target: { matterId?: Id<"projects">; partyId?: Id<"parties"> },
): Promise<boolean> {
  const user = await requireUser(ctx);
  const ticket = await findTicket(ctx, storageKey);
  // All four have to hold. A target without a party demands a ticket without one, and a client's
  // target demands a ticket without a matter, because two undefined values match. Somebody else's
  // ticket gives false, and the call then goes on to `consumeTicket` like a first one.
  return (
    ticket?.state === "registered" &&
    ticket.userId === user._id &&
    ticket.matterId === target.matterId &&
    (await isMeant(ctx, ticket.partyId, target.partyId))
  );
}

/** The client may have been merged into another one since the upload began. */
async function isMeant(ctx: QueryCtx, partyId?: Id<"parties">, keptId?: Id<"parties">): Promise<boolean> {
  // With a ticket for client A, and A merged into B, the target B fits: A isn't B, but the party
  // kept for A is. A ticket without a client doesn't fit B, and nothing is looked up for it.
  return partyId === keptId || (partyId !== undefined && (await findKeptParty(ctx, partyId))?._id === keptId);
}

async function auditUpload(ctx: MutationCtx, id: Id<"documents">): Promise<void> {
  // The row is read back, so the log holds the name and type as they were stored and not as the
  // caller sent them. The same function serves matters and clients; whichever id doesn't apply is
  // undefined.
  const document = await ctx.db.get(id);
  if (!document) return;
  const { organizationId, matterId: ofMatter, clientPartyId, filename, fileType: type, sizeBytes } = document;
  await audit(ctx, {
    action: "doc.upload",
    organizationId,
    matterId: ofMatter,
    partyId: clientPartyId,
    documentId: id,
    metadata: { filename, fileType: type, sizeBytes },
  });
}

/**
 * A file that the assistant or a member's computer wrote into the matter's folder: new, or a new version. The answer
 * names it as `listGeneratedForReconcile` does, so that the computer knows later which version its copy is. With `base`
 * a version that somebody else saved meanwhile is kept as a paper of its own. A `revision` is somebody's edited copy of
 * the paper it names, wherever that lies. Where nobody can tell who wrote the file, it counts as the assistant's.
 */
export const createGenerated = mutation({
  args: {
    matterId: v.id("projects"),
    ...uploaded,
    ...paperFields,
  },
  handler: async (ctx, { matterId: id, ...paper }): Promise<Received | null> => {
    const matter = await requireRecord(ctx, "contribute", id);
    const user = await requireUser(ctx);
    const sourcePath = cleanRelPath(paper.sourcePath);
    if (!sourcePath) return invalid("The file has no path.");
    // The path is checked before the question of a repeated call and before the ticket, so a path
    // that is refused uses up nothing.
    await requireDraftPath(ctx, matter, sourcePath);
    // Unlike `create`, a repeated call can't just end here: the computer needs the answer that got
    // lost to know which version its copy is. `answerAgain` gets the cleaned path, as
    // `receivePaper` does.
    if (await isRegistered(ctx, paper.storageKey, { matterId: id }))
      return answerAgain(ctx, matter, { ...paper, sourcePath });
    const ticket = await consumeTicket(ctx, paper.storageKey, user._id);
    if (ticket.matterId !== id || ticket.purpose !== "generated") return forbid("contribute");
    return receivePaper(ctx, matter, user, { ...paper, sourcePath });
  },
});

/**
 * The path is one on the firm's computers, too: an outsider's paper lies among the drafts there, and in no document's
 * place, nor in that of its text, which "Motion.docx" has at "Motion.docx.txt".
 */
async function requireDraftPath(ctx: MutationCtx, matter: Doc<"projects">, path: string): Promise<void> {
  const isElsewhere = !path.startsWith(`${GENERATED_DIR}/`);
  // The last part is the file's own name and may have an ending; only the folders before it are
  // looked at. "Motion.docx/notes.txt" below the drafts folder is caught, because a folder there
  // has a name that `contentTypeFor` recognises.
  const isInFile = path.split("/").slice(0, -1).some(contentTypeFor);
  // Whether the caller is a guest is looked up only when the path is unusual. Members may use such
  // paths, so this function lets them through without a word.
  if (!(isElsewhere || isInFile) || !(await isGuest(ctx, matter))) return;
  invalid(isElsewhere ? `Drafts lie in the folder “${GENERATED_DIR}”.` : "No folder can have the name of a file.");
}

/** What the checks say of the version that the firm has: texts that they waited for, or a repaired paper beside it. */
export const noteFindings = mutation({
  args: { matterId: v.id("projects"), sourcePath: v.string(), contentUpdatedAt: v.number(), reviewFlags },
  handler: async (ctx, { matterId: id, contentUpdatedAt, reviewFlags: found, ...args }): Promise<void> => {
    const matter = await requireRecord(ctx, "contribute", id);
    // Nobody in the firm has checked what an outsider's computer says of a paper.
    if (await isGuest(ctx, matter)) return;
    const sourcePath = cleanRelPath(args.sourcePath);
    const paper = sourcePath ? await findGenerated(ctx, id, sourcePath) : undefined;
    // Findings belong to one version. If the paper has been saved again since, the times differ
    // and the findings are dropped, or they would be pinned to a text that nobody checked. The
    // caller gets no sign of it.
    if (!paper || !sourcePath || contentTimeOf(paper) !== contentUpdatedAt) return;
    // `scannedAt` is left out of the comparison, since it can differ when the findings are the
    // same. A paper without flags is compared as an empty object, so its first findings are
    // written. The same findings with their keys in another order count as a change, which costs
    // only one more write.
    const { scannedAt: _, ...before } = paper.reviewFlags ?? {};
    const { scannedAt: _now, ...after } = found;
    // Each change goes to every window that shows the matter.
    if (JSON.stringify(before) === JSON.stringify(after)) return;
    await ctx.db.patch(paper._id, { reviewFlags: found });
    if (paper.generatedFromChatId) await noteReviewOfPaper(ctx, paper.generatedFromChatId, sourcePath);
  },
});

export const renameGenerated = mutation({
  args: { matterId: v.id("projects"), fromSourcePath: v.string(), toSourcePath: v.string(), filename: v.string() },
  handler: async (ctx, { matterId, fromSourcePath, toSourcePath, filename }) => {
    const matter = await requireRecord(ctx, "contribute", matterId);
    const [from, to] = [cleanRelPath(fromSourcePath), cleanRelPath(toSourcePath)];
    await requireDraftPath(ctx, matter, to);
    // The name shown and the last part of the path come separately and may differ, so both have to
    // be of a kind that is let in.
    const refused = blockedKindFor(filename) ?? (to && blockedKindFor(to));
    if (refused) return invalid(refused.message);
    const found = await findGenerated(ctx, matterId, from);
    // Under its new name a guest's copy of the firm's paper is a paper of their own.
    const document = found && (await findRecord(ctx, "contribute", "documents", found._id));
    // A paper that is gone or closed to the caller, an empty target and a path already taken all
    // end in `renamed: false`, not in an error. The path must be free, because `findGenerated`
    // looks papers up by it.
    if (!document || !to || (await findGenerated(ctx, matterId, to))) return { renamed: false };
    if (await findOtherSidesPaper(ctx, matter, to, document)) return { renamed: false };
    const byGuest = await isGuest(ctx, matter);
    if (byGuest && (await hadClosed(ctx, matterId, to))) return { renamed: false };
    if (byGuest) await refuseMoreRenames(ctx, matterId);
    // `diskPlace` is derived from the path and has to change in the same step, or the two would
    // point to different places.
    const place = { sourcePath: to, diskPlace: diskPlaceOf(matterId, to) };
    await ctx.db.patch(document._id, { ...place, filename: cleanFileName(filename), updatedAt: Date.now() });
    // The old path gets a tombstone that names the document, so `listGeneratedForReconcile`
    // reports a rename and not a deletion. The document keeps its id.
    await leaveTombstone(ctx, matterId, from, document._id, { movedTo: document._id, byGuest });
    // An earlier paper may have left a tombstone at the new path, which would then be reported as
    // live and deleted at once. Renaming A to B and back to A shows it: the first step leaves a
    // tombstone at A, the second leaves one at B and takes away the one at A.
    await removeTombstone(ctx, matterId, to);
    // Drafts being written carry a copy of the path, and every one of them for this document has
    // to follow.
    const drafts = ctx.db.query("liveDrafts").withIndex("by_document", (q) => q.eq("documentId", document._id));
    for (const draft of await drafts.collect()) await ctx.db.patch(draft._id, { path: to });
    return { renamed: true };
  },
});

export const restoreVersion = mutation({
  args: { versionId: v.id("documentVersions") },
  handler: async (ctx, { versionId }) => {
    // The right is asked for on the version, and the document is then fetched by the id in it. It
    // can be gone, and the check for that comes before `restorePaper` gets to work.
    const version = await requireRecord(ctx, "contribute", versionId);
    const user = await requireUser(ctx);
    const document = await ctx.db.get(version.documentId);
    if (!document) return notFound("This document is no longer there.");
    await restorePaper(ctx, document, version, user);
  },
});

// Changing what is known about a file

const touched = () => ({ updatedAt: Date.now() });

export const setDisplayTitle = mutation({
  args: { documentId: v.id("documents"), title: v.string() },
  handler: async (ctx, { documentId, title }) => {
    await requireRecord(ctx, "contribute", documentId);
    // Measured without the spaces around it, as it is stored. A title of spaces alone becomes
    // undefined, which takes the field off the document, so that no empty title is left behind.
    if (title.trim().length > MAX_TITLE) invalid("A title has at most 300 characters.");
    await ctx.db.patch(documentId, { displayTitle: title.trim() || undefined, ...touched() });
  },
});

export const dismissSuggestedTitle = mutation({
  args: { documentId: v.id("documents") },
  handler: async (ctx, { documentId }) => {
    await requireRecord(ctx, "contribute", documentId);
    // Only a mark is set; the suggestion itself stays on the document.
    await ctx.db.patch(documentId, { suggestedTitleDismissed: true, ...touched() });
  },
});

export const setAgentNote = mutation({
  args: { documentId: v.id("documents"), note: v.string(), seenTexts },
  handler: async (ctx, { documentId, note, seenTexts }) => {
    const document = await requireRecord(ctx, "contribute", documentId);
    // Compares the stored note with what the caller had seen before anything is changed, so that a
    // note somebody else saved meanwhile isn't overwritten unnoticed.
    await refuseOverNewer({ note: document.agentNote }, { note }, seenTexts);
    const agentNote = note.trim() || undefined;
    if ((agentNote?.length ?? 0) > MAX_NOTE) invalid("A note for Tolvo has at most 1,500 characters.");
    const matter = document.matterId && (await ctx.db.get(document.matterId));
    const byGuest = matter ? await isGuest(ctx, matter) : false;
    // The mark for a guest's note follows the latest writer: a guest's text sets it, a member's
    // next change removes it, and so does emptying the note. Files of a client's library have no
    // matter, so their notes never carry it.
    await ctx.db.patch(documentId, { agentNote, agentNoteByGuest: (agentNote && byGuest) || undefined, ...touched() });
  },
});

export const markViewed = mutation({
  /** `isStillOpen`: it has changed before the user's eyes, and nobody opened it anew. */
  args: { documentId: v.id("documents"), isStillOpen: v.optional(v.boolean()) },
  handler: async (ctx, args) => {
    // Reading is enough, although this writes: what is stored is the user's own view, and the
    // document's content stays as it is.
    const document = await requireRecord(ctx, "read", args.documentId);
    const user = await requireUser(ctx);
    const { _id: documentId, matterId, organizationId, clientPartyId: partyId, filename } = document;
    // The time is noted before the early return, so a change that the user saw in an open window
    // doesn't stay marked as new. Only a real opening goes on to the log.
    await noteViewed(ctx, document, user._id, Date.now());
    if (args.isStillOpen) return;
    const where = { organizationId, matterId, partyId, documentId };
    await auditUnlessRecent(ctx, { action: "doc.open", ...where, metadata: { filename } });
  },
});

export const retryExtraction = mutation({
  args: { documentId: v.id("documents"), forceOcr: v.optional(v.literal(true)) },
  handler: async (ctx, { documentId, forceOcr }) => {
    const document = await requireRecord(ctx, "write", documentId);
    // Undefined removes the fields, so the message of the last failure doesn't stand beside the
    // new attempt.
    const cleared = { statusDetail: undefined, errorMessage: undefined };
    await ctx.db.patch(document._id, { status: "pending", ...cleared, ...touched() });
    // Comes after the patch, so that whatever `startIngest` writes about the state isn't set back
    // to "pending".
    await startIngest(ctx, document._id, forceOcr);
    const { organizationId, matterId: ofMatter, filename, fileType: type, sizeBytes } = document;
    const where = { organizationId, matterId: ofMatter, documentId: document._id };
    await audit(ctx, { action: "doc.retry_extraction", ...where, metadata: { filename, fileType: type, sizeBytes } });
  },
});

/** Small pictures are only stored at first; this has a model look at one after all. */
export const describeImageOnDemand = mutation({
  args: { documentId: v.id("documents") },
  handler: async (ctx, { documentId }) => {
    const { storageKey, fileType, status } = await requireRecord(ctx, "write", documentId);
    // A second press comes while the first is being answered, and another kind of file would lose its text.
    if (fileType !== "image" || status !== "ready") return;
    // The job is scheduled together with the writes below: if this mutation fails, it doesn't run
    // either. Its id is kept in `ingestJob`, and the status "processing" is what makes the check
    // above turn a second press away.
    const ingestJob = await ctx.scheduler.runAfter(0, internal.describePicture.run, { documentId, storageKey });
    const statusDetail = "Looking at the picture";
    await ctx.db.patch(documentId, { status: "processing", statusDetail, ingestJob, ...touched() });
    await watchWork(ctx, documentId);
  },
});

// Folders and shelves

export const moveToFolder = mutation({
  args: { matterId: v.id("projects"), documentIds: v.array(v.id("documents")), folder: v.string() },
  handler: async (ctx, { folder, ...args }) => {
    const place = cleanRelPath(folder);
    const { documents, guestOf } = await requireDocuments(ctx, args);
    // The file's name is put behind the new folder, and the old path is dropped altogether.
    // "Motion.pdf" moved to "Pleadings" gets "Pleadings/Motion.pdf"; with an empty folder it lies
    // at the top as "Motion.pdf".
    const moved = ({ filename }: DocumentRow) => ({ relativePath: place ? `${place}/${filename}` : filename });
    // Guests are checked with the same function that makes the change below, for all the documents
    // before the first is written.
    if (guestOf) await refuseFirmsPlace(ctx, guestOf, documents, moved);
    for (const document of documents) await ctx.db.patch(document._id, { ...moved(document), ...touched() });
  },
});

export const setArchived = mutation({
  args: { matterId: v.id("projects"), documentIds: v.array(v.id("documents")), archived: v.boolean() },
  handler: async (ctx, { archived, ...args }) => {
    const { documents, guestOf } = await requireDocuments(ctx, args);
    const archivedAt = archived ? Date.now() : undefined;
    // The time is taken once, so all the documents are checked with the same value. For bringing
    // back, the check is given an undefined `archivedAt`.
    if (guestOf) await refuseFirmsPlace(ctx, guestOf, documents, () => ({ archivedAt }));
    for (const document of documents) await archive(ctx, document, archived);
  },
});

/** Archives a folder's files, and says which, so that they can be brought back. One step through a folder, which may hold thousands of files; called again with the cursor until there is none. */
export const removeFolder = mutation({
  args: { matterId: v.id("projects"), folderPath: v.string(), cursor: v.optional(v.union(v.string(), v.null())) },
  handler: async (
    ctx,
    { matterId, folderPath, cursor = null },
  ): Promise<{ cursor: string | null; archived: Id<"documents">[] }> => {
    await requireRecord(ctx, "write", matterId);
    const folder = cleanRelPath(folderPath);
    if (!folder) return invalid("The folder has no name.");
    const found = documentsBelow(ctx, matterId, folder);
    // The sifting happens on the page and not in the query, so the cursor also moves past files
    // that stay. A folder of 450 files takes three calls, of 200, 200 and 50. Each answer names
    // only its own step's files, and the caller has to collect them all to undo the whole.
    const { page, isDone, continueCursor } = await found.paginate({ numItems: FOLDER_STEP, cursor });
    // What was moved to Drafts keeps the path it came by, and isn't in the folder that the user sees.
    const leaving = page.filter(({ provenance, archivedAt }) => provenance !== "firm_work_product" && !archivedAt);
    for (const document of leaving) await archive(ctx, document, true);
    return { cursor: isDone ? null : continueCursor, archived: leaving.map(({ _id }) => _id) };
  },
});

export const setClientArchived = mutation({
  args: { partyId: v.id("parties"), documentIds: v.array(v.id("documents")), archived: v.boolean() },
  handler: async (ctx, { partyId, documentIds, archived }) => {
    const client = await requireLibrary(ctx, "write", partyId);
    // Worked out once for the whole list. Where it doesn't allow a document, `requireRecord` has
    // the last word, and an error from it undoes the documents already archived in this call.
    const mayChange = await libraryAccess(ctx, await requireUser(ctx), "write", client._id);
    for (const id of documentIds) {
      const document = await ctx.db.get(id);
      // Passes over documents that are gone and those of another client, without an error.
      if (document?.clientPartyId !== client._id) continue;
      if (!mayChange?.(document)) await requireRecord(ctx, "write", id);
      await archive(ctx, document, archived);
    }
  },
});

/** The named documents of the matter; ones that have gone meanwhile are left out. `guestOf` is set for outsiders. */
async function requireDocuments(
  ctx: MutationCtx,
  { matterId: id, documentIds: ids }: { matterId: Id<"projects">; documentIds: Id<"documents">[] },
): Promise<{ documents: DocumentRow[]; guestOf?: Doc<"projects"> }> {
  const matter = await requireRecord(ctx, "contribute", id);
  const found = await Promise.all(ids.map((each) => ctx.db.get(each)));
  // Also drops ids that belong to another matter, so nobody can reach them through a matter in
  // which they may contribute. The cast is needed because the comparison doesn't tell the compiler
  // that the empty entries are gone.
  const documents = found.filter((document) => document?.matterId === id) as DocumentRow[];
  if (!(await isGuest(ctx, matter))) return { documents };
  // For members the right to the matter is enough. A guest must have it for every single document,
  // and one refusal stops the whole call.
  for (const { _id } of documents) await requireRecord(ctx, "contribute", _id);
  return { documents, guestOf: matter };
}

async function archive(ctx: MutationCtx, document: DocumentRow, archived: boolean): Promise<void> {
  // Does nothing if the document is already as wanted, so repeating a call neither sets it aside
  // twice nor adds to the log.
  if ((document.archivedAt !== undefined) === archived) return;
  await setAside(ctx, document, archived);
  const { organizationId, matterId: ofMatter, clientPartyId, filename } = document;
  const where = { organizationId, matterId: ofMatter, partyId: clientPartyId, documentId: document._id };
  // Bringing back is logged under the same action; only `archived` in the metadata tells the two
  // apart.
  await audit(ctx, { action: "doc.archive", ...where, metadata: { filename, archived } });
}

// Deleting

export const deleteDocument = mutation({
  args: { documentId: v.id("documents") },
  // `void` throws the document away, so that the row doesn't go out to the caller. `remove` does
  // the same work and answers the matter.
  handler: async (ctx, { documentId }) => void (await removeOwn(ctx, documentId)),
});

/** Answers the matter, so that the window can delete the file on this computer as well. */
export const remove = mutation({
  args: { documentId: v.id("documents") },
  handler: async (ctx, { documentId }) => {
    const document = await removeOwn(ctx, documentId);
    // Null both for a file of a client's library and for one that was already gone.
    return document?.matterId ? { matterId: document.matterId } : null;
  },
});

async function removeOwn(ctx: MutationCtx, id: Id<"documents">): Promise<DocumentRow | null> {
  const document = await ctx.db.get(id);
  if (!document) return null;
  // In a client's library people may delete what they uploaded themselves, as long as they may
  // still write there; a firm admin may delete the rest. For a matter's file the right "erase"
  // decides.
  if (document.clientPartyId) {
    const user = await requireUser(ctx);
    const isOwn = document.uploadedBy === user._id && (await libraryAccess(ctx, user, "write", document.clientPartyId));
    if (!isOwn && !(await isFirmAdmin(ctx, document.organizationId)))
      return forbid("write", await sayIn(ctx, document.organizationId));
  } else await requireRecord(ctx, "erase", id);
  // Has to come before anything is removed. The steps after it work with the row read at the top,
  // since it can't be counted on to be in the database any more.
  await refuseWhileWritten(ctx, id);
  await removeDocument(ctx, document);
  await noteGoneFromMap(ctx, document);
  return document;
}

// Uploads from the window

export const recordUploadConsent = mutation({
  args: uploadConsent,
  handler: async (ctx, consent) => {
    await requireRecord(ctx, "contribute", consent.matterId);
    const user = await requireUser(ctx);
    // Who agreed is taken from the login and not from the call.
    await ctx.db.insert("uploadConsents", { ...consent, userId: user._id });
    const { matterId: id, fileCount } = consent;
    await audit(ctx, { action: "doc.consent.upload_confirmed", matterId: id, metadata: { fileCount } });
  },
});

/** Large recordings, for which a computer of the firm still has to make a small sound file. */
export const docsNeedingSidecar = query({
  args: { matterId: v.string() },
  handler: async (ctx, { matterId }) => {
    // Asks for the right to write and not just to read, because the list is a request for work.
    // Others get an empty one. A recording leaves the list once `sidecar.needed` is no longer
    // true.
    const matter = await findRecord(ctx, "write", "projects", matterId);
    if (!matter) return [];
    // As many as one answer has room for; the others follow once these have their sound.
    const waiting = ctx.db
      .query("documents")
      .withIndex("by_matter_sidecar", (q) => q.eq("matterId", matter._id).eq("sidecar.needed", true));
    const documents = await createRowReader(WHOLE_ANSWER)(waiting);
    return documents.map(({ _id, sizeBytes }) => ({ documentId: _id, sizeBytes }));
  },
});

export const recordSidecarAttempt = mutation({
  args: { documentId: v.id("documents") },
  handler: async (ctx, { documentId }) => {
    const { sidecar, status } = await requireRecord(ctx, "write", documentId);
    // An attempt reported after the need has gone changes nothing.
    if (!sidecar?.needed) return;
    // Starting from 0, the first two calls only raise the count to 1 and 2. The third makes it 3,
    // which is above `SOUNDLESS_AFTER`, and a recording that is still "queued" becomes "ready"
    // with the note on its lack of sound. In any other state only the count and the time change.
    // `needed` stays as it was, so the recording remains in `docsNeedingSidecar`.
    const attempt = { attempts: sidecar.attempts + 1, lastAttemptAt: Date.now() };
    await ctx.db.patch(documentId, {
      sidecar: { ...sidecar, ...attempt },
      // Cameras record without sound. Should a later attempt find some, it is written down all the same.
      ...(status === "queued" && attempt.attempts > SOUNDLESS_AFTER && { status: "ready", statusDetail: SOUNDLESS }),
    });
  },
});

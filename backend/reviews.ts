/** Reviews each new version of a generated paper: its layout, its placeholders, and whether what it cites is there. */
import { v } from "convex/values";
import { isByTeammate } from "../shared/chats/by-teammate";
import { sanitizePathSegment } from "../shared/disk-file-names";
import { COURT_UNKNOWN } from "../shared/editor/word-obstacles";
import { findRecordCites } from "../shared/legal/record-quotes/record-cites";
import { countUnquotedTestimony } from "../shared/legal/record-quotes/transcript-pages";
import { toPublishedChecks } from "../shared/legal/verifier/published-checks";
import { type DraftCitation, readDraft } from "../shared/legal/verifier/read-draft";
import { verifyCitationsInText } from "../shared/legal/verifier/verify";
import { internal } from "./_generated/api";
import type { Doc, Id } from "./_generated/dataModel";
import {
  type ActionCtx,
  internalAction,
  internalMutation,
  internalQuery,
  type MutationCtx,
  type QueryCtx,
} from "./_generated/server";
import { libraryAccess } from "./access";
import { storeChecks } from "./corpusCiteChecks";
import { formsIn } from "./filingForms";
import { isFromOutside } from "./lib/documents/documentRecords";
import { latestVersion } from "./lib/documents/documentVersions";
import { createPageReader } from "./lib/documents/textPages";
import { draftState } from "./lib/drafts/draftState";
import { citationTransport } from "./lib/gateway";
import { closedPapers } from "./lib/guests/closedPapers";
import { askedOf, caseUse, findCaseUses } from "./lib/paperChecks/caseSupport";
import { withoutCellMarks } from "./lib/paperChecks/cellMarks";
import {
  checkRecordCite,
  countPlaceholders,
  type RecordCite,
  toLegalCites,
} from "./lib/paperChecks/checkCitedDocuments";
import {
  findQuotations,
  type RecordList,
  type RecordPart,
  withoutUncompared,
} from "./lib/paperChecks/quotationsInDocuments";
import { nameOfUser } from "./lib/people";
import { lintText, withUnseenWords } from "./lib/word/layoutLint";
import { checkLayout, readAsPaper } from "./lib/word/wordService";
import { documentsNamed } from "./relatedMattersAgent";
import { legalCite, lintVerdict, proseQuote, publishedCiteCheck, recordCite } from "./schema/documents";
import { texts } from "./schema/fields";

/**
 * Kinds whose file goes to the layout check. For the others only the text that was read from them
 * is looked at.
 */
const OFFICE: Doc<"documents">["fileType"][] = ["docx", "doc", "xlsx", "pptx"];
/**
 * Applied separately to the cites of documents, the legal cites and the published checks, so one
 * long list doesn't crowd out another.
 */
const MAX_CITES = 200;
/**
 * Must stay above 1: each part starts with the last page of the one before, so parts of a single
 * page would never move on.
 */
const PAGES_AT_ONCE = 100;
const DOCUMENTS_AT_ONCE = 200;
/**
 * Counts messages of every role, before those of users are picked out.
 */
const MESSAGES_READ = 50;
/**
 * The storage key tells which version is meant. Both read and store compare it with the document's
 * present one, so a review that has been overtaken comes to nothing.
 */
const version = { documentId: v.id("documents"), storageKey: v.string() };

/**
 * The field assistantsKey has three states: absent where the version isn't known to be a person's,
 * null where a person made it and no version of the assistant exists, otherwise the key of that
 * version.
 */
type Draft = {
  document: Doc<"documents">;
  text: string;
  /** What attorneys have asked to be signed with. */
  signature: string[];
  /** Where a person has made this version: the file of the assistant's last one, if there is any. */
  assistantsKey?: string | null;
  /** A court paper that came without the form that the editor needs. */
  isClosed: boolean;
};

/** Looks through each new version of a generated document: its layout, and whether what it cites is there. */
export const run = internalAction({
  args: version,
  // An action can't touch the database itself, so it takes one snapshot through read, does the
  // slow checks on it, and hands everything to store in a single mutation. The document may change
  // in between, which is why the key travels along to the end.
  handler: async (ctx, args): Promise<void> => {
    const draft = await ctx.runQuery(internal.reviews.read, args);
    // Nothing to review: the document is gone, has another file by now, or wasn't generated.
    if (!draft) return;
    const { document, text } = draft;
    const isOffice = OFFICE.includes(document.fileType);
    // The plain text is the fallback in two cases: a kind that isn't an Office file, and an Office
    // file whose layout check gave no result.
    const found = (isOffice && (await lookThrough(args.storageKey, draft))) || lintText(text, document);
    // Under the pictures of a scan its words are meant to lie.
    const layout = isOffice ? withUnseenWords(found, text) : found;
    const obstacles = draft.isClosed ? await findObstacles(args.storageKey) : undefined;
    const recordCites = await checkRecord(ctx, draft);
    let citations: DraftCitation[] = [];
    const verdicts = await verifyCitationsInText(text, {
      transport: citationTransport(),
      // The verifier gives back verdicts only. Wrapping the reader keeps the citations it found as
      // well, and toLegalCites and findCaseUses need both. They are filled in only once the
      // verifier has been awaited.
      async readDraft(draftText, options) {
        const reading = readDraft(draftText, options);
        citations = reading.citations;
        return reading;
      },
    });
    const legalCites = toLegalCites(verdicts, { text, citations }).slice(0, MAX_CITES);
    const quotations = await findQuotations(ctx, draft.text, draft.document.matterId);
    // Needs the finished cites of checkRecord to sort the quotations, so it can't move above that
    // call.
    const proseQuotes = withoutUncompared(quotations, recordCites);
    const counts = { placeholderCount: countPlaceholders(text), testimonyUnchecked: countUnquotedTestimony(text) };
    const report = { ...counts, recordCites, legalCites, proseQuotes };
    const laws = toPublishedChecks(verdicts).slice(0, MAX_CITES);
    const uses = findCaseUses(text, citations, verdicts);
    await ctx.runMutation(internal.reviews.store, { ...args, lintVerdict: layout, obstacles, report, laws, uses });
  },
});

/**
 * A null key still means that a person made the version, so the test is against undefined and not
 * for truth.
 */
const lookThrough = (storageKey: string, { document: { docType }, signature, assistantsKey }: Draft) =>
  checkLayout({
    storageKey,
    docType,
    signature,
    isByPerson: assistantsKey !== undefined,
    earlierKey: assistantsKey ?? "",
  });

/** What in a court paper keeps it out of the editor, and would do so again if Tolvo built it anew. */
async function findObstacles(storageKey: string): Promise<string[] | undefined> {
  const read = await readAsPaper({ storageKey, earlierKey: "", earlierSpec: "" });
  // An unknown court is left out because it wouldn't last through a new build. If it was the only
  // reason, the list ends up empty and the paper is reported without obstacles.
  const lasting = read.ok ? [] : read.reasons.filter((reason) => reason !== COURT_UNKNOWN);
  return lasting.length > 0 ? lasting : undefined;
}

/** Holds each cite against the documents that it may mean. */
async function checkRecord(ctx: ActionCtx, { document, text }: Draft): Promise<RecordCite[]> {
  if (!document.matterId) return [];
  // Keeps what was read for the length of one review, so ten cites of one file read it once. A
  // name that matched nothing is kept too, as an empty list.
  const known = new Map<string, Cited[]>();
  const checked: RecordCite[] = [];
  for (const cite of findRecordCites(text).slice(0, MAX_CITES)) {
    const { filename } = cite;
    const named: Cited[] = known.get(filename) ?? (await readCited(ctx, document._id, filename));
    known.set(filename, named);
    // Several folders may hold a file of this name.
    const found = named.map((document) => checkRecordCite(cite, document));
    // A verified match wins wherever it stands: if the first of two files of one name doesn't bear
    // the cite out and the second does, the second counts. Otherwise the first result is kept, and
    // with no file at all the cite is checked against nothing.
    checked.push(found.find(({ status }) => status === "verified") ?? found[0] ?? checkRecordCite(cite, undefined));
  }
  return checked;
}

type Cited = { id: Id<"documents">; pages: string[] };

async function readCited(ctx: ActionCtx, paperId: Id<"documents">, filename: string): Promise<Cited[]> {
  const cited: Cited[] = [];
  const ids: Id<"documents">[] = await ctx.runQuery(internal.reviews.findCited, { paperId, filename });
  for (const id of ids) {
    const pages: string[] = [];
    // A file of 250 pages comes as 1 to 100, 100 to 199 and 199 to 250. The doubled pages 100 and
    // 199 are dropped before the next part is added, and the first drop, on an empty list, does
    // nothing. Each part is a query of its own, which keeps a long file within the limits of one.
    for (let from: number | undefined = 1; from !== undefined; ) {
      const part: RecordPart = await ctx.runQuery(internal.reviews.readRecord, { documentId: id, from });
      // Each part begins with the last page of the one before.
      pages.pop();
      pages.push(...part.pages);
      from = part.next;
    }
    cited.push({ id, pages });
  }
  return cited;
}

export const findCited = internalQuery({
  args: { paperId: v.id("documents"), filename: v.string() },
  // Looks among the matter's own documents first, and in the client's library only if the matter
  // has none of that name.
  handler: async (ctx, { paperId, filename }): Promise<Id<"documents">[]> => {
    const paper = await ctx.db.get(paperId);
    const matter = paper?.matterId && (await ctx.db.get(paper.matterId));
    if (!matter) return [];
    // A guest who quotes one fee after another from an engagement letter would be told which of them stands there.
    const closed = (await isFromOutside(ctx, paper)) ? await closedPapers(ctx, matter._id) : undefined;
    // A second file of one path has its number in the workspace only.
    for (const name of new Set([filename, filename.replace(/ \(\d+\)(?=\.[^.]*$)/, "")])) {
      const named = await documentsNamed(ctx, matter, name);
      // The search ends here even if every match is closed to the guest. The list is then empty
      // and the cite looks like one of a missing file.
      if (named.length > 0) return named.flatMap(({ _id }) => (closed?.has(_id) ? [] : _id));
    }
    const { clientPartyId, clientLibrary } = matter;
    if (!clientPartyId || clientLibrary === "off") return [];
    const sender = closed && (await ctx.db.get(paper.uploadedBy));
    if (sender && !(await libraryAccess(ctx, sender, "read", clientPartyId))) return [];
    const library = ctx.db.query("documents").withIndex("by_client", (q) => q.eq("clientPartyId", clientPartyId));
    // A cite has the name as it is on disk, and the table has the original. The names are
    // therefore converted and compared here, after loading the client's documents, since the index
    // knows only the client.
    return (await library.collect())
      .filter((document) => sanitizePathSegment(document.filename).toLowerCase() === filename.toLowerCase())
      .map(({ _id }) => _id);
  },
});

export const listRecord = internalQuery({
  args: { matterId: v.id("projects"), cursor: v.union(v.string(), v.null()) },
  handler: async (ctx, { matterId, cursor }): Promise<RecordList> => {
    const found = await ctx.db
      .query("documents")
      .withIndex("by_matter", (q) => q.eq("matterId", matterId))
      .paginate({ numItems: DOCUMENTS_AT_ONCE, cursor });
    // Generated papers are left out, or a quotation would be found in the very paper that is under
    // review. The filter runs after the page is cut, so a page may hold few documents or none
    // while more follow: go by next, not by the count.
    const record = found.page.filter((document) => document.source !== "generated");
    return {
      documents: record.map(({ _id: documentId, filename }) => ({ documentId, filename })),
      isRead: record.every(({ status }) => status === "ready"),
      next: found.isDone ? null : found.continueCursor,
    };
  },
});

export const readRecord = internalQuery({
  args: { documentId: v.id("documents"), from: v.number() },
  handler: async (ctx, { documentId, from }): Promise<RecordPart> => {
    const { pages, next: after } = await createPageReader(ctx)(documentId, { from, most: PAGES_AT_ONCE });
    // The last page is read once more: a quotation may run on from it.
    const next = pages.length < PAGES_AT_ONCE && !after ? undefined : pages.at(-1)?.pageNumber;
    // A page without text stays in as an empty one, so the pages after it keep their places.
    return { pages: pages.map((page) => page.text ?? ""), ...(next !== undefined && { next }) };
  },
});

export const read = internalQuery({
  args: version,
  handler: async (ctx, { documentId, storageKey }): Promise<Draft | null> => {
    const document = await ctx.db.get(documentId);
    // A missing document fails the same test, since its key is undefined.
    if (document?.storageKey !== storageKey || document.source !== "generated") return null;
    const { pages } = await createPageReader(ctx)(documentId, { most: 400 });
    const { matterId, generatedFromChatId: chatId } = document;
    // Of a form that is still to be confirmed the attorney is being asked already.
    const form = matterId && ((await formsIn(ctx, matterId, "confirmed")) ?? (await formsIn(ctx, matterId, "pending")));
    const signature = [...(form?.form.signatureLines ?? []), ...(chatId ? await askedToSign(ctx, chatId) : [])];
    const text = pages.map((page) => page.text ?? "").join("\n");
    // A paper that is merely too large for the editor doesn't count as closed, so no obstacles are
    // searched for in it.
    const state = await draftState(ctx, document, false);
    // Compared with false outright: a version that doesn't say who made it, or no version at all,
    // isn't taken for a person's.
    const isByPerson = (await latestVersion(ctx, documentId))?.byAgent === false;
    return {
      document,
      text: document.fileType === "xlsx" ? withoutCellMarks(text) : text,
      signature,
      isClosed: state?.state === "unavailable" && state.reason !== "too-large",
      ...(isByPerson && { assistantsKey: await lastKeyOfAssistant(ctx, documentId) }),
    };
  },
});

const OWN_SIGNATURE =
  /\b(?:for|under|with|over) my (?:own )?signature\b|\b(?:letter|mail|memo|memorandum|motion|reply|response|notice|out|comes?|sent|signed) from me\b|\bI(?:['’]ll| will) sign\b/i;

/** The signatures of those who have said in the chat that they sign the paper themselves. */
async function askedToSign(ctx: QueryCtx, chatId: Id<"chats">): Promise<string[]> {
  const messages = ctx.db.query("chatMessages").withIndex("by_chat", (q) => q.eq("chatId", chatId));
  const asking = (await messages.order("desc").take(MESSAGES_READ)).filter(({ role, content }) => {
    // The content is searched in its serialised form, which covers text inside parts as well as a
    // plain string.
    const said = JSON.stringify(content);
    return role === "user" && OWN_SIGNATURE.test(said) && !isByTeammate(said);
  });
  // Whoever has said it several times is to sign once.
  const signers = new Set(asking.map(({ authorUserId }) => authorUserId));
  const names = await Promise.all([...signers].map((userId) => nameOfUser(ctx, userId)));
  return names.flatMap((name) => (name ? `/s/ ${name}` : []));
}

/**
 * Rows of one document follow each other by creation time, so the first from the end is the
 * assistant's latest. Null means that there is none.
 */
async function lastKeyOfAssistant(ctx: QueryCtx, documentId: Id<"documents">): Promise<string | null> {
  const versions = ctx.db.query("documentVersions").withIndex("by_document", (q) => q.eq("documentId", documentId));
  const ofAssistant = versions.order("desc").filter((q) => q.eq(q.field("byAgent"), true));
  return (await ofAssistant.first())?.storageKey ?? null;
}

export const store = internalMutation({
  args: {
    ...version,
    lintVerdict,
    obstacles: v.optional(texts),
    report: v.object({
      placeholderCount: v.number(),
      testimonyUnchecked: v.optional(v.number()),
      recordCites: v.array(recordCite),
      legalCites: v.array(legalCite),
      proseQuotes: v.array(proseQuote),
    }),
    laws: v.array(publishedCiteCheck),
    uses: v.array(caseUse),
  },
  // Runs as one transaction: the old rows go and the new ones come together, and no reader finds
  // the document without its report in between.
  handler: async (ctx, { documentId, storageKey, lintVerdict, obstacles, report, laws, uses }) => {
    const document = await ctx.db.get(documentId);
    // A newer version has come meanwhile, and has a review of its own.
    if (document?.storageKey !== storageKey || !document.matterId) return;
    // Must be read before the rows are deleted below, because the holdings worth keeping are taken
    // from it.
    const before = await ctx.db
      .query("citationReports")
      .withIndex("by_document", (q) => q.eq("documentId", documentId))
      .first();
    // An older answer may not know of the quotations, and is asked for anew.
    const known = before?.holdings?.filter(({ quotesFound }) => quotesFound !== undefined) ?? [];
    // An earlier answer is carried over only if the case is cited for the same question. A holding
    // whose case no longer appears in the paper falls away, as the list is built from the present
    // uses.
    const holdings = uses.flatMap(
      (use) => known.find(({ cite, asked }) => cite === use.cite && asked === askedOf(use)) ?? [],
    );
    for (const table of ["docQuality", "citationReports"] as const) {
      const former = await ctx.db
        .query(table)
        .withIndex("by_document", (q) => q.eq("documentId", documentId))
        .collect();
      for (const row of former) await ctx.db.delete(row._id);
    }
    await holdCited(ctx, document, report);
    await ctx.db.insert("docQuality", { documentId, matterId: document.matterId, lintVerdict, obstacles });
    await ctx.db.insert("citationReports", { documentId, ...report, ...(holdings.length > 0 && { holdings }) });
    const unread = uses.filter(({ cite }) => !holdings.some((holding) => holding.cite === cite));
    if (unread.length > 0) {
      const { matterId } = document;
      // Only cases without a kept answer are looked up. The job starts only if this transaction
      // goes through, and it gets the storage key to tell which version it was asked for.
      await ctx.scheduler.runAfter(0, internal.holdings.check, { documentId, storageKey, matterId, uses: unread });
    }
    const { matterId, filename } = document;
    await storeChecks(ctx, { matterId, filename, documentId }, laws);
  },
});

type Found = Pick<Doc<"citationReports">, "recordCites" | "proseQuotes">;

/** What the firm's paper relies on in a guest's file has been found there: the guest can't put another text below it. */
async function holdCited(ctx: MutationCtx, paper: Doc<"documents">, { recordCites, proseQuotes = [] }: Found) {
  // Only papers of the firm hold a file. A guest's own paper changes nothing in what it cites.
  if (await isFromOutside(ctx, paper)) return;
  // Cites and quotations that led to no document give undefined here, which is skipped in the
  // loop. The set keeps a file that is cited often from being loaded and marked again.
  const cited = [...recordCites.map((cite) => cite.citedDocumentId), ...proseQuotes.map((quote) => quote.foundInId)];
  for (const id of new Set(cited)) {
    const document = id && (await ctx.db.get(id));
    // The mark is only set here and not taken back, so a file that has it already needs no second
    // write.
    if (!document || document.isCitedByFirm || !(await isFromOutside(ctx, document))) continue;
    await ctx.db.patch(id, { isCitedByFirm: true });
  }
}

/** What the assistant may read of matters that are joined to the one it works on. */
import { paginationOptsValidator } from "convex/server";
import { v } from "convex/values";
import { sanitizePathSegment } from "../shared/disk-file-names";
import type { Doc } from "./_generated/dataModel";
import { type QueryCtx, query } from "./_generated/server";
import { createReadable, findRecord } from "./access";
import { toLiteRow } from "./lib/documents/documentRecords";
import { relatedMatters } from "./lib/matters/relatedMatters";
import { nextSpelling } from "./lib/spellings";
import { maybeNumber, texts } from "./schema/fields";

const MAX_LISTED = 500;
const MAX_NAMES = 20;
const MAX_TEXT = 60_000;
const MORE =
  "This matter has more documents than are listed here. To find another one, call readDocument with its likely name below this matter's folder: the answer names those that come closest.";
const NOT_RELATED = "That matter isn't joined to this one. Call listRelatedMatters for the ones that are.";

const both = { matterId: v.string(), relatedMatterId: v.string() };

export const list = query({
  args: { matterId: v.string() },
  handler: async (ctx, { matterId }) => {
    const matter = await findRecord(ctx, "read", "projects", matterId);
    // A matter that the person may not read looks the same as one with nothing joined to it: an
    // empty list.
    const related = matter ? await relatedMatters(ctx, matter) : [];
    return related.map(({ matter: other, relation }) => ({ matterId: other._id, name: other.name, relation }));
  },
});

/**
 * The gate for the queries that take both ids: the person must be able to read the first matter,
 * and the second must be among those that relatedMatters gives for it. The second id is only
 * compared, never looked up by itself, so an arbitrary string simply finds nothing.
 */
async function findRelated(ctx: QueryCtx, args: { matterId: string; relatedMatterId: string }) {
  const matter = await findRecord(ctx, "read", "projects", args.matterId);
  const related = matter ? await relatedMatters(ctx, matter) : [];
  return related.find(({ matter: other }) => other._id === args.relatedMatterId);
}

function documentsOf(ctx: QueryCtx, matter: Doc<"projects">) {
  return ctx.db.query("documents").withIndex("by_matter", (q) => q.eq("matterId", matter._id));
}

export const listCorpusLite = query({
  args: { ...both, paginationOpts: paginationOptsValidator },
  handler: async (ctx, { paginationOpts, ...args }) => {
    const related = await findRelated(ctx, args);
    // A finished empty page instead of an error, so that a caller going from page to page just
    // stops.
    if (!related) return { page: [], isDone: true, continueCursor: "" };
    const found = await documentsOf(ctx, related.matter).paginate(paginationOpts);
    const isReadable = await createReadable(ctx, related.matter);
    // Rights are applied after paging. A page can therefore be shorter than asked for, or empty,
    // while isDone is still false; only isDone tells the end.
    return { ...found, page: found.page.filter(({ _id }) => isReadable(_id)).map(toLiteRow) };
  },
});

export const listDocuments = query({
  args: both,
  handler: async (ctx, args) => {
    const related = await findRelated(ctx, args);
    if (!related) return { error: NOT_RELATED };
    const { matter, relation } = related;
    const isReadable = await createReadable(ctx, matter);
    // One more than is listed: a 501st row shows that there are more without counting them all.
    const found = await readableFirst(ctx, matter, MAX_LISTED + 1);
    // Cut first, filtered second, so fewer than 500 may remain even when the note about more
    // documents is added; the note goes by what was found.
    const documents = found.slice(0, MAX_LISTED).filter(({ _id }) => isReadable(_id));
    return {
      matterId: matter._id,
      name: matter.name,
      relation,
      documents: documents.map((document) => {
        const { _id, filename, relativePath, fileType, status, pageCount, manifestLite } = document;
        const { documentClass, summary } = manifestLite ?? {};
        return { id: _id, filename, relativePath, fileType, status, pageCount, documentClass, summary };
      }),
      ...(found.length > MAX_LISTED && { note: MORE }),
    };
  },
});

/**
 * Fills the list with documents that are "ready" and uses the others only for what room is left.
 * Archived ones are left out of both.
 */
async function readableFirst(ctx: QueryCtx, matter: Doc<"projects">, most: number): Promise<Doc<"documents">[]> {
  const ready = await ctx.db
    .query("documents")
    .withIndex("by_matter_status", (q) => q.eq("matterId", matter._id).eq("status", "ready"))
    .filter((q) => q.eq(q.field("archivedAt"), undefined))
    .take(most);
  if (ready.length === most) return ready;
  const others = documentsOf(ctx, matter).filter((q) =>
    q.and(q.eq(q.field("archivedAt"), undefined), q.neq(q.field("status"), "ready")),
  );
  // With most at 501 and 480 ready documents, up to 21 others follow. The second query excludes
  // "ready", so none appears twice.
  return [...ready, ...(await others.take(most - ready.length))];
}

export const readDocument = query({
  args: { ...both, documentId: v.string(), startPage: maybeNumber, endPage: maybeNumber, startChar: maybeNumber },
  handler: async (
    ctx,
    { documentId, startPage: first = 1, endPage: last = Number.POSITIVE_INFINITY, startChar = 0, ...args },
  ) => {
    const related = await findRelated(ctx, args);
    if (!related) return { error: NOT_RELATED };
    const document = await findRecord(ctx, "read", "documents", documentId);
    // Being allowed to read the document isn't enough, it must also lie in the joined matter. A
    // document that wasn't found fails here too, as undefined equals no id.
    if (document?.matterId !== related.matter._id) {
      return { error: "There is no such document in that matter. Call listRelatedDocuments for its ids." };
    }
    // The index puts the pages in order of their number, which lets the loop stop at the first one
    // past the end.
    const pages = ctx.db
      .query("documentPages")
      .withIndex("by_document", (q) => q.eq("documentId", document._id).gte("pageNumber", first));
    let [text, endPage, note] = ["", first, undefined as string | undefined];
    for await (const page of pages) {
      if (page.pageNumber > last) break;
      // The offset belongs to the page where reading resumes; later pages start at their
      // beginning.
      const from = page.pageNumber === first ? startChar : 0;
      const block = `[p.${page.pageNumber}]\n${(page.text ?? "").slice(from)}\n\n`;
      const room = MAX_TEXT - text.length;
      if (block.length > room) {
        // Once there is some text, a page that doesn't fit is left whole for the next call rather
        // than cut.
        if (text) note = `More follows: call again with startPage ${page.pageNumber}.`;
        else {
          const head = `[p.${page.pageNumber}]\n`.length;
          text = block.slice(0, room);
          endPage = page.pageNumber;
          // The heading takes up room but isn't part of the page, so it is subtracted. For a page
          // 3 of 70,000 characters read from 0, the heading has 6, the text holds 59,994 of the
          // page, and the next call starts at 0 + 60,000 - 6 = 59,994.
          note = `This page is long: call again with startPage ${page.pageNumber} and startChar ${from + room - head}.`;
        }
        break;
      }
      text += block;
      endPage = page.pageNumber;
    }
    // A page without text still adds its heading, so this means that no page lies in the range.
    if (!text) return { error: "There is no text on these pages." };
    // Truncated tells only that the room ran out. Stopping at the endPage that was asked for
    // doesn't set it, even if the document goes on.
    return {
      relatedMatter: { matterId: related.matter._id, name: related.matter.name },
      documentId: document._id,
      filename: document.filename,
      text: text.trimEnd(),
      startPage: first,
      endPage,
      pageCount: document.pageCount ?? endPage,
      truncated: note !== undefined,
      note,
    };
  },
});

/** Finds files that a reply names and this matter doesn't have among the ones it may read along. */
export const findCitedDocuments = query({
  args: { matterId: v.string(), filenames: texts },
  handler: async (ctx, { matterId, filenames }) => {
    const matter = await findRecord(ctx, "read", "projects", matterId);
    // Repeated and empty names go first, so they don't use up the 20 places.
    const names = [...new Set(filenames)].filter(Boolean).slice(0, MAX_NAMES);
    const related = matter && names.length > 0 ? await relatedMatters(ctx, matter) : [];
    const found = related.map(async ({ matter: other }) => {
      const isReadable = await createReadable(ctx, other);
      const documents = (await Promise.all(names.map((name) => documentsNamed(ctx, other, name)))).flat();
      return documents
        .filter(({ _id }) => isReadable(_id))
        .map(({ _id: documentId, filename, relativePath, source }) => {
          const isDraft = source === "generated";
          return { documentId, filename, relatedMatterName: other.name, relativePath, ...(isDraft && { isDraft }) };
        });
    });
    return (await Promise.all(found)).flat();
  },
});

/**
 * By the name that a file has in the workspace, where "_" stands for what no disk takes and long names are cut. Most
 * disks don't tell capitals apart, but the index does.
 */
export async function documentsNamed(
  ctx: QueryCtx,
  matter: Doc<"projects">,
  name: string,
): Promise<Doc<"documents">[]> {
  const exact = await ctx.db
    .query("documents")
    .withIndex("by_matter_filename", (q) => q.eq("matterId", matter._id).eq("filename", name))
    .take(MAX_NAMES);
  // The slower search runs only when no file has exactly this name.
  return exact.length > 0 ? exact : documentsAlike(ctx, matter, name);
}

/** Those whose names a disk takes for this one, the very same among them. */
export async function documentsAlike(
  ctx: QueryCtx,
  matter: Doc<"projects">,
  name: string,
): Promise<Doc<"documents">[]> {
  const same = [];
  // Anything from the first "_" on may be spelled differently in the stored name, so only what
  // stands before it can be searched by: "Lease_draft.pdf" gives "Lease". Without a "_", just the
  // extension goes: "Offer.v2.pdf" gives "Offer.v2".
  for await (const document of documentsFrom(ctx, matter, name.replace(/(?:_.*|\.[^.]*)$/, ""))) {
    // The short beginning also brings in files such as "Lease 2.pdf"; comparing the whole name as
    // a disk would have it sorts them out.
    if (sanitizePathSegment(document.filename).toLowerCase() === name.toLowerCase()) same.push(document);
  }
  return same;
}

/** Those whose names begin so, in capitals or small letters. */
export async function* documentsFrom(
  ctx: QueryCtx,
  matter: Doc<"projects">,
  start: string,
): AsyncGenerator<Doc<"documents">> {
  const between = (first: string, end: string) =>
    ctx.db
      .query("documents")
      .withIndex("by_matter_filename", (q) => q.eq("matterId", matter._id).gte("filename", first).lt("filename", end));
  let spelling = nextSpelling(start, "");
  while (spelling !== undefined) {
    // Looks up only the next name in the index from this spelling on, so spellings that no file
    // uses are skipped without a query for each.
    const next = await between(spelling, "\uffff").first();
    if (!next) return;
    const found = next.filename.slice(0, start.length);
    const isSpelling = found.toLowerCase() === start.toLowerCase();
    // With start "lease" and a next name "LEASE a.pdf", found is "LEASE" and all names with that
    // very spelling are handed out.
    if (isSpelling) yield* between(found, `${found}\uffff`);
    // After a hit the search goes on behind that spelling's range, otherwise from the name that
    // was found. Going on from the hit's own name would bring the same files again.
    spelling = nextSpelling(start, isSpelling ? `${found}\uffff` : next.filename);
  }
}

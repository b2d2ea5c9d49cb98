/** The documents pinned to somebody on a matter, and which are suggested because they name them. */
import { v } from "convex/values";
import type { Doc, Id } from "./_generated/dataModel";
import { type QueryCtx, query } from "./_generated/server";
import { createReadable, findRecord, mayKnowParty, requireRecord } from "./access";
import { createPageReader } from "./lib/documents/textPages";
import { invalid } from "./lib/errors";
import { mutation } from "./lib/mutation";
import { findKeptParty } from "./lib/parties/keptParty";
import { createNamedIn } from "./lib/parties/namedInPapers";
import { requireLivingParty } from "./lib/parties/partyRecords";

/**
 * The search in suggest stops as soon as this many are found. It goes from the newest document to
 * older ones, so an older one that names the party may be left out.
 */
const MAX_SUGGESTED = 10;
/**
 * Counts documents as they are read from the index, before the pinned, archived and unreadable
 * ones are passed over, so those use up the allowance too.
 */
const MAX_SEARCHED = 1000;
/** First pages may be long, so only those of the newest documents are looked through. */
const MAX_PAGES_SEARCHED = 100;

function pinsOf(ctx: QueryCtx, matterId: Id<"projects">, partyId: Id<"parties">) {
  return ctx.db
    .query("partyDocuments")
    .withIndex("by_matter_party", (q) => q.eq("matterId", matterId).eq("partyId", partyId))
    .collect();
}

const place = { matterId: v.string(), partyId: v.string() };

/**
 * Takes the id as a plain string: normalizeId gives null for one that is no id of this table, so a
 * mangled id ends in the same null as a party whom the caller may not know.
 */
async function findKnown(ctx: QueryCtx, partyId: string): Promise<Doc<"parties"> | null> {
  const id = ctx.db.normalizeId("parties", partyId);
  const party = id && (await findKeptParty(ctx, id));
  return party && (await mayKnowParty(ctx, party)) ? party : null;
}

export const listForParty = query({
  args: place,
  handler: async (ctx, args) => {
    const matter = await findRecord(ctx, "read", "projects", args.matterId);
    const party = matter && (await findKnown(ctx, args.partyId));
    if (!party) return [];
    const isReadable = await createReadable(ctx, matter);
    // Unreadable documents are dropped before their rows are fetched, so that no file name of
    // theirs gets into the answer.
    const pins = (await pinsOf(ctx, matter._id, party._id)).filter(({ documentId }) => isReadable(documentId));
    const rows = await Promise.all(
      pins.map(async ({ _id, documentId }) => {
        const document = await ctx.db.get(documentId);
        // A pin may outlast its document. The empty list vanishes in flat(), where a null would
        // have to be filtered out.
        return document ? [{ _id, documentId, filename: document.filename }] : [];
      }),
    );
    return rows.flat();
  },
});

/** Documents that name the party, for pinning. */
export const suggest = query({
  args: place,
  handler: async (ctx, args) => {
    const matter = await findRecord(ctx, "read", "projects", args.matterId);
    const party = matter && (await findKnown(ctx, args.partyId));
    if (!party || party.organizationId !== matter.organizationId) return [];
    const pinned = new Set((await pinsOf(ctx, matter._id, party._id)).map((pin) => pin.documentId));
    const holds = createNamedIn(party);
    const documents = await ctx.db
      .query("documents")
      .withIndex("by_matter", (q) => q.eq("matterId", matter._id))
      .order("desc")
      .take(MAX_SEARCHED);
    const isReadable = await createReadable(ctx, matter);
    const found = [];
    const readPages = createPageReader(ctx);
    for (const [index, { _id: documentId, filename, manifestLite, archivedAt }] of documents.entries()) {
      if (found.length === MAX_SUGGESTED) break;
      if (pinned.has(documentId) || archivedAt || !isReadable(documentId)) continue;
      // The cheap looks come first, and the pages are read only if both fail. The index is the
      // place among all documents taken, including those passed over: the one at 99 may have its
      // page read, the one at 100 not.
      const reason = holds(filename)
        ? "Named in the file name"
        : holds(manifestLite?.summary)
          ? "Named in the summary"
          : index < MAX_PAGES_SEARCHED && (await isOnFirstPage(documentId))
            ? "Named on the first page"
            : undefined;
      if (reason) found.push({ documentId, filename, reason });
    }
    return found;

    async function isOnFirstPage(documentId: Id<"documents">): Promise<boolean> {
      const [page] = (await readPages(documentId, { most: 1 })).pages;
      return holds(page?.text);
    }
  },
});

export const pin = mutation({
  args: { matterId: v.id("projects"), partyId: v.id("parties"), documentId: v.id("documents") },
  handler: async (ctx, { matterId, partyId, documentId }) => {
    const matter = await requireRecord(ctx, "write", matterId);
    // The id that comes back may be another than the one passed in, so both the search for an
    // existing pin and the new row use keptId.
    const { _id: keptId } = await requireLivingParty(ctx, partyId, matter.organizationId);
    // A document that is gone gives undefined here, which equals no matter's id, and is refused in
    // the same words.
    if ((await ctx.db.get(documentId))?.matterId !== matterId) invalid("That document belongs to another matter.");
    // Pinning the same document again changes nothing, so a repeated click leaves one row.
    const isPinned = (await pinsOf(ctx, matterId, keptId)).some((known) => known.documentId === documentId);
    if (!isPinned) await ctx.db.insert("partyDocuments", { matterId, partyId: keptId, documentId });
  },
});

export const unpin = mutation({
  args: { id: v.id("partyDocuments") },
  handler: async (ctx, { id }) => {
    // Unpinning what is already gone ends quietly. This has to come before the check of rights,
    // which needs a row to look at.
    if (!(await ctx.db.get(id))) return;
    await requireRecord(ctx, "write", id);
    await ctx.db.delete(id);
  },
});

/*
 * Gives out the descriptions of a matter's documents and makes those that are missing. The action
 * ensureForMatter walks through the ready documents page by page: findMissing names what lacks a
 * manifest, makeSome writes it in small batches, and askForMap sees to a matter that has no map.
 * What they store is what listForMatter later reads, filtered by what the reader may see. A
 * manifest made under other rules than the present MANIFEST_RULES counts as missing, so a change
 * of that value has them made again.
 */
import { v } from "convex/values";
import { internal } from "./_generated/api";
import type { Doc, Id } from "./_generated/dataModel";
import { action, internalMutation, internalQuery, type QueryCtx, query } from "./_generated/server";
import { createReadable, findRecord } from "./access";
import { noteForMap } from "./intake/mapMaker";
import { findMap } from "./intake/matterMap";
import { isFromOutside } from "./lib/documents/documentRecords";
import { addManifest, MANIFEST_RULES } from "./lib/reading/storeManifest";

const PAGE_SIZE = 60;
/**
 * A page of 100 documents therefore takes at most four mutations, each a short transaction.
 */
const MADE_AT_ONCE = 25;
const LOOKED_AT_ONCE = 100;
const PAUSE_MS = 25;

/** What the assistant is told about a matter's documents before it reads any. */
export const listForMatter = query({
  args: { matterId: v.string(), cursor: v.string() },
  handler: async (ctx, { matterId, cursor }) => {
    const matter = await findRecord(ctx, "read", "projects", matterId);
    if (!matter) return null;
    // Newest manifests come first. An empty cursor starts from the beginning.
    const found = await ctx.db
      .query("documentManifests")
      .withIndex("by_matter", (q) => q.eq("matterId", matter._id))
      .order("desc")
      .paginate({ numItems: PAGE_SIZE, cursor: cursor || null });
    const isReadable = await createReadable(ctx, matter);
    // Filtering comes after paging, so a page can hold fewer rows than PAGE_SIZE, or none, while
    // more follow. Callers must go by isDone, not by the number of rows.
    const readable = found.page.filter(({ documentId }) => isReadable(documentId));
    const rows = await Promise.all(readable.map((manifest) => toManifestRow(ctx, manifest)));
    return { page: rows.flatMap((row) => row ?? []), isDone: found.isDone, continueCursor: found.continueCursor };
  },
});

/** Only as somebody of the firm has confirmed it. */
const isPrivileged = ({ privilegeState, privilegeFlag }: Doc<"documents">) =>
  privilegeState === "confirmed" && (privilegeFlag === "attorney_client" || privilegeFlag === "work_product");

async function toManifestRow(ctx: QueryCtx, manifest: Doc<"documentManifests">) {
  // Manifests of deleted or archived documents are still in the index; they give null here and
  // listForMatter drops them.
  const document = await ctx.db.get(manifest.documentId);
  if (!document || document.archivedAt) return null;
  const { source, relativePath, provenance, injectionFlag, webCapture, status, evidenceStatus, filename } = document;
  const { documentClass, pageCount, summary, topics } = manifest;
  const relation = await ctx.db
    .query("duplicateRelationships")
    .withIndex("by_document", (q) => q.eq("documentId", document._id))
    .first();
  // Once a relation has been decided, its target isn't loaded and the row says nothing of a
  // duplicate. The same goes for a target that no longer exists.
  const target = relation && !relation.decision ? await ctx.db.get(relation.targetId) : null;
  // A guest may send what looks like a newer version: whether it holds is for the firm to say.
  const isSettled = target && (relation?.type !== "version_of" || !(await isFromOutside(ctx, target)));
  const memberships = await ctx.db
    .query("documentSetMembers")
    .withIndex("by_document", (q) => q.eq("documentId", document._id))
    .collect();
  // A membership may outlive its set; the missing ones fall out below.
  const sets = await Promise.all(memberships.map((member) => ctx.db.get(member.setId)));
  const setNames = sets.flatMap((set) => set?.name ?? []);
  // The last four entries are spread in only when they hold, so a missing key means no, and none
  // of them appears as false.
  return {
    documentId: document._id,
    source,
    relativePath,
    docCreatedAt: document._creationTime,
    manifest: { filename, documentClass, pageCount, summary, topics },
    provenance,
    injectionSuspect: injectionFlag,
    webPage: webCapture && { finalUrl: webCapture.finalUrl, capturedAt: webCapture.capturedAt },
    extractionStatus: status,
    evidenceStatus,
    ...(isPrivileged(document) && { isPrivileged: true }),
    ...((await isFromOutside(ctx, document)) && { isFromOutside: true }),
    ...(relation && isSettled && { duplicateOf: { type: relation.type, filename: target.filename } }),
    ...(setNames.length > 0 && { setNames }),
  };
}

/**
 * Makes what is missing, such as for documents that were read before there were manifests. It looks through the whole
 * matter each time that one is opened, so whoever waits for an answer comes first.
 */
export const ensureForMatter = action({
  args: { matterId: v.id("projects") },
  // Repeating it does no harm, since each step looks again at what is still missing. If it breaks
  // off halfway, the batches already made stay, and the next call goes on from there.
  handler: async (ctx, { matterId }): Promise<null> => {
    for (let cursor: string | null = null; ; ) {
      const part: Part = await ctx.runQuery(internal.manifests.findMissing, { matterId, cursor });
      // With 60 missing, the batches are 25, 25 and 10.
      for (let from = 0; from < part.missing.length; from += MADE_AT_ONCE) {
        const documentIds = part.missing.slice(from, from + MADE_AT_ONCE);
        await ctx.runMutation(internal.manifests.makeSome, { documentIds });
      }
      // Runs after the batches, so that the descriptions exist before a map is asked for.
      if (part.unmapped) await ctx.runMutation(internal.manifests.askForMap, { documentId: part.unmapped });
      if (part.next === null) return null;
      cursor = part.next;
      // Leaves a gap between pages in which other work gets its turn.
      await new Promise((done) => setTimeout(done, PAUSE_MS));
    }
  },
});

type Part = { missing: Id<"documents">[]; unmapped?: Id<"documents">; next: string | null };

export const findMissing = internalQuery({
  args: { matterId: v.id("projects"), cursor: v.union(v.string(), v.null()) },
  handler: async (ctx, { matterId, cursor }): Promise<Part> => {
    // Access is checked for each page. Whoever loses it during the walk gets an empty last page,
    // which ends the loop without an error.
    if (!(await findRecord(ctx, "read", "projects", matterId))) return { missing: [], next: null };
    const found = await ctx.db
      .query("documents")
      .withIndex("by_matter_status", (q) => q.eq("matterId", matterId).eq("status", "ready"))
      .paginate({ numItems: LOOKED_AT_ONCE, cursor });
    const missing: Id<"documents">[] = [];
    for (const { _id } of found.page) {
      // A document without stored pages has nothing to describe. Were it counted as missing, it
      // would come back at each opening of the matter.
      if (!(await hasManifest(ctx, _id)) && (await firstPages(ctx, _id)).length > 0) missing.push(_id);
    }
    // Only the first page looks for a map, so the question is asked once per walk. A generated
    // document doesn't serve as the reason for one.
    const first = cursor === null ? found.page.find(({ source }) => source !== "generated") : undefined;
    const unmapped = first && !(await findMap(ctx, matterId)) ? first._id : undefined;
    return { missing, unmapped, next: found.isDone ? null : found.continueCursor };
  },
});

export const makeSome = internalMutation({
  args: { documentIds: v.array(v.id("documents")) },
  handler: async (ctx, { documentIds }): Promise<void> => {
    for (const id of documentIds) {
      const document = await ctx.db.get(id);
      // Checked again because two people may open the same matter at once, and the other walk may
      // have made this manifest since findMissing ran.
      if (!document || (await hasManifest(ctx, id))) continue;
      // A page without text counts as an empty one, so the pages keep their places in the list.
      const pages = await firstPages(ctx, id);
      await addManifest(
        ctx,
        document,
        pages.map(({ text = "" }) => text),
      );
      // The map chose its papers by how they were described.
      await noteForMap(ctx, document);
    }
  },
});

export const askForMap = internalMutation({
  args: { documentId: v.id("documents") },
  handler: async (ctx, { documentId }): Promise<void> => {
    const document = await ctx.db.get(documentId);
    // The batches before this call noteForMap as well, and time has passed since findMissing
    // looked, so the map is looked for once more.
    if (document?.matterId && !(await findMap(ctx, document.matterId))) await noteForMap(ctx, document);
  },
});

async function hasManifest(ctx: QueryCtx, documentId: Id<"documents">): Promise<boolean> {
  const manifest = await ctx.db
    .query("documentManifests")
    .withIndex("by_document", (q) => q.eq("documentId", documentId))
    .first();
  // Without any manifest the left side is undefined, which doesn't match the rules either.
  return manifest?.rules === MANIFEST_RULES;
}

/**
 * At most five pages: findMissing asks only whether there are any, while makeSome builds the
 * description from their text.
 */
const firstPages = (ctx: QueryCtx, documentId: Id<"documents">) =>
  ctx.db
    .query("documentPages")
    .withIndex("by_document", (q) => q.eq("documentId", documentId))
    .take(5);

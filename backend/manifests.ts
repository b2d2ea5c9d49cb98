import { v } from "convex/values";
import { internal } from "./_generated/api";
import type { Doc } from "./_generated/dataModel";
import { action, internalMutation, type QueryCtx, query } from "./_generated/server";
import { findRecord } from "./access";
import { noteForMap } from "./intake/mapMaker";
import { findMap } from "./intake/matterMap";
import { addManifest } from "./lib/afterIngest";

const PAGE_SIZE = 60;
const MADE_AT_ONCE = 25;

/** What the assistant is told about a matter's documents before it reads any. */
export const listForMatter = query({
  args: { matterId: v.string(), cursor: v.string() },
  handler: async (ctx, { matterId, cursor }) => {
    const matter = await findRecord(ctx, "read", "projects", matterId);
    if (!matter) return null;
    const found = await ctx.db
      .query("documentManifests")
      .withIndex("by_matter", (q) => q.eq("matterId", matter._id))
      .order("desc")
      .paginate({ numItems: PAGE_SIZE, cursor: cursor || null });
    const rows = await Promise.all(found.page.map((manifest) => toManifestRow(ctx, manifest)));
    return { page: rows.flatMap((row) => row ?? []), isDone: found.isDone, continueCursor: found.continueCursor };
  },
});

async function toManifestRow(ctx: QueryCtx, manifest: Doc<"documentManifests">) {
  const document = await ctx.db.get(manifest.documentId);
  if (!document || document.archivedAt) return null;
  const { source, relativePath, provenance, injectionFlag, webCapture, status, evidenceStatus, filename } = document;
  const { documentClass, pageCount, summary, topics } = manifest;
  const relation = await ctx.db
    .query("duplicateRelationships")
    .withIndex("by_document", (q) => q.eq("documentId", document._id))
    .first();
  const target = relation && !relation.decision ? await ctx.db.get(relation.targetId) : null;
  const memberships = await ctx.db
    .query("documentSetMembers")
    .withIndex("by_document", (q) => q.eq("documentId", document._id))
    .collect();
  const sets = await Promise.all(memberships.map((member) => ctx.db.get(member.setId)));
  const setNames = sets.flatMap((set) => set?.name ?? []);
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
    ...(relation && target && { duplicateOf: { type: relation.type, filename: target.filename } }),
    ...(setNames.length > 0 && { setNames }),
  };
}

/** Makes what is missing, such as for documents that were read before there were manifests. */
export const ensureForMatter = action({
  args: { matterId: v.id("projects") },
  handler: async (ctx, args): Promise<null> => {
    let cursor: string | null = null;
    do cursor = await ctx.runMutation(internal.manifests.makeSome, { ...args, cursor });
    while (cursor !== null);
    return null;
  },
});

export const makeSome = internalMutation({
  args: { matterId: v.id("projects"), cursor: v.union(v.string(), v.null()) },
  handler: async (ctx, { matterId, cursor }): Promise<string | null> => {
    if (!(await findRecord(ctx, "read", "projects", matterId))) return null;
    const found = await ctx.db
      .query("documents")
      .withIndex("by_matter_status", (q) => q.eq("matterId", matterId).eq("status", "ready"))
      .paginate({ numItems: MADE_AT_ONCE, cursor });
    const first = found.page.find(({ source }) => source !== "generated");
    if (first && cursor === null && !(await findMap(ctx, matterId))) await noteForMap(ctx, first);
    for (const document of found.page) {
      const manifest = await ctx.db
        .query("documentManifests")
        .withIndex("by_document", (q) => q.eq("documentId", document._id))
        .first();
      if (manifest) continue;
      const pages = await ctx.db
        .query("documentPages")
        .withIndex("by_document", (q) => q.eq("documentId", document._id))
        .take(3);
      if (pages.length > 0)
        await addManifest(
          ctx,
          document,
          pages.map((page) => page.text ?? ""),
        );
    }
    return found.isDone ? null : found.continueCursor;
  },
});

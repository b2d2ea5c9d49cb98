import { v } from "convex/values";
import { internal } from "../_generated/api";
import type { Doc } from "../_generated/dataModel";
import { internalAction, internalMutation, internalQuery, type MutationCtx } from "../_generated/server";
import type { ReadPage } from "../lib/clientReading";
import { askModel } from "../lib/gateway";
import { MAP_PROMPT, type MapContent, type MappedFile, mapByRules, parseMap } from "../lib/matterMapping";
import { findMap } from "./matterMap";

/** The map is made again when the files have grown by a fifth. */
const GROWTH = 1.2;
/** Files come in batches: the map waits for the last of them. */
const QUIET_MS = 20_000;
const PATIENCE_MS = 10 * 60_000;
const MAX_FILES = 300;
const MAX_PAGES = 40;

const matter = { matterId: v.id("projects") };

/** Called when a document of a matter has been read. */
export async function noteForMap(ctx: MutationCtx, document: Doc<"documents">): Promise<void> {
  const { matterId } = document;
  if (!matterId || document.source === "generated" || document.status !== "ready") return;
  if ((await ctx.db.get(matterId))?.status === "draft") return;
  const map = await findMap(ctx, matterId);
  const now = Date.now();
  // A reading that was cut off doesn't hold up the next one for ever.
  if (map?.status === "pending" && (map.requestedAt ?? 0) > now - PATIENCE_MS) return;
  const ready = await ctx.db
    .query("documents")
    .withIndex("by_matter_status", (q) => q.eq("matterId", matterId).eq("status", "ready"))
    .take(10_000);
  if (ready.length < (map?.docCountAtRun ?? 0) * GROWTH) return;
  if (map) await ctx.db.patch(map._id, { status: "pending", requestedAt: now });
  else await ctx.db.insert("matterMaps", { matterId, status: "pending", requestedAt: now });
  await ctx.scheduler.runAfter(QUIET_MS, internal.intake.mapMaker.make, { matterId });
}

type Material = { files: MappedFile[]; pages: ReadPage[]; firmName: string; count: number };

export const make = internalAction({
  args: matter,
  handler: async (ctx, { matterId }): Promise<void> => {
    const material = await ctx.runQuery(internal.intake.mapMaker.gather, { matterId });
    if (!material) return;
    const { files, pages, firmName, count } = material;
    const prompt = files
      .map(
        ({ filename, documentClass = "", summary }) =>
          `<document name="${filename}" kind="${documentClass}">${summary}</document>`,
      )
      .join("\n");
    // Without a model, or a gateway, the papers' own captions and dates still make a map.
    const answer = await askModel({
      role: "intake_synthesis",
      payer: { matterId },
      system: MAP_PROMPT,
      prompt,
      maxTokens: 4000,
    }).catch(() => undefined);
    const content = parseMap(answer) ?? mapByRules(files, pages, firmName);
    await ctx.runMutation(internal.intake.mapMaker.store, { matterId, docCountAtRun: count, content });
  },
});

export const gather = internalQuery({
  args: matter,
  handler: async (ctx, { matterId }): Promise<Material | null> => {
    const found = await ctx.db.get(matterId);
    if (!found) return null;
    const ready = await ctx.db
      .query("documents")
      .withIndex("by_matter_status", (q) => q.eq("matterId", matterId).eq("status", "ready"))
      .take(10_000);
    const files = ready
      .filter((document) => document.source !== "generated" && document.manifestLite)
      .slice(0, MAX_FILES);
    const pages: ReadPage[] = [];
    for (const { _id: documentId } of files.slice(0, MAX_PAGES)) {
      const first = await ctx.db
        .query("documentPages")
        .withIndex("by_document", (q) => q.eq("documentId", documentId))
        .first();
      if (first?.text) pages.push({ documentId, page: first.pageNumber, text: first.text.slice(0, 8000) });
    }
    return {
      files: files.map(({ filename, manifestLite }) => ({
        filename,
        documentClass: manifestLite?.documentClass,
        summary: manifestLite?.summary ?? "",
        dates: manifestLite?.dates ?? [],
      })),
      pages,
      firmName: (await ctx.db.get(found.organizationId))?.name ?? "",
      count: ready.length,
    };
  },
});

export const store = internalMutation({
  args: { ...matter, docCountAtRun: v.number(), content: v.any() },
  handler: async (ctx, { matterId, docCountAtRun, content }) => {
    const map = await findMap(ctx, matterId);
    if (map) await ctx.db.replace(map._id, { matterId, status: "ready", docCountAtRun, ...(content as MapContent) });
  },
});

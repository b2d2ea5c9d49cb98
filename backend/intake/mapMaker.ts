/** Makes a matter's map from its files: who is in the case, what happened when, and which exhibits are missing. */
import { v } from "convex/values";
import { internal } from "../_generated/api";
import type { Doc, Id } from "../_generated/dataModel";
import {
  type ActionCtx,
  internalAction,
  internalMutation,
  internalQuery,
  type MutationCtx,
} from "../_generated/server";
import type { ReadPage } from "../lib/clientPapers/mentions";
import { titleOf } from "../lib/documents/documentRecords";
import { createPageReader } from "../lib/documents/textPages";
import { askModel } from "../lib/gateway";
import { MAP_PROMPT, parseMap } from "../lib/matterMap/mapByModel";
import { mapByRules } from "../lib/matterMap/mapByRules";
import { MAX_ROWS, type MapContent, type MappedFile } from "../lib/matterMap/mapContent";
import { hasOutgrown, lateFilesWaitMs, PATIENCE_MS, QUIET_MS } from "../lib/matterMap/mapRenewal";
import { isExhibitName, missingExhibits } from "../lib/matterMap/missingExhibits";
import { maybeNumber } from "../schema/fields";
import { findMap } from "./matterMap";

const MAX_FILES = MAX_ROWS;
const MAX_PAGES = 40;
const MAX_PAPER_PAGES = 200;

const matter = { matterId: v.id("projects") };

/** Called when a document of a matter has been read. */
export async function noteForMap(ctx: MutationCtx, document: Doc<"documents">): Promise<void> {
  const { matterId } = document;
  if (!matterId || !isOfCase(document) || document.status !== "ready") return;
  if ((await ctx.db.get(matterId))?.status === "draft") return;
  const map = await findMap(ctx, matterId);
  if (map) {
    const readSince = (map.readSince ?? 0) + 1;
    await ctx.db.patch(map._id, { readSince });
    if (!isBeingMade(map)) await renew(ctx, { ...map, readSince }, readSince === 1);
  } else {
    await ctx.db.insert("matterMaps", { matterId, status: "pending", requestedAt: Date.now() });
    await ctx.scheduler.runAfter(QUIET_MS, internal.intake.mapMaker.make, { matterId });
  }
}

/**
 * Called when a document was deleted: whoever may look at the map would go on reading what stood in it. Guests don't
 * from now on; for the firm it is made anew once, after the last of many that somebody deletes one by one.
 */
export async function noteGoneFromMap(ctx: MutationCtx, document: Doc<"documents">): Promise<void> {
  // What had been put aside before may still be told of.
  const wasOfCase = document.status === "ready" && isOfCase({ ...document, archivedAt: undefined });
  const map = document.matterId && wasOfCase && (await findMap(ctx, document.matterId));
  if (map) await makeAfterLastGone(ctx, map, Date.now());
}

async function makeAfterLastGone(ctx: MutationCtx, map: Doc<"matterMaps">, goneAt: number): Promise<void> {
  await ctx.db.patch(map._id, { status: "pending", goneAt, requestedAt: Date.now() });
  const { matterId } = map;
  if (!isBeingMade(map)) await ctx.scheduler.runAfter(QUIET_MS, internal.intake.mapMaker.make, { matterId });
}

/** A reading that was cut off doesn't hold up the next one for ever. */
const isBeingMade = ({ requestedAt = 0 }: Doc<"matterMaps">): boolean => requestedAt > Date.now() - PATIENCE_MS;

/** Soon when much has come since the map was made; else in a while, which begins with the first late file. */
async function renew(ctx: MutationCtx, map: Doc<"matterMaps">, isFirstLate: boolean): Promise<void> {
  const { _id, matterId, docCountAtRun = 0, readSince = 0 } = map;
  if (hasOutgrown(docCountAtRun, readSince)) {
    await ctx.db.patch(_id, { status: "pending", requestedAt: Date.now() });
    await ctx.scheduler.runAfter(QUIET_MS, internal.intake.mapMaker.make, { matterId });
  } else if (isFirstLate) {
    await ctx.scheduler.runAfter(lateFilesWaitMs(docCountAtRun), internal.intake.mapMaker.addLateFiles, { matterId });
  }
}

export const addLateFiles = internalMutation({
  args: matter,
  handler: async (ctx, { matterId }) => {
    const map = await findMap(ctx, matterId);
    if (!map?.readSince || isBeingMade(map)) return;
    // It still tells of nearly all files, so it can be read until the new one is there.
    await ctx.db.patch(map._id, { requestedAt: Date.now() });
    await ctx.scheduler.runAfter(0, internal.intake.mapMaker.make, { matterId });
  },
});

/**
 * What the firm drafted, and pages from the web, are no papers of the case: neither says who is in it or what happened.
 * What was put aside is out of Tolvo's work.
 */
const isOfCase = ({ source, provenance, archivedAt }: Doc<"documents">) =>
  source !== "generated" && source !== "web_capture" && provenance !== "firm_work_product" && !archivedAt;

type Material = {
  files: (MappedFile & { documentId: Id<"documents"> })[];
  pages: ReadPage[];
  firmName: string;
  /** What the last map said was missing. */
  missing: string[];
};
type Part = {
  count: number;
  exhibits: string[];
  telling: Telling[];
  readSince: number;
  goneAt: number;
  next: string | null;
};
type Telling = { documentId: Id<"documents">; rank: number };

/** Pleadings and orders name everybody and tell what happened; invoices hardly do. In the order in which they are read. */
const MOST_TELLING = [
  "pleading",
  "order",
  "motion",
  "filing",
  "discovery",
  "deposition",
  "memo",
  "report",
  "agreement",
];
const rankOf = ({ manifestLite }: Doc<"documents">): number => {
  const place = MOST_TELLING.indexOf(manifestLite?.documentClass ?? "");
  return place === -1 ? MOST_TELLING.length : place;
};

export const make = internalAction({
  args: matter,
  handler: async (ctx, { matterId }): Promise<void> => {
    const { count, exhibits, documentIds, readBefore, goneBefore } = await countFiles(ctx, matterId);
    const waitMs = goneBefore + QUIET_MS - Date.now();
    if (waitMs > 0) {
      await ctx.scheduler.runAfter(waitMs, internal.intake.mapMaker.make, { matterId });
      return;
    }
    const material = await ctx.runQuery(internal.intake.mapMaker.gather, { matterId, documentIds });
    if (!material) return;
    const { files, pages, firmName, missing } = material;
    const prompt = [
      ...files.map(
        ({ filename, documentClass = "", summary }) =>
          `<document name="${filename}" kind="${documentClass}">${summary}</document>`,
      ),
      ...missing.map((description) => `<missing>${description}</missing>`),
    ].join("\n");
    // Without a model, or a gateway, the papers' own captions and dates still make a map.
    const answer = await askModel({
      role: "intake_synthesis",
      payer: { matterId },
      system: MAP_PROMPT,
      prompt,
      maxTokens: 16_000,
    }).catch(() => undefined);
    const content = parseMap(answer) ?? {
      ...mapByRules(files, pages, firmName),
      missingDocs: await findMissing(ctx, files, exhibits),
    };
    await ctx.runMutation(internal.intake.mapMaker.store, {
      matterId,
      docCountAtRun: count,
      docsCovered: files.length,
      readBefore,
      goneBefore,
      content,
    });
  },
});

/** How many files there are, which of them are exhibits by their names, and which tell most about the case. */
async function countFiles(ctx: ActionCtx, matterId: Id<"projects">) {
  const exhibits: string[] = [];
  let telling: Telling[] = [];
  let [count, readBefore, goneBefore] = [0, 0, 0];
  for (let cursor: string | null = null, isFirst = true; isFirst || cursor; isFirst = false) {
    const part: Part = await ctx.runQuery(internal.intake.mapMaker.countSome, { matterId, cursor });
    if (isFirst) ({ readSince: readBefore, goneAt: goneBefore } = part);
    count += part.count;
    exhibits.push(...part.exhibits);
    telling = [...telling, ...part.telling].sort((a, b) => a.rank - b.rank).slice(0, MAX_FILES);
    cursor = part.next;
  }
  return { count, exhibits, documentIds: telling.map(({ documentId }) => documentId), readBefore, goneBefore };
}

export const countSome = internalQuery({
  args: { ...matter, cursor: v.union(v.string(), v.null()) },
  handler: async (ctx, { matterId, cursor }): Promise<Part> => {
    const { page, isDone, continueCursor } = await ctx.db
      .query("documents")
      .withIndex("by_matter_status", (q) => q.eq("matterId", matterId).eq("status", "ready"))
      .paginate({ numItems: 1000, cursor });
    const received = page.filter(isOfCase);
    const { readSince = 0, goneAt = 0 } = (await findMap(ctx, matterId)) ?? {};
    return {
      count: received.length,
      exhibits: received.map(({ filename }) => filename).filter(isExhibitName),
      // Pictures and blank scans have no words: nobody could say that they were read.
      telling: received
        .filter(({ manifestLite }) => manifestLite?.summary)
        .map((document) => ({ documentId: document._id, rank: rankOf(document) })),
      readSince,
      goneAt,
      next: isDone ? null : continueCursor,
    };
  },
});

async function findMissing(ctx: ActionCtx, files: Material["files"], exhibits: string[]) {
  const missing: { description: string }[] = [];
  for (const { documentId, filename } of files) {
    const labels: string[] = await ctx.runQuery(internal.intake.mapMaker.exhibitsWanted, { documentId, exhibits });
    missing.push(...labels.map((label) => ({ description: `Exhibit ${label} to “${filename}”` })));
  }
  return missing.slice(0, MAX_ROWS);
}

export const exhibitsWanted = internalQuery({
  args: { documentId: v.id("documents"), exhibits: v.array(v.string()) },
  handler: async (ctx, { documentId, exhibits }): Promise<string[]> => {
    const { pages, next } = await createPageReader(ctx)(documentId, { most: MAX_PAPER_PAGES + 1 });
    // What was not read to its end may hold them.
    return next || pages.length > MAX_PAPER_PAGES
      ? []
      : missingExhibits(
          pages.map(({ text = "" }) => text),
          exhibits,
        );
  },
});

export const gather = internalQuery({
  args: { ...matter, documentIds: v.array(v.id("documents")) },
  handler: async (ctx, { matterId, documentIds }): Promise<Material | null> => {
    const found = await ctx.db.get(matterId);
    if (!found) return null;
    const documents = await Promise.all(documentIds.map((id) => ctx.db.get(id)));
    const files = documents.filter((document) => document !== null);
    const pages: ReadPage[] = [];
    const readPages = createPageReader(ctx);
    for (const { _id: documentId } of files.slice(0, MAX_PAGES)) {
      const [first] = (await readPages(documentId, { most: 1 })).pages;
      if (first?.text) pages.push({ documentId, page: first.pageNumber, text: first.text.slice(0, 8000) });
    }
    return {
      files: files.map((document) => ({
        documentId: document._id,
        filename: document.filename,
        title: titleOf(document),
        documentClass: document.manifestLite?.documentClass,
        summary: document.manifestLite?.summary ?? "",
        dates: document.manifestLite?.dates ?? [],
      })),
      pages,
      firmName: (await ctx.db.get(found.organizationId))?.name ?? "",
      missing: (await findMap(ctx, matterId))?.missingDocs?.map(({ description }) => description) ?? [],
    };
  },
});

export const store = internalMutation({
  args: {
    ...matter,
    docCountAtRun: v.number(),
    docsCovered: maybeNumber,
    readBefore: v.number(),
    goneBefore: maybeNumber,
    content: v.any(),
  },
  handler: async (ctx, { matterId, docCountAtRun, docsCovered, readBefore, goneBefore = 0, content }) => {
    const map = await findMap(ctx, matterId);
    if (!map) return;
    const readSince = Math.max((map.readSince ?? 0) - readBefore, 0);
    const made = { matterId, status: "ready" as const, docCountAtRun, docsCovered, readSince };
    await ctx.db.replace(map._id, { ...made, ...(content as MapContent) });
    const { goneAt = 0 } = map;
    const next = { ...map, docCountAtRun, readSince, requestedAt: undefined };
    // What this map was made of was deleted meanwhile.
    if (goneAt > goneBefore) await makeAfterLastGone(ctx, next, goneAt);
    // Files went on arriving while this map was made, and the last of them asked for none.
    else if (readSince > 0) await renew(ctx, next, true);
  },
});

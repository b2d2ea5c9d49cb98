import { v } from "convex/values";
import { internal } from "./_generated/api";
import type { Doc, Id } from "./_generated/dataModel";
import { internalAction, internalMutation, internalQuery } from "./_generated/server";
import {
  checkRecordCite,
  countPlaceholders,
  findCaseCites,
  findRecordCites,
  type LegalCite,
  type RecordCite,
  toLegalCite,
} from "./lib/citeReview";
import { askResearch } from "./lib/gateway";
import { lintLayout, lintText } from "./lib/layoutLint";
import { readObject } from "./lib/storage";
import { readWordParts } from "./lib/word";
import { legalCite, lintVerdict, recordCite } from "./schema/documents";

const MAX_CITES = 200;
const LOOKUPS_AT_ONCE = 50;
const version = { documentId: v.id("documents"), storageKey: v.string() };

type Draft = { document: Doc<"documents">; text: string };

/** Looks through each new version of a generated document: its layout, and whether what it cites is there. */
export const run = internalAction({
  args: version,
  handler: async (ctx, args): Promise<void> => {
    const draft = await ctx.runQuery(internal.reviews.read, args);
    if (!draft) return;
    const { document, text } = draft;
    const parts = document.fileType === "docx" ? readWordParts(await readObject(args.storageKey), true) : undefined;
    const layout = parts ? lintLayout(parts, document.docType) : lintText(text);
    const recordCites = await ctx.runQuery(internal.reviews.checkRecord, args);
    const legalCites = await checkCases(findCaseCites(text).slice(0, MAX_CITES));
    const report = { placeholderCount: countPlaceholders(text), recordCites, legalCites };
    await ctx.runMutation(internal.reviews.store, { ...args, lintVerdict: layout, report });
  },
});

async function checkCases(cites: string[]): Promise<LegalCite[]> {
  const checked: LegalCite[] = [];
  for (let from = 0; from < cites.length; from += LOOKUPS_AT_ONCE) {
    const citations = cites.slice(from, from + LOOKUPS_AT_ONCE);
    const answer = await askResearch("citation-lookup", { citations });
    const rows = answer.ok && Array.isArray(answer.body) ? answer.body : undefined;
    checked.push(...citations.map((raw) => toLegalCite(raw, rows)));
  }
  return checked;
}

export const read = internalQuery({
  args: version,
  handler: async (ctx, { documentId, storageKey }): Promise<Draft | null> => {
    const document = await ctx.db.get(documentId);
    if (document?.storageKey !== storageKey || document.source !== "generated") return null;
    const pages = await ctx.db
      .query("documentPages")
      .withIndex("by_document", (q) => q.eq("documentId", documentId))
      .take(400);
    return { document, text: pages.map((page) => page.text ?? "").join("\n") };
  },
});

export const checkRecord = internalQuery({
  args: version,
  handler: async (ctx, { documentId }): Promise<RecordCite[]> => {
    const document = await ctx.db.get(documentId);
    const matterId = document?.matterId;
    if (!matterId) return [];
    const own = await ctx.db
      .query("documentPages")
      .withIndex("by_document", (q) => q.eq("documentId", documentId))
      .take(400);
    const known = new Map<string, { id: Id<"documents">; pages: string[] } | undefined>();
    const checked: RecordCite[] = [];
    for (const cite of findRecordCites(own.map((page) => page.text ?? "").join("\n")).slice(0, MAX_CITES)) {
      if (!known.has(cite.filename)) known.set(cite.filename, await findCited(cite.filename));
      checked.push(checkRecordCite(cite, known.get(cite.filename)));
    }
    return checked;

    async function findCited(filename: string) {
      const cited = await ctx.db
        .query("documents")
        .withIndex("by_matter_filename", (q) => q.eq("matterId", matterId).eq("filename", filename))
        .first();
      if (!cited) return undefined;
      const pages = await ctx.db
        .query("documentPages")
        .withIndex("by_document", (q) => q.eq("documentId", cited._id))
        .take(1000);
      return { id: cited._id, pages: pages.map((page) => page.text ?? "") };
    }
  },
});

export const store = internalMutation({
  args: {
    ...version,
    lintVerdict,
    report: v.object({
      placeholderCount: v.number(),
      recordCites: v.array(recordCite),
      legalCites: v.array(legalCite),
    }),
  },
  handler: async (ctx, { documentId, storageKey, lintVerdict: verdict, report }) => {
    const document = await ctx.db.get(documentId);
    // A newer version has come meanwhile, and has a review of its own.
    if (document?.storageKey !== storageKey || !document.matterId) return;
    for (const table of ["docQuality", "citationReports"] as const) {
      const former = await ctx.db
        .query(table)
        .withIndex("by_document", (q) => q.eq("documentId", documentId))
        .collect();
      for (const row of former) await ctx.db.delete(row._id);
    }
    await ctx.db.insert("docQuality", { documentId, matterId: document.matterId, lintVerdict: verdict });
    await ctx.db.insert("citationReports", { documentId, ...report });
  },
});

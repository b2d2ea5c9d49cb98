import { v } from "convex/values";
import { internal } from "../_generated/api";
import type { Doc, Id } from "../_generated/dataModel";
import { internalMutation, type MutationCtx, mutation, type QueryCtx, query } from "../_generated/server";
import { findRecord } from "../access";
import { type ReadPage, readDetails, readNames } from "../lib/clientReading";
import { invalid } from "../lib/errors";
import { maybeText, oneOf } from "../schema/fields";
import { requireDraft } from "./drafts";

const IN_FLIGHT = ["pending", "processing", "processing_ocr", "processing_transcribe", "queued"];
/** The first pages of a paper say who it is about. */
const PAGES_OF_EACH = 3;
const MAX_DOCUMENTS = 200;
const stage = oneOf("names", "details");

export type ClientRead = Pick<Doc<"clientReads">, "names" | "details"> & {
  documents?: Record<Id<"documents">, string>;
  settled: boolean;
  filesReady: number;
  filesInFlight: number;
  filesNotRead: number;
};

function findRead(ctx: QueryCtx, matterId: Id<"projects">): Promise<Doc<"clientReads"> | null> {
  return ctx.db
    .query("clientReads")
    .withIndex("by_matter", (q) => q.eq("matterId", matterId))
    .first();
}

async function measure(ctx: QueryCtx, matterId: Id<"projects">) {
  const documents = await ctx.db
    .query("documents")
    .withIndex("by_matter", (q) => q.eq("matterId", matterId))
    .collect();
  const filesInFlight = documents.filter((document) => IN_FLIGHT.includes(document.status)).length;
  const ready = documents.filter((document) => document.status === "ready" && document.pageCount);
  const filesNotRead = documents.length - ready.length - filesInFlight;
  return { documents, ready, filesInFlight, filesReady: ready.length, filesNotRead };
}

export const get = query({
  args: { matterId: v.string() },
  handler: async (ctx, { matterId }): Promise<ClientRead> => {
    const matter = await findRecord(ctx, "matterAdmin", "projects", matterId);
    if (matter?.status !== "draft") return { settled: false, filesReady: 0, filesInFlight: 0, filesNotRead: 0 };
    const read = await findRead(ctx, matter._id);
    const { documents, filesReady, filesInFlight, filesNotRead } = await measure(ctx, matter._id);
    const names = read?.names;
    const coversAll = names?.status === "ready" && names.readCount === filesReady;
    return {
      names,
      details: read?.details,
      documents: Object.fromEntries(documents.map(({ _id, filename }) => [_id, filename])) as Record<
        Id<"documents">,
        string
      >,
      settled: documents.length > 0 && filesInFlight === 0 && coversAll,
      filesReady,
      filesInFlight,
      filesNotRead,
    };
  },
});

export const request = mutation({
  args: { matterId: v.id("projects"), stage, clientName: maybeText },
  handler: async (ctx, { matterId, stage: which, clientName }) => {
    await requireDraft(ctx, matterId);
    if (which === "details") {
      if (!clientName?.trim()) return invalid("Choose the client first.");
      await patchRead(ctx, matterId, { details: { status: "running" }, detailsFor: clientName.trim() });
    }
    await ctx.scheduler.runAfter(0, internal.intake.clientRead.run, { matterId, stage: which });
  },
});

async function patchRead(
  ctx: MutationCtx,
  matterId: Id<"projects">,
  change: Partial<Doc<"clientReads">>,
): Promise<void> {
  const read = await findRead(ctx, matterId);
  if (read) await ctx.db.patch(read._id, change);
  else await ctx.db.insert("clientReads", { matterId, ...change });
}

/** Called whenever a file of a draft has been read, or won't be. */
export async function afterFile(ctx: MutationCtx, document: Doc<"documents">): Promise<void> {
  const matter = document.matterId && (await ctx.db.get(document.matterId));
  if (matter?.status !== "draft") return;
  await ctx.scheduler.runAfter(0, internal.intake.clientRead.run, { matterId: matter._id, stage: "names" });
}

export const run = internalMutation({
  args: { matterId: v.id("projects"), stage },
  handler: async (ctx, { matterId, stage: which }) => {
    const matter = await ctx.db.get(matterId);
    if (matter?.status !== "draft") return;
    const { ready } = await measure(ctx, matterId);
    const pages: ReadPage[] = [];
    for (const { _id: documentId } of ready.slice(0, MAX_DOCUMENTS)) {
      const first = await ctx.db
        .query("documentPages")
        .withIndex("by_document", (q) => q.eq("documentId", documentId))
        .take(PAGES_OF_EACH);
      pages.push(
        ...first.map(({ pageNumber, text = "" }) => ({ documentId, page: pageNumber, text: text.slice(0, 20_000) })),
      );
    }
    const firmName = (await ctx.db.get(matter.organizationId))?.name ?? "";
    if (which === "names") {
      const proposal = readNames(pages, firmName);
      return patchRead(ctx, matterId, { names: { status: "ready", readCount: ready.length, proposal } });
    }
    const clientName = (await findRead(ctx, matterId))?.detailsFor;
    if (!clientName) return;
    const proposal = readDetails(pages, clientName, firmName);
    await patchRead(ctx, matterId, { details: { status: "ready", proposal } });
  },
});

/** Reads a new client's files for who the client is and what the case is about, so that the form is filled in. */
import { v } from "convex/values";
import { isBeingRead } from "../../shared/documents/being-read";
import { internal } from "../_generated/api";
import type { Doc, Id } from "../_generated/dataModel";
import {
  internalAction,
  internalMutation,
  internalQuery,
  type MutationCtx,
  type QueryCtx,
  query,
} from "../_generated/server";
import { findRecord } from "../access";
import { readDetails } from "../lib/clientPapers/details";
import type { ReadPage } from "../lib/clientPapers/mentions";
import {
  detailsFromModel,
  detailsPrompt,
  namesFromModel,
  namesPrompt,
  papersForModel,
} from "../lib/clientPapers/readByModel";
import { readNames } from "../lib/clientPapers/readByRules";
import { createPageReader } from "../lib/documents/textPages";
import { invalid } from "../lib/errors";
import { askModel } from "../lib/gateway";
import { mutation } from "../lib/mutation";
import { activeMembers, personName } from "../lib/people";
import { maybeText, oneOf } from "../schema/fields";
import { clientReadDetails, clientReadNames } from "../schema/research";
import { requireDraft } from "./drafts";

/** The first pages of a paper say who it is about. */
const PAGES_OF_EACH = { names: 3, details: 12 };
/**
 * Used by gather to cut the list and by get to judge whether all is covered. Both need the same
 * number: with 250 files ready a pass reads 200, and a comparison with 250 would keep the form
 * waiting for ever.
 */
const MAX_DOCUMENTS = 200;
const stage = oneOf("names", "details");

/**
 * The result of the two passes together with the state of the files. The form is settled once no
 * file is under way and the names were read from all files that count.
 */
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
  // Without large recordings: they wait for a computer that has their matter open, which a new client's isn't yet.
  const filesInFlight = documents.filter(isBeingRead).length;
  // A file that is stored but was not read can be "ready" without a page count, and then belongs
  // to the files not read. Of 10 files with 6 ready and 1 under way, 3 are reported as not read.
  const ready = documents.filter((document) => document.status === "ready" && document.pageCount);
  const filesNotRead = documents.length - ready.length - filesInFlight;
  return { documents, ready, filesInFlight, filesReady: ready.length, filesNotRead };
}

export const get = query({
  args: { matterId: v.string() },
  handler: async (ctx, { matterId }): Promise<ClientRead> => {
    const matter = await findRecord(ctx, "matterAdmin", "projects", matterId);
    // Once the matter is no longer a draft, or can't be found for this user, the answer is empty
    // and not settled.
    if (matter?.status !== "draft") return { settled: false, filesReady: 0, filesInFlight: 0, filesNotRead: 0 };
    const read = await findRead(ctx, matter._id);
    const { documents, filesReady, filesInFlight, filesNotRead } = await measure(ctx, matter._id);
    const names = read?.names;
    // Compares the files that the last pass saw with those ready now. With 5 ready and a pass over
    // 3, the names are shown but not yet final. If no file could be read, a pass over 0 files is
    // enough.
    const coversAll = names?.status === "ready" && (names.readCount ?? 0) >= Math.min(filesReady, MAX_DOCUMENTS);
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
      // The name is noted before the pass is planned, because gather takes it from here and store
      // compares it with the name the details were read for. An earlier result for another client
      // gives way to "running" at once.
      await patchRead(ctx, matterId, { details: { status: "running" }, detailsFor: clientName.trim() });
    }
    await ctx.scheduler.runAfter(0, internal.intake.clientRead.run, { matterId, stage: which });
  },
});

/**
 * Keeps one row for each matter, made at the first change. A patch replaces a field such as names
 * as a whole, so a caller who wants to keep parts of it has to merge them first, as store does.
 */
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
  // Planned for each file that ends, so ten uploads give ten calls. Those that come while other
  // files are under way end in gather without a result.
  await ctx.scheduler.runAfter(0, internal.intake.clientRead.run, { matterId: matter._id, stage: "names" });
}

type Material = { pages: ReadPage[]; readCount: number; firmName: string; own: string[]; clientName?: string };

export const run = internalAction({
  args: { matterId: v.id("projects"), stage },
  // Gathers the pages, has them read by rules and by the model, and stores one proposal from both.
  // It is an action because it calls the model; the database is reached through gather and store.
  handler: async (ctx, { matterId, stage: which }): Promise<void> => {
    try {
      const material = await ctx.runQuery(internal.intake.clientRead.gather, { matterId, stage: which });
      if (!material) return;
      const { pages, readCount, firmName, own, clientName } = material;
      const { prompt, shown } = papersForModel(pages);
      const ask = (system: string) =>
        // Without a model, or a gateway, the rules' reading stands.
        askModel({ role: "intake_read", payer: { matterId }, system, prompt, maxTokens: 6000 }).catch(() => undefined);
      if (which === "names") {
        // With no pages the model isn't asked, but a result is stored all the same. Without it a
        // draft whose files all failed would not settle.
        const answer = pages.length > 0 ? await ask(namesPrompt(firmName)) : undefined;
        const proposal = namesFromModel(answer, shown, readNames(pages, firmName, own), own);
        await ctx.runMutation(internal.intake.clientRead.store, {
          matterId,
          read: { names: { status: "ready", readCount, proposal } },
        });
      } else if (clientName) {
        const answer = pages.length > 0 ? await ask(detailsPrompt(firmName, clientName)) : undefined;
        const proposal = detailsFromModel(answer, shown, readDetails(pages, clientName, firmName, own), own);
        // The client's name goes along, so that store can drop the details if another client was
        // chosen while the model was answering.
        await ctx.runMutation(internal.intake.clientRead.store, {
          matterId,
          clientName,
          read: { details: { status: "ready", proposal } },
        });
      }
    } catch (error) {
      // The window then offers to try again; without a word it would wait for ever.
      const read = { [which]: { status: "error" as const } };
      await ctx.runMutation(internal.intake.clientRead.store, { matterId, read });
      throw error;
    }
  },
});

export const gather = internalQuery({
  args: { matterId: v.id("projects"), stage },
  handler: async (ctx, { matterId, stage: which }): Promise<Material | null> => {
    const matter = await ctx.db.get(matterId);
    // Checked here as well as in store, since the draft may have been opened or given up between
    // the request and this run.
    if (matter?.status !== "draft") return null;
    const { ready, filesInFlight } = await measure(ctx, matterId);
    // Whichever file is read last starts the pass for all of them.
    if (which === "names" && filesInFlight > 0) return null;
    const pages: ReadPage[] = [];
    // The number of these is stored with the names as readCount, and get and store both compare by
    // it.
    const documents = ready.slice(0, MAX_DOCUMENTS);
    const readPages = createPageReader(ctx);
    for (const { _id: documentId } of documents) {
      // Three pages of each paper for the names, twelve for the details. Of each page at most
      // 20,000 characters are kept, and a page without text counts as empty.
      const first = (await readPages(documentId, { most: PAGES_OF_EACH[which] })).pages;
      pages.push(
        ...first.map(({ pageNumber, text = "" }) => ({ documentId, page: pageNumber, text: text.slice(0, 20_000) })),
      );
    }
    const firmName = (await ctx.db.get(matter.organizationId))?.name ?? "";
    const seats = await activeMembers(ctx, matter.organizationId);
    // A member whose account is gone gives null here and is left out of the names below.
    const people = await Promise.all(seats.map(({ userId }) => ctx.db.get(userId)));
    return {
      pages,
      readCount: documents.length,
      firmName,
      own: [firmName, ...people.flatMap((user) => (user ? personName(user) : []))],
      clientName: (await findRead(ctx, matterId))?.detailsFor,
    };
  },
});

export const store = internalMutation({
  args: {
    matterId: v.id("projects"),
    /** For whom the details were read; somebody else may have been chosen meanwhile. */
    clientName: maybeText,
    read: v.object({ names: v.optional(clientReadNames), details: v.optional(clientReadDetails) }),
  },
  // Passes can overlap and end in any order, so the state is read afresh and decides whether the
  // result still counts. Names from 3 files are dropped if names from 5 are on file, while a
  // second pass over the same 5 replaces the first.
  handler: async (ctx, { matterId, clientName, read }) => {
    if ((await ctx.db.get(matterId))?.status !== "draft") return;
    const known = await findRead(ctx, matterId);
    if (clientName && known?.detailsFor !== clientName) return;
    // A pass that began before more files came must not hide what a later one found.
    if (read.names?.status === "ready" && (known?.names?.readCount ?? 0) > (read.names.readCount ?? 0)) return;
    // A failed pass changes the status but keeps the earlier proposal and its count, which would
    // be lost if the field were simply replaced.
    const names = read.names?.status === "error" ? { ...known?.names, ...read.names } : read.names;
    // The names are named only if there are some: an undefined field in the patch would delete
    // those on file when only details arrive.
    await patchRead(ctx, matterId, { ...read, ...(names && { names }) });
  },
});

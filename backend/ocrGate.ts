/** Whether long scans are read at the firm's expense: they wait until somebody says yes or no. */
import { type Infer, type ObjectType, v } from "convex/values";
import { internal } from "./_generated/api";
import type { Doc, Id } from "./_generated/dataModel";
import { internalMutation, type MutationCtx, type QueryCtx, query } from "./_generated/server";
import { findLibrary, findRecord, requireLibrary, requireRecord, requireUser } from "./access";
import { mutation } from "./lib/mutation";
import { oldestToAsk } from "./lib/parties/oldestToAsk";
import { startIngest } from "./lib/reading/startReading";
import { createRowReader, WHOLE_ANSWER } from "./lib/rowsWithRoom";
import { audit } from "./lib/writeAudit";

/**
 * Scans with status "ocr_hold" wait under a matter or a client until somebody decides about them.
 * Two queries tell how many wait and how many pages they have. Four mutations check write access
 * and then share decide, which counts what waits, releases a first batch and writes one audit
 * entry. Releasing goes batch by batch, each run scheduling the next with the same arguments until
 * one comes back short.
 */
const place = v.union(v.object({ matterId: v.id("projects") }), v.object({ partyId: v.id("parties") }));
type Place = Infer<typeof place>;

/**
 * Serves both as the size of a batch and as the sign that more may wait, so the two uses below
 * must keep to the same number.
 */
const AT_ONCE = 100;

/** Nobody is asked about scans that were put aside, nor pays for them. */
function heldIn(ctx: QueryCtx, place: Place) {
  const documents = ctx.db.query("documents");
  // The key that the place carries picks the index. Both ranges fix the status too, so documents
  // in other states are not read.
  const held =
    "matterId" in place
      ? documents.withIndex("by_matter_status", (q) => q.eq("matterId", place.matterId).eq("status", "ocr_hold"))
      : documents.withIndex("by_client_status", (q) => q.eq("clientPartyId", place.partyId).eq("status", "ocr_hold"));
  return held.filter((q) => q.eq(q.field("archivedAt"), undefined));
}

async function measure(ctx: QueryCtx, place: Place): Promise<{ count: number; pages: number } | null> {
  // Counts as many as one answer has room for: somebody from outside may have sent thousands.
  const held = await createRowReader(WHOLE_ANSWER)(heldIn(ctx, place));
  // A scan without a page count adds nothing here but is still counted as a document, so the pages
  // can be too few.
  const pages = held.reduce((sum, document) => sum + (document.pageCount ?? 0), 0);
  return held.length > 0 ? { count: held.length, pages } : null;
}

export const matterHold = query({
  args: { matterId: v.string() },
  handler: async (ctx, { matterId }) => {
    const matter = await findRecord(ctx, "read", "projects", matterId);
    const hold = matter && (await measure(ctx, { matterId: matter._id }));
    if (!hold) return null;
    const allowance = (await ctx.db.get(matter.organizationId))?.ocrPagesPerMonth;
    // 150 pages against an allowance of 600 give 25, and 900 give 150. A missing or zero allowance
    // gives null, which also avoids a division by zero.
    return { ...hold, allowancePct: allowance ? Math.round((hold.pages / allowance) * 100) : null };
  },
});

export const clientHold = query({
  args: { partyId: v.string() },
  handler: async (ctx, { partyId }) => {
    const client = await findLibrary(ctx, partyId);
    return client && measure(ctx, { partyId: client._id });
  },
});

export const confirmHeld = mutation({
  args: { matterId: v.id("projects") },
  handler: async (ctx, { matterId }) => {
    const { organizationId } = await requireRecord(ctx, "write", matterId);
    await decide(ctx, { matterId }, organizationId, true);
  },
});

export const skipHeld = mutation({
  args: { matterId: v.id("projects") },
  handler: async (ctx, { matterId }) => {
    const { organizationId } = await requireRecord(ctx, "write", matterId);
    await decide(ctx, { matterId }, organizationId, false);
  },
});

export const confirmClientHeld = mutation({
  args: { partyId: v.id("parties") },
  handler: async (ctx, { partyId }) => {
    const { _id, organizationId } = await requireHeldIn(ctx, partyId);
    await decide(ctx, { partyId: _id }, organizationId, true);
  },
});

export const skipClientHeld = mutation({
  args: { partyId: v.id("parties") },
  handler: async (ctx, { partyId }) => {
    const { _id, organizationId } = await requireHeldIn(ctx, partyId);
    await decide(ctx, { partyId: _id }, organizationId, false);
  },
});

/**
 * Write access to the client is not enough: when oldestToAsk names a held document, the caller
 * must be able to write that one as well. When it names none, the check of the client stands
 * alone.
 */
async function requireHeldIn(ctx: MutationCtx, partyId: Id<"parties">): Promise<Doc<"parties">> {
  const client = await requireLibrary(ctx, "write", partyId);
  const { _id: userId } = await requireUser(ctx);
  const oldest = await oldestToAsk(() => heldIn(ctx, { partyId: client._id }), userId);
  if (oldest) await requireRecord(ctx, "write", oldest._id);
  return client;
}

async function decide(ctx: MutationCtx, where: Place, organizationId: Id<"organizations">, reads: boolean) {
  // Must come before the release, which takes documents out of the hold and so out of this count.
  const held = await measure(ctx, where);
  if (!held) return;
  // The moment is fixed once here and handed on unchanged, so later batches keep to the same
  // limit.
  await releaseSome(ctx, { place: where, reads, until: Date.now() });
  const action = reads ? "doc.ocr_confirm" : "doc.ocr_skip";
  await audit(ctx, { action, organizationId, ...where, metadata: { documents: held.count } });
}

const release = { place, reads: v.boolean(), until: v.number() };

export const releaseMore = internalMutation({ args: release, handler: (ctx, args) => releaseSome(ctx, args) });

/** Hundreds of scans may wait. Those that come in after the decision, which it was not about, go on waiting. */
async function releaseSome(ctx: MutationCtx, args: ObjectType<typeof release>): Promise<void> {
  const held = await heldIn(ctx, args.place)
    .filter((q) => q.lte(q.field("updatedAt"), args.until))
    .take(AT_ONCE);
  for (const { _id } of held) {
    const status = args.reads ? "processing_ocr" : "needs_ocr";
    // The new status takes the document out of heldIn, so the next batch finds others. Patching
    // with undefined removes the flag that an earlier refusal left.
    await ctx.db.patch(_id, { status, isReadingDeclined: args.reads ? undefined : true, updatedAt: Date.now() });
    if (args.reads) await startIngest(ctx, _id, true);
  }
  // 250 scans go as 100, 100 and 50, and the short batch ends it. Exactly 200 need a third run,
  // which finds nothing.
  if (held.length === AT_ONCE) await ctx.scheduler.runAfter(0, internal.ocrGate.releaseMore, args);
}

import { v } from "convex/values";
import type { Doc, Id } from "./_generated/dataModel";
import { type MutationCtx, mutation, type QueryCtx, query } from "./_generated/server";
import { findLibrary, findRecord, requireLibrary, requireRecord } from "./access";
import { audit } from "./lib/audit";
import { startIngest } from "./lib/documents";

type Place = { matterId: Id<"projects"> } | { partyId: Id<"parties"> };

function heldIn(ctx: QueryCtx, place: Place): Promise<Doc<"documents">[]> {
  const documents = ctx.db.query("documents");
  const held =
    "matterId" in place
      ? documents.withIndex("by_matter_status", (q) => q.eq("matterId", place.matterId).eq("status", "ocr_hold"))
      : documents.withIndex("by_client_status", (q) => q.eq("clientPartyId", place.partyId).eq("status", "ocr_hold"));
  return held.collect();
}

async function measure(ctx: QueryCtx, place: Place): Promise<{ count: number; pages: number } | null> {
  const held = await heldIn(ctx, place);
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
    const { organizationId } = await requireLibrary(ctx, "write", partyId);
    await decide(ctx, { partyId }, organizationId, true);
  },
});

export const skipClientHeld = mutation({
  args: { partyId: v.id("parties") },
  handler: async (ctx, { partyId }) => {
    const { organizationId } = await requireLibrary(ctx, "write", partyId);
    await decide(ctx, { partyId }, organizationId, false);
  },
});

async function decide(ctx: MutationCtx, place: Place, organizationId: Id<"organizations">, reads: boolean) {
  const held = await heldIn(ctx, place);
  for (const { _id } of held) {
    const status = reads ? "processing_ocr" : "needs_ocr";
    await ctx.db.patch(_id, { status, isReadingDeclined: reads ? undefined : true, updatedAt: Date.now() });
    if (reads) await startIngest(ctx, _id, true);
  }
  if (held.length === 0) return;
  const action = reads ? "doc.ocr_confirm" : "doc.ocr_skip";
  await audit(ctx, { action, organizationId, ...place, metadata: { documents: held.length } });
}

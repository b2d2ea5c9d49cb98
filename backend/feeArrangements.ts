/**
 * What a client pays on a matter: hourly, flat, contingency, retainer or none. Each new fee asks for a new engagement
 * letter.
 */
import { v } from "convex/values";
import type { Doc } from "./_generated/dataModel";
import { query } from "./_generated/server";
import { findRecord, isGuest, requireRecord } from "./access";
import { invalid } from "./lib/errors";
import { mutation } from "./lib/mutation";
import { audit } from "./lib/writeAudit";
import { feeArrangement } from "./schema/matters";

type Arrangement = Doc<"feeArrangements">["arrangementType"];
const AMOUNTS = ["contingencyBps", "hourlyRateCents", "flatFeeCents", "retainerCents"] as const;
/**
 * Which amounts mean something for each kind of fee. The type asks for an entry for every kind, so
 * a new one doesn't compile until it is listed here.
 */
const AMOUNTS_OF: Record<Arrangement, readonly (typeof AMOUNTS)[number][]> = {
  contingency: ["contingencyBps"],
  hourly: ["hourlyRateCents"],
  flat_fee: ["flatFeeCents"],
  retainer: ["retainerCents"],
  hybrid: AMOUNTS,
  pro_bono: [],
};

/** What the firm earns is no business of a guest. */
export const current = query({
  args: { matterId: v.string() },
  handler: async (ctx, { matterId }) => {
    const matter = await findRecord(ctx, "read", "projects", matterId);
    if (!matter || (await isGuest(ctx, matter))) return null;
    // Earlier fees stay in the table; the newest row is the one that holds.
    return ctx.db
      .query("feeArrangements")
      .withIndex("by_matter", (q) => q.eq("matterId", matter._id))
      .order("desc")
      .first();
  },
});

export const create = mutation({
  args: feeArrangement,
  handler: async (ctx, { matterId, arrangementType, notes, ...amounts }) => {
    await requireRecord(ctx, "write", matterId);
    // Amounts that don't belong to the kind are dropped without an error: an hourly fee sent with
    // `flatFeeCents` keeps only its `hourlyRateCents`.
    const kept = AMOUNTS_OF[arrangementType].filter((name) => amounts[name] !== undefined);
    for (const name of kept) {
      const amount = amounts[name] ?? 0;
      // Amounts are whole cents or hundredths of a percent. Zero passes; fractions and negative
      // numbers don't.
      if (!Number.isInteger(amount) || amount < 0) invalid("The amount of the fee is not valid.");
    }
    // 10,000 basis points are 100 %, so a third is entered as 3333.
    if ((amounts.contingencyBps ?? 0) > 10_000) invalid("A contingency fee is at most 100 %.");
    const feeArrangementId = await ctx.db.insert("feeArrangements", {
      matterId,
      arrangementType,
      notes: notes?.trim() || undefined,
      ...Object.fromEntries(kept.map((name) => [name, amounts[name]])),
    });
    await audit(ctx, { action: "matter.fee_change", matterId, metadata: { kind: arrangementType } });
    const letters = ctx.db.query("engagementLetters").withIndex("by_matter", (q) => q.eq("matterId", matterId));
    // The old letters must be replaced before the new draft is inserted: the other way round, this
    // loop would find the draft and supersede it as well.
    for (const letter of await letters.collect()) {
      if (letter.status !== "superseded") await ctx.db.patch(letter._id, { status: "superseded" });
    }
    await ctx.db.insert("engagementLetters", { matterId, feeArrangementId, status: "draft" });
  },
});

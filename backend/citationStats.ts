/** Counts how a matter's statute citations fared in their checks, and which citations nobody could find. */
import { v } from "convex/values";
import { requireRecord } from "./access";
import { invalid } from "./lib/errors";
import { mutation } from "./lib/mutation";
import { texts } from "./schema/fields";

/**
 * What one call adds for a jurisdiction, spread beside its name in the arguments. The handler
 * treats these as increments to the stored row, never as new totals.
 */
const count = { checks: v.number(), verified: v.number(), misquoted: v.number(), notFound: v.number() };
const MAX_PATTERNS = 50;

export const recordStatuteChecks = mutation({
  args: { matterId: v.id("projects"), counts: v.array(v.object({ jurisdiction: v.string(), ...count })) },
  handler: async (ctx, { matterId, counts }) => {
    await requireRecord(ctx, "write", matterId);
    for (const { jurisdiction, ...added } of counts) {
      // The lookup runs inside the loop, so a jurisdiction listed twice in one call adds to the
      // row its first entry made: 3 checks and then 2 leave 5, in one row.
      const total = await ctx.db
        .query("statuteCheckTotals")
        .withIndex("by_matter_jurisdiction", (q) => q.eq("matterId", matterId).eq("jurisdiction", jurisdiction))
        .first();
      if (!total) await ctx.db.insert("statuteCheckTotals", { matterId, jurisdiction, ...added });
      else {
        await ctx.db.patch(total._id, {
          checks: total.checks + added.checks,
          verified: total.verified + added.verified,
          misquoted: total.misquoted + added.misquoted,
          notFound: total.notFound + added.notFound,
        });
      }
    }
  },
});

export const recordUnresolvedCitations = mutation({
  args: { matterId: v.id("projects"), patterns: texts },
  handler: async (ctx, { matterId, patterns }) => {
    await requireRecord(ctx, "write", matterId);
    // Refused before anything is written: 50 patterns pass, 51 do not.
    if (patterns.length > MAX_PATTERNS) invalid("At most 50 citations are recorded at once.");
    const lastAt = Date.now();
    for (const pattern of patterns) {
      const known = await ctx.db
        .query("unresolvedCitations")
        .withIndex("by_matter_pattern", (q) => q.eq("matterId", matterId).eq("pattern", pattern))
        .first();
      // A pattern repeated within one call counts each time, since the second lookup finds the row
      // the first one inserted. All rows touched by the call share one time.
      if (known) await ctx.db.patch(known._id, { count: known.count + 1, lastAt });
      else await ctx.db.insert("unresolvedCitations", { matterId, pattern, count: 1, lastAt });
    }
  },
});

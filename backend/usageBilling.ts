/** What a firm has spent, by person, kind of work and matter; open to its admins. */
import { v } from "convex/values";
import { groupBy } from "../shared/group-by";
import { internal } from "./_generated/api";
import type { Id } from "./_generated/dataModel";
import { action, internalQuery, query } from "./_generated/server";
import { forbid } from "./access";
import { addCosts, findBilledOrg, splitCents, sumOf, toCents, usageBetween } from "./lib/costSums";
import { monthOf } from "./lib/firmDays";
import { nameBesideEmail } from "./lib/people";
import { mattersAmong } from "./lib/today/matters";

type Costs = { costCents: number; units: number };
export type UsageReport = {
  sinceMs: number;
  turns: number;
  totalCostCents: number;
  byUser: { userId: Id<"users"> | null; name?: string; email?: string; turns: number; costCents: number }[];
  byCategory: Record<string, Costs>;
};

const span = {
  organizationId: v.id("organizations"),
  sinceMs: v.number(),
  untilMs: v.number(),
  userId: v.optional(v.id("users")),
};

export const firmUsageReport = action({
  args: span,
  handler: async (ctx, args): Promise<UsageReport> =>
    (await ctx.runQuery(internal.usageBilling.report, args)) ?? forbid("orgAdmin"),
});

export const report = internalQuery({
  args: span,
  handler: async (ctx, { organizationId, sinceMs, untilMs, userId }): Promise<UsageReport | null> => {
    if (!(await findBilledOrg(ctx, organizationId))) return null;
    const sums = (await usageBetween(ctx, organizationId, sinceMs, untilMs)).filter(
      (sum) => !userId || sum.userId === userId,
    );
    const people = [...groupBy(sums, (sum) => sum.userId ?? null)];
    const cents = splitCents(people.map(([, rows]) => sumOf(rows, (row) => row.ticks)));
    const byUser = await Promise.all(
      people.map(async ([id, rows], place) => {
        const user = id && (await ctx.db.get(id));
        return {
          userId: id,
          ...(user && { name: nameBesideEmail(user), email: user.email }),
          turns: sumOf(rows, (row) => row.turns),
          costCents: cents[place] ?? 0,
        };
      }),
    );
    const costs = addCosts(sums.map((sum) => sum.costs));
    const costCents = splitCents(costs.map((cost) => cost.ticks));
    return {
      sinceMs,
      turns: sumOf(sums, (sum) => sum.turns),
      totalCostCents: toCents(sumOf(sums, (sum) => sum.ticks)),
      byUser: byUser.sort((a, b) => b.costCents - a.costCents),
      byCategory: Object.fromEntries(
        costs.map(({ category, units }, place) => [category, { costCents: costCents[place] ?? 0, units }]),
      ),
    };
  },
});

export const matterCostBreakdown = query({
  args: { organizationId: v.string() },
  handler: async (ctx, { organizationId }) => {
    const firm = await findBilledOrg(ctx, organizationId);
    if (!firm) return [];
    const totals = await ctx.db
      .query("usageTotals")
      .withIndex("by_org_matter_month", (q) => q.eq("organizationId", firm._id))
      .collect();
    const month = monthOf(Date.now(), firm.timeZone);
    const matters = [...groupBy(totals, (total) => total.matterId ?? null)];
    const ofMonth = splitCents(
      matters.map(([, months]) => sumOf(months, (total) => (total.month === month ? total.ticks : 0))),
    );
    const ofAll = splitCents(matters.map(([, months]) => sumOf(months, (total) => total.ticks)));
    const known = await mattersAmong(ctx, firm._id, new Set(matters.flatMap(([matterId]) => matterId ?? [])));
    const rows = matters.map(([matterId], place) => ({
      matterId,
      name: matterId ? known.get(matterId)?.name || "Deleted matter" : "Outside matters",
      monthCents: ofMonth[place] ?? 0,
      lifetimeCents: ofAll[place] ?? 0,
    }));
    return rows.sort((a, b) => b.monthCents - a.monthCents || b.lifetimeCents - a.lifetimeCents);
  },
});

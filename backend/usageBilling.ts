import { v } from "convex/values";
import { internal } from "./_generated/api";
import type { Id } from "./_generated/dataModel";
import { action, internalQuery, query } from "./_generated/server";
import { forbid } from "./access";
import { monthOf } from "./lib/months";
import { personName } from "./lib/people";
import { findBilledOrg, groupBy, sumOf, usageBetween } from "./lib/usage";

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
    const events = (await usageBetween(ctx, organizationId, sinceMs, untilMs)).filter(
      (event) => !event.staff && (!userId || event.userId === userId),
    );
    const byUser = await Promise.all(
      [...groupBy(events, (event) => event.userId ?? null)].map(async ([id, rows]) => {
        const user = id && (await ctx.db.get(id));
        return {
          userId: id,
          ...(user && { name: personName(user), email: user.email }),
          turns: rows.filter((row) => row.turn).length,
          costCents: Math.round(sumOf(rows, (row) => row.sellingCents)),
        };
      }),
    );
    const costs = groupBy(
      events.flatMap((event) => event.costs),
      (cost) => cost.category,
    );
    return {
      sinceMs,
      turns: events.filter((event) => event.turn).length,
      totalCostCents: Math.round(sumOf(events, (event) => event.sellingCents)),
      byUser: byUser.sort((a, b) => b.costCents - a.costCents),
      byCategory: Object.fromEntries(
        [...costs].map(([category, rows]) => [
          category,
          { costCents: Math.round(sumOf(rows, (row) => row.costCents)), units: sumOf(rows, (row) => row.units) },
        ]),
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
    const rows = await Promise.all(
      [...groupBy(totals, (total) => total.matterId ?? null)].map(async ([matterId, months]) => ({
        matterId,
        name: await matterName(matterId),
        monthCents: Math.round(sumOf(months, (total) => (total.month === month ? total.cents : 0))),
        lifetimeCents: Math.round(sumOf(months, (total) => total.cents)),
      })),
    );
    return rows.sort((a, b) => b.monthCents - a.monthCents || b.lifetimeCents - a.lifetimeCents);

    async function matterName(matterId: string | null): Promise<string> {
      if (!matterId) return "Outside matters";
      const id = ctx.db.normalizeId("projects", matterId);
      return (id && (await ctx.db.get(id))?.name) || "Deleted matter";
    }
  },
});

/** What a firm has spent, by person, kind of work and matter; open to its admins. */
import { v } from "convex/values";
import { groupBy } from "../shared/group-by";
import { internal } from "./_generated/api";
import type { Doc, Id } from "./_generated/dataModel";
import { action, internalQuery, query } from "./_generated/server";
import { monthOf } from "./lib/firm/firmDays";
import { nameBesideEmail } from "./lib/people";
import { mattersAmong } from "./lib/today/matters";
import { addCosts, findBilledOrg, splitCents, sumOf, toCents } from "./lib/usage/costSums";
import { usageBetween } from "./lib/usage/readUsage";
import { ALL_MONTHS } from "./lib/usage/recordWork";

/**
 * Units are in the measure of their category, such as tokens or gigabyte-months, and cannot be
 * added across categories.
 */
type Costs = { costCents: number; units: number };
/**
 * A null userId gathers costs without a person. Name and email are also missing when the user's
 * row is gone.
 */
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
  handler: async (ctx, { userId, ...args }): Promise<UsageReport> => {
    // Narrowing to one person happens before anything is summed, so the totals and categories
    // below are that person's too.
    const sums = (await usageBetween(ctx, args)).filter((sum) => !userId || sum.userId === userId);
    const people = [...groupBy(sums, (sum) => sum.userId ?? null)];
    // All people are split in one go so that their whole cents add up to the total; rounding each
    // alone could miss it by a cent or more.
    const cents = splitCents(people.map(([, rows]) => sumOf(rows, (row) => row.ticks)));
    const ids = people.map(([id]) => id);
    // An action has no database of its own, so the names come through a query. They are matched by
    // place, which is why `people` must keep its order until byUser is built.
    const names = await ctx.runQuery(internal.usageBilling.namesOf, { ids });
    const byUser = people.map(([id, rows], place) => ({
      userId: id,
      ...names[place],
      turns: sumOf(rows, (row) => row.turns),
      costCents: cents[place] ?? 0,
    }));
    const costs = addCosts(sums.map((sum) => sum.costs));
    // Categories are split separately from people, as the same spending cut another way.
    const costCents = splitCents(costs.map((cost) => cost.ticks));
    return {
      sinceMs: args.sinceMs,
      turns: sumOf(sums, (sum) => sum.turns),
      totalCostCents: toCents(sumOf(sums, (sum) => sum.ticks)),
      byUser: byUser.sort((a, b) => b.costCents - a.costCents),
      byCategory: Object.fromEntries(
        costs.map(({ category, units }, place) => [category, { costCents: costCents[place] ?? 0, units }]),
      ),
    };
  },
});

/**
 * Answers in the order of the ids and with as many entries; a null id or a deleted user gives an
 * empty object, which adds nothing to its row.
 */
export const namesOf = internalQuery({
  args: { ids: v.array(v.union(v.id("users"), v.null())) },
  handler: (ctx, { ids }): Promise<{ name?: string; email?: string }[]> =>
    Promise.all(
      ids.map(async (id) => {
        const user = id && (await ctx.db.get(id));
        return user ? { name: nameBesideEmail(user), email: user.email } : {};
      }),
    ),
});

export const matterCostBreakdown = query({
  args: { organizationId: v.string() },
  handler: async (ctx, { organizationId }) => {
    const firm = await findBilledOrg(ctx, organizationId);
    // Here a caller without access gets an empty list, where firmUsageReport refuses.
    if (!firm) return [];
    // The month follows the firm's time zone, so around midnight it can differ from the month in
    // UTC.
    const month = monthOf(Date.now(), firm.timeZone);
    // Two sets of rows are enough for the summed part: the sum over all months, and the current
    // month for its own column.
    const summed = [ALL_MONTHS, month].map((name) =>
      ctx.db
        .query("usageTotals")
        .withIndex("by_org_sum", (q) => q.eq("organizationId", firm._id).eq("isInAll", true).eq("month", name))
        .collect(),
    );
    // Right after an update some months stand beside the sum.
    const others = ctx.db
      .query("usageTotals")
      .withIndex("by_org_sum", (q) => q.eq("organizationId", firm._id).eq("isInAll", undefined));
    // The sets do not overlap: the first two have isInAll set, the last has not.
    const totals = [...(await Promise.all(summed)).flat(), ...(await others.collect())];
    const matters = [...groupBy(totals, (total) => total.matterId ?? null)];
    // Rows of other months count as zero instead of being left out, so every matter keeps its
    // place in the list.
    const ofMonth = splitCents(
      matters.map(([, months]) => sumOf(months, (total) => (total.month === month ? total.ticks : 0))),
    );
    // A month already in the sum must not be added again. With a sum of 450 cents that includes
    // 250 of March, the lifetime is 450, not 700.
    const isPart = (total: Doc<"usageTotals">) => total.month === ALL_MONTHS || !total.isInAll;
    const ofAll = splitCents(matters.map(([, months]) => sumOf(months.filter(isPart), (total) => total.ticks)));
    // Costs outside matters have no id to look up, and flatMap drops their null.
    const known = await mattersAmong(ctx, firm._id, new Set(matters.flatMap(([matterId]) => matterId ?? [])));
    // A matter that is not found, or has no name, keeps its costs in the list under "Deleted
    // matter".
    const rows = matters.map(([matterId], place) => ({
      matterId,
      name: matterId ? known.get(matterId)?.name || "Deleted matter" : "Outside matters",
      monthCents: ofMonth[place] ?? 0,
      lifetimeCents: ofAll[place] ?? 0,
    }));
    // Matters that cost the same this month, such as those with nothing yet, are ordered by their
    // lifetime cost.
    return rows.sort((a, b) => b.monthCents - a.monthCents || b.lifetimeCents - a.lifetimeCents);
  },
});

import type { Doc } from "../../_generated/dataModel";
import type { MutationCtx, QueryCtx } from "../../_generated/server";
import { monthOf } from "../firm/firmDays";
import { addCosts, startOfDay, sumOf } from "./costSums";
import { type Category, isCategory, priceOf } from "./prices";

type Event = Doc<"usageEvents">;
export type Work = Pick<Event, "organizationId"> &
  Partial<Pick<Event, "userId" | "matterId" | "chatId" | "replyId" | "staff" | "effort">> & {
    role: string;
    units: Partial<Record<Category, number>>;
  };

/** Writes down a piece of work with its price, once, and adds it to the sums that reports read. */
export async function recordWork(ctx: MutationCtx, { units, ...work }: Work, at = Date.now()): Promise<void> {
  const effort = work.effort ?? "";
  const costs = Object.entries(units).flatMap(([category, count]) =>
    isCategory(category) && count > 0 ? [{ category, units: count, ticks: priceOf(category, count, effort) }] : [],
  );
  if (costs.length === 0) return;
  const ticks = sumOf(costs, (cost) => cost.ticks);
  const turn = work.replyId !== undefined && !(await isCounted(ctx, work.replyId));
  await ctx.db.insert("usageEvents", { ...work, effort, at, turn, ticks, costs });
  // What the product's own staff do for a firm is not the firm's use.
  if (work.staff) return;

  const { organizationId, userId, matterId, role } = work;
  const day = startOfDay(at);
  const sum = await ctx.db
    .query("usageDays")
    .withIndex("by_day", (q) =>
      q
        .eq("organizationId", organizationId)
        .eq("day", day)
        .eq("userId", userId)
        .eq("matterId", matterId)
        .eq("role", role)
        .eq("effort", effort),
    )
    .first();
  const turns = turn ? 1 : 0;
  if (sum) {
    const change = { turns: sum.turns + turns, ticks: sum.ticks + ticks, costs: addCosts([sum.costs, costs]) };
    await ctx.db.patch(sum._id, change);
  } else {
    await ctx.db.insert("usageDays", { organizationId, day, userId, matterId, role, effort, turns, ticks, costs });
  }

  const month = monthOf(at, (await ctx.db.get(organizationId))?.timeZone);
  const total = await findTotal(ctx, organizationId, matterId, month);
  // A month that is not in the sum yet takes this along when it gets there.
  if (!total || total.isInAll) await addToAll(ctx, organizationId, matterId, ticks);
  if (total) await ctx.db.patch(total._id, { ticks: total.ticks + ticks });
  else await ctx.db.insert("usageTotals", { organizationId, matterId, month, ticks, isInAll: true });
}

/** The name under which a matter's months are summed up. */
export const ALL_MONTHS = "all";

const findTotal = (
  ctx: QueryCtx,
  organizationId: Event["organizationId"],
  matterId: string | undefined,
  month: string,
) =>
  ctx.db
    .query("usageTotals")
    .withIndex("by_org_matter_month", (q) =>
      q.eq("organizationId", organizationId).eq("matterId", matterId).eq("month", month),
    )
    .first();

async function addToAll(
  ctx: MutationCtx,
  organizationId: Event["organizationId"],
  matterId: string | undefined,
  ticks: number,
): Promise<void> {
  const sum = await findTotal(ctx, organizationId, matterId, ALL_MONTHS);
  if (sum) await ctx.db.patch(sum._id, { ticks: sum.ticks + ticks });
  else await ctx.db.insert("usageTotals", { organizationId, matterId, month: ALL_MONTHS, ticks, isInAll: true });
}

const MONTHS_AT_ONCE = 100;

/** Sums up months that an older version stored without doing so; false when none were left. */
export async function sumUpSomeMonths(ctx: MutationCtx): Promise<boolean> {
  const months = await ctx.db
    .query("usageTotals")
    .withIndex("by_sum", (q) => q.eq("isInAll", undefined))
    .take(MONTHS_AT_ONCE);
  for (const { _id, organizationId, matterId, ticks } of months) {
    await addToAll(ctx, organizationId, matterId, ticks);
    await ctx.db.patch(_id, { isInAll: true });
  }
  return months.length > 0;
}

const isCounted = async (ctx: QueryCtx, replyId: string) =>
  (await ctx.db
    .query("usageEvents")
    .withIndex("by_reply", (q) => q.eq("replyId", replyId))
    .first()) !== null;

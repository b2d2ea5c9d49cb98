/*
 * Prices the units of a piece of work and writes them down as one event, then adds them to a sum
 * for the day and a total for the month. The priced `costs` and their `ticks` are worked out once
 * and go unchanged into what is stored. Staff work ends after the event. Convex runs a mutation as
 * one transaction, so event and sums are stored together or not at all.
 */
import type { Doc } from "../_generated/dataModel";
import type { MutationCtx, QueryCtx } from "../_generated/server";
import { addCosts, startOfDay, sumOf } from "./costSums";
import { monthOf } from "./firmDays";
import { type Category, isCategory, priceOf } from "./prices";

type Event = Doc<"usageEvents">;
export type Work = Pick<Event, "organizationId"> &
  Partial<Pick<Event, "userId" | "matterId" | "chatId" | "replyId" | "staff" | "effort">> & {
    role: string;
    units: Partial<Record<Category, number>>;
  };

/** Writes down a piece of work with its price, once, and adds it to the sums that reports read. */
export async function recordWork(ctx: MutationCtx, { units, ...work }: Work, at = Date.now()): Promise<void> {
  // The day's row is looked up and inserted with this same filled-in value, so work without an
  // effort finds its row again.
  const effort = work.effort ?? "";
  const costs = Object.entries(units).flatMap(([category, count]) =>
    isCategory(category) && count > 0 ? [{ category, units: count, ticks: priceOf(category, count, effort) }] : [],
  );
  // Unknown categories and counts of zero or less have dropped out by now; with nothing left, not
  // even an event is written.
  if (costs.length === 0) return;
  const ticks = sumOf(costs, (cost) => cost.ticks);
  // Asked before the insert, since afterwards the lookup would find this very event. Three events
  // of one reply thus make one turn.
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

  // The month is taken in the firm's time zone, the day above from `at` alone.
  const month = monthOf(at, (await ctx.db.get(organizationId))?.timeZone);
  const total = await ctx.db
    .query("usageTotals")
    .withIndex("by_org_matter_month", (q) =>
      q.eq("organizationId", organizationId).eq("matterId", matterId).eq("month", month),
    )
    .first();
  if (total) await ctx.db.patch(total._id, { ticks: total.ticks + ticks });
  else await ctx.db.insert("usageTotals", { organizationId, matterId, month, ticks });
}

const isCounted = async (ctx: QueryCtx, replyId: string) =>
  (await ctx.db
    .query("usageEvents")
    .withIndex("by_reply", (q) => q.eq("replyId", replyId))
    .first()) !== null;

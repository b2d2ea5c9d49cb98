/** Reads what a firm has used in a span of time, in as many calls as it takes: a large firm works on thousands of matters. */
import { DAY_MS } from "../../../shared/day-ms";
import { internal } from "../../_generated/api";
import type { Id } from "../../_generated/dataModel";
import type { ActionCtx, QueryCtx } from "../../_generated/server";
import { addCosts, startOfDay, type UsageSum } from "./costSums";

export type Span = { organizationId: Id<"organizations">; sinceMs: number; untilMs: number };
/** Whole days are read as their sums, the rest piece by piece. */
type Range = { isDays: boolean; from: number; to: number };

const ROWS_AT_ONCE = 4000;

/** The firm's work from one moment to another, both included, summed up by person, matter and kind. */
export async function usageBetween(ctx: ActionCtx, span: Span): Promise<UsageSum[]> {
  const ranges: Range[] = await ctx.runQuery(internal.usage.rangesOf, span);
  const sums = new Map<string, UsageSum>();
  for (const range of ranges) {
    let cursor: string | null = null;
    do {
      const part: Awaited<ReturnType<typeof readPart>> = await ctx.runQuery(internal.usage.partOf, {
        organizationId: span.organizationId,
        range,
        cursor,
      });
      for (const { userId, matterId, role, effort, turns, ticks, costs } of part.sums) {
        const key = JSON.stringify([userId, matterId, role, effort]);
        const known = sums.get(key) ?? { turns: 0, ticks: 0, costs: [] };
        sums.set(key, {
          userId,
          matterId,
          role,
          effort,
          turns: known.turns + turns,
          ticks: known.ticks + ticks,
          costs: addCosts([known.costs, costs]),
        });
      }
      cursor = part.next;
    } while (cursor !== null);
  }
  return [...sums.values()];
}

export async function findRanges(ctx: QueryCtx, { organizationId, sinceMs, untilMs }: Span): Promise<Range[]> {
  const newest = await ctx.db
    .query("usageEvents")
    .withIndex("by_org", (q) => q.eq("organizationId", organizationId))
    .order("desc")
    .first();
  if (!newest || newest.at < sinceMs || untilMs < sinceMs) return [];
  // A span that runs up to now ends within a day, of which nothing is left out.
  const until = newest.at <= untilMs ? startOfDay(newest.at) + DAY_MS : untilMs + 1;
  const firstDay = Math.ceil(sinceMs / DAY_MS) * DAY_MS;
  const endOfDays = startOfDay(until);
  if (endOfDays <= firstDay) return [{ isDays: false, from: sinceMs, to: until }];
  const ranges = [
    { isDays: false, from: sinceMs, to: firstDay },
    { isDays: true, from: firstDay, to: endOfDays },
    { isDays: false, from: endOfDays, to: until },
  ];
  return ranges.filter(({ from, to }) => from < to);
}

export async function readPart(
  ctx: QueryCtx,
  organizationId: Id<"organizations">,
  { isDays, from, to }: Range,
  cursor: string | null,
): Promise<{ sums: UsageSum[]; next: string | null }> {
  const page = { cursor, numItems: ROWS_AT_ONCE };
  if (isDays) {
    const days = await ctx.db
      .query("usageDays")
      .withIndex("by_day", (q) => q.eq("organizationId", organizationId).gte("day", from).lt("day", to))
      .paginate(page);
    return { sums: days.page, next: days.isDone ? null : days.continueCursor };
  }
  const pieces = await ctx.db
    .query("usageEvents")
    .withIndex("by_org", (q) => q.eq("organizationId", organizationId).gte("at", from).lt("at", to))
    .paginate(page);
  const sums = pieces.page.filter((event) => !event.staff).map((event) => ({ ...event, turns: event.turn ? 1 : 0 }));
  return { sums, next: pieces.isDone ? null : pieces.continueCursor };
}

/** When a repeated web search runs again (daily, weekly or monthly), and what it has asked and found so far. */
import { DAY_MS } from "../../../shared/day-ms";
import { internal } from "../../_generated/api";
import type { Doc, Id } from "../../_generated/dataModel";
import type { MutationCtx, QueryCtx } from "../../_generated/server";

export type Investigation = Doc<"investigations">;
export type Query = Doc<"investigationQueries">;

const PAUSE_MS: Record<"daily" | "weekly" | "monthly", number> = {
  daily: DAY_MS,
  weekly: 7 * DAY_MS,
  monthly: 30 * DAY_MS,
};

export function queriesOf(ctx: QueryCtx, id: Id<"investigations">): Promise<Query[]> {
  return ctx.db
    .query("investigationQueries")
    .withIndex("by_investigation", (q) => q.eq("investigationId", id))
    .take(1000);
}

/** The oldest first. A search that is repeated each day finds more in the end; the newest stay. */
export async function resultsOf(ctx: QueryCtx, id: Id<"investigations">): Promise<Doc<"investigationResults">[]> {
  const newest = await ctx.db
    .query("investigationResults")
    .withIndex("by_investigation", (q) => q.eq("investigationId", id))
    .order("desc")
    .take(1000);
  return newest.reverse();
}

export const isKnownPage = async (ctx: QueryCtx, id: Id<"investigations">, url: string): Promise<boolean> =>
  (await ctx.db
    .query("investigationResults")
    .withIndex("by_investigation_url", (q) => q.eq("investigationId", id).eq("url", url))
    .first()) !== null;

export async function insertQuery(
  ctx: MutationCtx,
  { _id, matterId }: Investigation,
  asked: Pick<Query, "text" | "source" | "by" | "place">,
): Promise<Id<"investigationQueries">> {
  const state = { status: "pending" as const, resultCount: 0, hidden: false };
  return ctx.db.insert("investigationQueries", { investigationId: _id, matterId, ...asked, ...state });
}

/** Has the search run again when its time has come. */
export async function watch(ctx: MutationCtx, id: Id<"investigations">, pace: keyof typeof PAUSE_MS): Promise<void> {
  const nextRunAt = Date.now() + PAUSE_MS[pace];
  await ctx.db.patch(id, { status: "monitoring", nextRunAt });
  await ctx.scheduler.runAt(nextRunAt, internal.investigationRuns.monitor, { investigationId: id, nextRunAt });
}

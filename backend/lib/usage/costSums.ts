/** What a firm's work has cost over a time, in whole cents that add up; open to its admins. */
import { DAY_MS } from "../../../shared/day-ms";
import { isStaff } from "../../../shared/matters/roles";
import type { Doc, Id } from "../../_generated/dataModel";
import type { QueryCtx } from "../../_generated/server";
import { currentUser, findOrg } from "../../access";

export type UsageSum = Pick<Doc<"usageDays">, "userId" | "matterId" | "role" | "effort" | "turns" | "ticks" | "costs">;

/** Billionths of a dollar. */
const TICKS_PER_CENT = 10_000_000;

export const startOfDay = (time: number) => Math.floor(time / DAY_MS) * DAY_MS;

/** What the firm spends is open to its admins, and to support staff whom it has let in, who explain its bills. */
export async function findBilledOrg(ctx: QueryCtx, organizationId: string): Promise<Doc<"organizations"> | null> {
  const user = await currentUser(ctx);
  return findOrg(ctx, user && isStaff(user) ? "member" : "orgAdmin", organizationId);
}

/** What the person's Deep analysis has cost since then, in cents. */
export async function deepAnalysisCents(
  ctx: QueryCtx,
  organizationId: Id<"organizations">,
  userId: Id<"users">,
  sinceMs: number,
): Promise<number> {
  const days = await ctx.db
    .query("usageDays")
    .withIndex("by_person", (q) =>
      q.eq("organizationId", organizationId).eq("userId", userId).eq("effort", "turbo").gte("day", sinceMs),
    )
    .collect();
  return sumOf(days, (day) => day.ticks) / TICKS_PER_CENT;
}

/** Sums up lists of costs by category. */
export function addCosts(lists: readonly UsageSum["costs"][]): UsageSum["costs"] {
  const sums = new Map<string, UsageSum["costs"][number]>();
  for (const cost of lists.flat()) {
    const sum = sums.get(cost.category);
    const { category, units, ticks } = cost;
    sums.set(category, { category, units: units + (sum?.units ?? 0), ticks: ticks + (sum?.ticks ?? 0) });
  }
  return [...sums.values()];
}

export const toCents = (ticks: number): number => Math.round(ticks / TICKS_PER_CENT);

/** Whole cents for each part that add up to the total: the largest fractions are rounded up. */
export function splitCents(parts: readonly number[], total = toCents(sumOf(parts, (part) => part))): number[] {
  const cents = parts.map((ticks) => Math.floor(ticks / TICKS_PER_CENT));
  const missing = total - sumOf(cents, (part) => part);
  const byFraction = parts
    .map((ticks, place) => ({ place, fraction: ticks % TICKS_PER_CENT }))
    .sort((a, b) => b.fraction - a.fraction);
  for (const { place } of byFraction.slice(0, missing)) cents[place] = (cents[place] ?? 0) + 1;
  return cents;
}

export const sumOf = <Row>(rows: readonly Row[], amount: (row: Row) => number): number =>
  rows.reduce((sum, row) => sum + amount(row), 0);

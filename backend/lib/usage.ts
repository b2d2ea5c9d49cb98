/*
 * Finds the organization whose spending may be shown, reads its usage events for a span of time,
 * and offers plain helpers to add up and group such rows.
 */
import type { Doc, Id } from "../_generated/dataModel";
import type { QueryCtx } from "../_generated/server";
import { currentUser, findOrg, isStaff } from "../access";

/** What the firm spends is open to its admins, and to the product's staff, who answer questions about bills. */
export async function findBilledOrg(ctx: QueryCtx, organizationId: string): Promise<Doc<"organizations"> | null> {
  const user = await currentUser(ctx);
  const id = ctx.db.normalizeId("organizations", organizationId);
  // Staff skip the orgAdmin check. Everybody else, and staff with an id that doesn't normalize, go
  // on to findOrg.
  if (user && isStaff(user) && id) return ctx.db.get(id);
  return findOrg(ctx, "orgAdmin", organizationId);
}

export function usageBetween(
  ctx: QueryCtx,
  organizationId: Id<"organizations">,
  sinceMs: number,
  untilMs: number,
): Promise<Doc<"usageEvents">[]> {
  // Both ends are included, so two spans that share a moment would count an event at that moment
  // twice.
  return ctx.db
    .query("usageEvents")
    .withIndex("by_org", (q) => q.eq("organizationId", organizationId).gte("at", sinceMs).lte("at", untilMs))
    .collect();
}

export const sumOf = <Row>(rows: readonly Row[], amount: (row: Row) => number): number =>
  rows.reduce((sum, row) => sum + amount(row), 0);

export function groupBy<Row, Key>(rows: readonly Row[], keyOf: (row: Row) => Key): Map<Key, Row[]> {
  const groups = new Map<Key, Row[]>();
  for (const row of rows) {
    const group = groups.get(keyOf(row));
    // The array in the map is extended in place, so rows keep their order within a group.
    if (group) group.push(row);
    else groups.set(keyOf(row), [row]);
  }
  return groups;
}

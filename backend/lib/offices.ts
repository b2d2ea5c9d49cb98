/*
 * Finds a firm's offices and writes out their addresses. Both finders come down to listOffices,
 * which reads all of the firm's rows, and give undefined where no office is primary.
 */
import type { Doc, Id } from "../_generated/dataModel";
import type { QueryCtx } from "../_generated/server";
import { findMembership } from "./people";

export async function listOffices(ctx: QueryCtx, organizationId: Id<"organizations">): Promise<Doc<"firmLocations">[]> {
  const offices = await ctx.db
    .query("firmLocations")
    .withIndex("by_org", (q) => q.eq("organizationId", organizationId))
    .collect();
  // True counts as 1, so the primary office comes first; the sort is stable and leaves the others
  // in the order of the index.
  return offices.sort((a, b) => Number(b.isPrimary) - Number(a.isPrimary));
}

/** The office whose address stands for the firm everywhere. */
export async function findPrimaryOffice(
  ctx: QueryCtx,
  organizationId: Id<"organizations">,
): Promise<Doc<"firmLocations"> | undefined> {
  return (await listOffices(ctx, organizationId)).find((office) => office.isPrimary);
}

/** From where somebody signs letters and filings. */
export async function findOfficeOf(
  ctx: QueryCtx,
  organizationId: Id<"organizations">,
  userId: Id<"users">,
): Promise<Doc<"firmLocations"> | undefined> {
  const officeId = (await findMembership(ctx, organizationId, userId))?.officeId;
  // Falls back to the primary office when the member has none, or when its row is gone.
  return (officeId && (await ctx.db.get(officeId))) || findPrimaryOffice(ctx, organizationId);
}

type Address = { line1?: string; line2?: string; city?: string; state?: string; postalCode?: string };

/** The address as it stands on an envelope; empty when there is none. */
export function addressText({ line1, line2, city, state, postalCode }: Address): string {
  const region = [state, postalCode].filter(Boolean).join(" ");
  // Empty parts leave no stray comma or blank line: city "Miami", state "FL" and code "33101" give
  // "Miami, FL 33101".
  return [line1, line2, [city, region].filter(Boolean).join(", ")].filter(Boolean).join("\n");
}

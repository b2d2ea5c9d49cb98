/*
 * Stores one finished name check as a row, then writes an audit entry that carries the number of
 * hits but not the names.
 */
import type { Id } from "../../_generated/dataModel";
import type { MutationCtx } from "../../_generated/server";
import { audit } from "../writeAudit";
import type { ConflictHit } from "./conflictHits";

/** Keeps what a name check found and how it was settled. */
export async function recordConflictCheck(
  ctx: MutationCtx,
  check: {
    organizationId: Id<"organizations">;
    matterId?: Id<"projects">;
    names: string[];
    hits: ConflictHit[];
    resolution?: string;
    userId: Id<"users">;
  },
): Promise<void> {
  // What stays in `where`, the organization and matter, goes into both records below.
  const { names, hits, resolution, userId, ...where } = check;
  // Hits alone decide the status: one makes it waived, none cleared, and then a resolution passed
  // in is dropped.
  await ctx.db.insert("conflictChecks", {
    ...where,
    queryPartyNames: names,
    hits,
    status: hits.length === 0 ? "cleared" : "waived",
    resolvedAt: Date.now(),
    resolution: hits.length > 0 ? resolution : undefined,
    byUserId: userId,
  });
  await audit(ctx, {
    action: "matter.conflict_check.run",
    ...where,
    metadata: { hitCount: hits.length, waived: hits.length > 0 },
  });
}

/**
 * Whether somebody has answered for all possible conflicts: one that a colleague has caused since the user looked is
 * not settled by the reason they wrote for the others.
 */
import { type Infer, v } from "convex/values";
import { partyRole } from "../../schema/fields";
import type { ConflictHit } from "./conflictHits";

/** Whom the user was shown, and as what. */
export const conflictsSeen = v.optional(v.array(v.object({ partyId: v.id("parties"), role: partyRole })));

export const areReviewed = (
  hits: readonly ConflictHit[],
  { resolution, seen }: { resolution?: string; seen?: Infer<typeof conflictsSeen> },
): boolean =>
  hits.length === 0 ||
  (Boolean(resolution) &&
    (!seen ||
      hits.every(({ matchedPartyId, matchedRole }) =>
        seen.some(({ partyId, role }) => partyId === matchedPartyId && role === matchedRole),
      )));

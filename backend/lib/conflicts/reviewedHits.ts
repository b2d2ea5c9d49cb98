/**
 * Whether somebody has answered for all possible conflicts: one that a colleague has caused since the user looked is
 * not settled by the reason they wrote for the others.
 */
import { type Infer, v } from "convex/values";
import type { Id } from "../../_generated/dataModel";
import { partyRole } from "../../schema/fields";
import type { PartyRole } from "./clashingRoles";
import type { ConflictHit } from "./conflictHits";

/** Whom the user was shown, and as what. */
export const conflictsSeen = v.optional(v.array(v.object({ partyId: v.id("parties"), role: partyRole })));
export type ConflictsSeen = Infer<typeof conflictsSeen>;

export const wasSeen = (seen: ConflictsSeen, id: Id<"parties">, as: PartyRole): boolean =>
  !seen || seen.some(({ partyId, role }) => partyId === id && role === as);

export const areReviewed = (
  hits: readonly ConflictHit[],
  { resolution, seen }: { resolution?: string; seen?: ConflictsSeen },
): boolean =>
  hits.length === 0 || (Boolean(resolution) && hits.every((hit) => wasSeen(seen, hit.matchedPartyId, hit.matchedRole)));

/** Which roles nobody can have at the same time on matters of one firm. */
import * as sides from "../../../shared/matters/party-sides";
import type { Doc } from "../../_generated/dataModel";

export type PartyRole = Doc<"matterParties">["role"];

export const OUR_SIDE: readonly PartyRole[] = sides.OUR_SIDE;
export const OTHER_SIDE: readonly PartyRole[] = sides.OTHER_SIDE;
/** What somebody must not be elsewhere without a reason. A firm can't freely question its own client on the stand. */
export const CLASHING: Record<PartyRole, readonly PartyRole[]> = {
  client: OTHER_SIDE,
  co_counsel: OTHER_SIDE,
  opposing_party: OUR_SIDE,
  opposing_counsel: OUR_SIDE,
  witness: ["client"],
  expert: ["client"],
  other: [],
};

/**
 * The places of somebody who stands on one matter more than once: the one that stays, and those that it makes needless.
 * Whoever is on both sides is no entry too many: conflict checks must find both.
 */
export function doubledPlaces<Place extends { role: PartyRole }>(places: readonly Place[]): Place[] {
  const kept =
    places.find(({ role }) => role === "client") ?? places.find(({ role }) => OTHER_SIDE.includes(role)) ?? places[0];
  return places.filter((place) => kept && place !== kept && !areOpposed(place.role, kept.role));
}

export const areOpposed = (a: PartyRole, b: PartyRole): boolean =>
  (OUR_SIDE.includes(a) && OTHER_SIDE.includes(b)) || (OUR_SIDE.includes(b) && OTHER_SIDE.includes(a));

/** Whoever got a role on a matter by a slip loses it within a day: conflict checks then forget that they had it. */
import { DAY_MS } from "../day-ms";

export const isSlip = (place: { _creationTime: number; roleSince?: number }): boolean =>
  Date.now() - (place.roleSince ?? place._creationTime) < DAY_MS;

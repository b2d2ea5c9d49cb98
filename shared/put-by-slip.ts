/** Whoever was put on a matter by a slip is taken off within a day: conflict checks then forget that they stood there. */
import { DAY_MS } from "./day-ms";

export const isSlip = (place: { _creationTime: number }): boolean => Date.now() - place._creationTime < DAY_MS;

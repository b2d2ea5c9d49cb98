/** When a firm's usage period begins and ends: on a day of the month of its own, in UTC. */

/** Every month has this day. */
export const LAST_ANCHOR_DAY = 28;

export const isAnchorDay = (day: number): boolean => Number.isInteger(day) && day >= 1 && day <= LAST_ANCHOR_DAY;

export type Period = "this" | "previous";

/** The usage period that runs now, or the one before it; periods begin on the firm's own day of the month, in UTC. */
export function periodBounds(
  anchorDay: number,
  period: Period,
  now = Date.now(),
): { sinceMs: number; untilMs: number } {
  const today = new Date(now);
  const month = today.getUTCMonth() - (today.getUTCDate() >= anchorDay ? 0 : 1);
  const startOf = (wanted: number) => Date.UTC(today.getUTCFullYear(), wanted, anchorDay);
  return period === "this"
    ? { sinceMs: startOf(month), untilMs: now + 1 }
    : { sinceMs: startOf(month - 1), untilMs: startOf(month) - 1 };
}

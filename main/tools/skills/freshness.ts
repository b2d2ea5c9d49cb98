/** Skills that embed law say when it was last checked, and for how long that holds. */
import { DAY_MS } from "../../../shared/day-ms";
import { DAY_FORM } from "../../../shared/is-day";

export const FRESHNESS_CATEGORIES = ["regulatory", "procedural", "stylistic", "stable"] as const;
export type FreshnessCategory = (typeof FRESHNESS_CATEGORIES)[number];

export type Freshness = {
  /** "YYYY-MM-DD" */
  lastVerified?: string;
  freshnessWindowDays?: number;
  freshnessCategory?: FreshnessCategory;
};

export type Staleness = {
  stale: boolean;
  lastVerified: string;
  windowDays: number;
  daysOver: number;
  category?: FreshnessCategory;
};

const UNIT_DAYS: Record<string, number> = { d: 1, m: 30, y: 365 };

/** Nothing when the skill does not say both when and for how long. */
export function skillStaleness(skill: Freshness, now: number): Staleness | undefined {
  const { lastVerified, freshnessWindowDays: windowDays, freshnessCategory: category } = skill;
  if (lastVerified === undefined || windowDays === undefined) return undefined;
  const daysOver = Math.floor((now - Date.parse(lastVerified)) / DAY_MS) - windowDays;
  return {
    stale: daysOver > 0,
    lastVerified,
    windowDays,
    daysOver: Math.max(0, daysOver),
    ...(category && { category }),
  };
}

/** A number of days, or a number with its unit: "90d", "6m", "1y". */
export function parseFreshnessWindow(value: unknown): number | undefined {
  const [, count, unit] = /^(\d+)\s*([dmy])$/i.exec(String(value)) ?? [];
  const days = typeof value === "number" ? value : Number(count) * (UNIT_DAYS[unit?.toLowerCase() ?? ""] ?? 0);
  return days > 0 ? days : undefined;
}

/** A day that exists and is not to come. */
export function parseLastVerified(value: unknown, now: number): string | undefined {
  if (typeof value !== "string" || !DAY_FORM.test(value)) return undefined;
  return Date.parse(value) <= now ? value : undefined;
}

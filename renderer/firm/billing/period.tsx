/** Which billing period a report shows, and how the period is written. */
import { useMemo } from "react";
import { type Period, periodBounds } from "../../../shared/billing-period";
import { ToolSegment } from "../../kit";

const PERIODS = [
  { id: "this", label: "This period" },
  { id: "previous", label: "Previous period" },
] as const;

export const PeriodToggle = ({ value, onChange }: { value: Period; onChange: (period: Period) => void }) => (
  <ToolSegment value={value} onChange={onChange} options={PERIODS} />
);

/** The same window at every drawing: a new one would fetch the figures again. */
export const usePeriodWindow = (anchorDay: number, period: Period) =>
  useMemo(() => periodBounds(anchorDay, period), [anchorDay, period]);

const START = new Intl.DateTimeFormat("en-US", { month: "short", day: "numeric", timeZone: "UTC" });
const END = new Intl.DateTimeFormat("en-US", { month: "short", day: "numeric", year: "numeric", timeZone: "UTC" });

export const utcDate = (time: number): string => END.format(time);

/** "Mar 3 – Apr 2, 2025"; a window that still runs ends today. */
export const periodLabel = (sinceMs: number, untilMs: number, now = Date.now()): string =>
  `${START.format(sinceMs)} – ${END.format(Math.min(untilMs, now))}`;

/** How a deadline reads and looks on the user's own calendar. It has a date and a clock time, and no time zone. */
import { counted } from "../../../shared/text/counted";
import { calendarDaysUntil, formatCalendarDay } from "../../kit";
import { EVENT_TYPES } from "../../platform/matter/calendar-events";

export type DeadlineLabel = {
  tag: string;
  /** The date, with the time of day where there is one. */
  day: string;
  /** How far away it is. */
  count: string;
  isAllDay: boolean;
  /** The colours of its row; a date that is further away has none. */
  look?: { edge: "late" | "soon"; words: string };
};

const FAR_DAYS = 180;
const LATE = { edge: "late", words: "font-semibold text-danger" } as const;
const SOON = { edge: "soon", words: "font-semibold text-accent-ink" } as const;

const inUtc = (options: Intl.DateTimeFormatOptions) =>
  new Intl.DateTimeFormat("en-US", { month: "short", day: "numeric", timeZone: "UTC", ...options });
const DAY = inUtc({});
const MOMENT = inUtc({ hour: "numeric", minute: "2-digit" });

export const EVENT_TYPE_LABEL: Record<string, string> = {
  ...Object.fromEntries(EVENT_TYPES.map(({ type, short }) => [type, short])),
  other: "Event",
};

export function deadlineDate(startAt: number, isOverdue: boolean, now = Date.now()): DeadlineLabel {
  const days = calendarDaysUntil(startAt, now);
  const start = new Date(startAt);
  const isAllDay = start.getUTCHours() === 0 && start.getUTCMinutes() === 0;
  // A limitation date may have passed years ago; all others are of these months.
  const day = Math.abs(days) > FAR_DAYS ? formatCalendarDay(startAt) : (isAllDay ? DAY : MOMENT).format(startAt);
  const words = { day, isAllDay };
  const date = DAY.format(startAt).toUpperCase();
  if (days < 0 && isOverdue) return { ...words, tag: "OVERDUE", count: `${counted(-days, "day")} late`, look: LATE };
  if (days < 0) return { ...words, tag: date, count: `${counted(-days, "day")} ago` };
  if (days === 0) return { ...words, tag: "TODAY", count: "today", look: SOON };
  const count = `in ${counted(days, "day")}`;
  return days === 1 ? { ...words, tag: "TOMORROW", count, look: SOON } : { ...words, tag: date, count };
}

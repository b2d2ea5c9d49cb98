/** The days of a month as a calendar shows them. A day is the UTC midnight of its date, as everywhere in the calendar. */
import { DAY_MS } from "../../../shared/day-ms";
import { isDay } from "../../../shared/is-day";

export type Month = { year: number; month: number };

export const WEEKDAYS = ["Sun", "Mon", "Tue", "Wed", "Thu", "Fri", "Sat"];
const CELLS = 42; // six weeks hold every month
const MONTH_NAME = new Intl.DateTimeFormat("en-US", { month: "long", year: "numeric", timeZone: "UTC" });

export const monthName = ({ year, month }: Month): string => MONTH_NAME.format(Date.UTC(year, month));

export function monthOf(day: number): Month {
  const date = new Date(day);
  return { year: date.getUTCFullYear(), month: date.getUTCMonth() };
}

export const monthFrom = ({ year, month }: Month, steps: number): Month => monthOf(Date.UTC(year, month + steps));

/** From the Sunday on or before the first. */
export function monthDays({ year, month }: Month): number[] {
  const first = Date.UTC(year, month);
  const start = first - new Date(first).getUTCDay() * DAY_MS;
  return Array.from({ length: CELLS }, (_, place) => start + place * DAY_MS);
}

export const dayKey = (day: number): string => new Date(day).toISOString().slice(0, 10);

/** The day that a date field holds, if it holds one. */
export const parseDay = (text: string): number | undefined =>
  isDay(text) ? Date.parse(`${text}T00:00:00Z`) : undefined;

/** The same day of another month, or that month's last. */
export function dayInMonth(day: number, steps: number): number {
  const { year, month } = monthFrom(monthOf(day), steps);
  return Date.UTC(
    year,
    month,
    Math.min(new Date(day).getUTCDate(), new Date(Date.UTC(year, month + 1, 0)).getUTCDate()),
  );
}

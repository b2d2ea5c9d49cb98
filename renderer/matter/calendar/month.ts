/** The days of a month as a calendar shows them. A day is the UTC midnight of its date, as everywhere in the calendar. */
import { DAY_MS } from "../../../shared/day-ms";

export type Month = { year: number; month: number };

const CELLS = 42; // six weeks hold every month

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

/** The day that a date field holds. */
export function parseDay(text: string): number | undefined {
  const [, year, month, day] = /^(\d{4})-(\d\d)-(\d\d)$/.exec(text) ?? [];
  return year && month && day ? Date.UTC(Number(year), Number(month) - 1, Number(day)) : undefined;
}

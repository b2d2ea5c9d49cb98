/** The user's own days. Events have a date and a clock time without a zone; tasks are due at a moment. */
import { localDayOfCalendarDay, startOfLocalDay, startOfTodayUtc } from "../kit";

/** An entry of the week: a task, or an event of the calendar. */
export type Entry = { startAt: number; isTask: boolean };

export const dayOf = ({ startAt, isTask }: Entry): number =>
  isTask ? startOfLocalDay(startAt) : localDayOfCalendarDay(startAt);

/** The local midnight that many days on; a day can have 23 or 25 hours. */
export function addDays(time: number, days: number): number {
  const date = new Date(time);
  return new Date(date.getFullYear(), date.getMonth(), date.getDate() + days).getTime();
}

export const mondayOf = (time: number): number => addDays(time, -((new Date(time).getDay() + 6) % 7));

/** What the backend has to know of the user's own days. */
export function homeDays(midnight: number) {
  const monday = mondayOf(midnight);
  return { today: startOfTodayUtc(midnight), monday, midnight, nextMonday: addDays(monday, 7) };
}

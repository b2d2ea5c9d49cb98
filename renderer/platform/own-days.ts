/**
 * On which day and at what time a task or event stands for the user. Events have no time zone; tasks are due at a
 * moment.
 */
import { localDayOfCalendarDay, startOfLocalDay, startOfTodayUtc } from "../kit";

/** An entry of the week: a task, or an event of the calendar. */
export type Entry = { startAt: number; isTask: boolean };

export const dayOf = ({ startAt, isTask }: Entry): number =>
  isTask ? startOfLocalDay(startAt) : localDayOfCalendarDay(startAt);

/** What the day holds, by the clock that each entry shows: what is due at eight stands before the hearing at ten. */
export const entriesOn = <Shown extends Entry>(day: number, entries: readonly Shown[]): Shown[] =>
  entries.filter((entry) => dayOf(entry) === day).sort((a, b) => minuteOf(a) - minuteOf(b));

/** The time that an entry shows. Whatever only has a date shows none: an event stands at midnight then, a task at noon. */
export function clockOf({ startAt, isTask }: Entry): { hour: number; minute: number } | undefined {
  const date = new Date(startAt);
  const [hour, minute] = isTask ? [date.getHours(), date.getMinutes()] : [date.getUTCHours(), date.getUTCMinutes()];
  const isWholeDay = minute === 0 && (hour === 0 || (isTask && hour === 12));
  return isWholeDay ? undefined : { hour, minute };
}

function minuteOf(entry: Entry): number {
  const { hour, minute } = clockOf(entry) ?? { hour: 0, minute: 0 };
  return hour * 60 + minute;
}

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

/** When the recurring calls of `crons.ts` come due next. All times are UTC. */
import { Cron } from "croner";

/**
 * The position is the weekday's number in a cron pattern, with Sunday as 0, so the order must
 * stay.
 */
const WEEKDAYS = ["sunday", "monday", "tuesday", "wednesday", "thursday", "friday", "saturday"];

export type Schedule =
  | { type: "interval"; seconds?: number; minutes?: number; hours?: number }
  | { type: "hourly"; minuteUTC?: number }
  | { type: "daily"; hourUTC: number; minuteUTC?: number }
  | { type: "weekly"; dayOfWeek: string; hourUTC: number; minuteUTC?: number }
  | { type: "monthly"; day: number; hourUTC: number; minuteUTC?: number }
  | { type: "cron"; cron: string };

export function nextTime(schedule: Schedule, after: number): number {
  if (schedule.type === "interval") {
    const { hours = 0, minutes = 0, seconds = 0 } = schedule;
    // Counts from `after`, not from the full hour: 1 hour and 30 minutes add 5,400,000 ms.
    return after + ((hours * 60 + minutes) * 60 + seconds) * 1000;
  }
  const pattern = toPattern(schedule);
  const next = new Cron(pattern, { timezone: "UTC" }).nextRun(new Date(after));
  // A pattern can be well formed and still match no date, such as "0 0 30 2 *" for the 30th of
  // February.
  if (!next) throw new Error(`The recurring time "${pattern}" never comes.`);
  return next.getTime();
}

/**
 * A weekly schedule for "monday" at hour 9 without a minute becomes "0 9 * * 1".
 */
function toPattern(schedule: Exclude<Schedule, { type: "interval" }>): string {
  if (schedule.type === "cron") return schedule.cron;
  const minute = schedule.minuteUTC ?? 0;
  switch (schedule.type) {
    case "hourly":
      return `${minute} * * * *`;
    case "daily":
      return `${minute} ${schedule.hourUTC} * * *`;
    case "weekly":
      return `${minute} ${schedule.hourUTC} * * ${WEEKDAYS.indexOf(schedule.dayOfWeek)}`;
    case "monthly":
      // Months without this day are passed over: day 31 does not come due in April.
      return `${minute} ${schedule.hourUTC} ${schedule.day} * *`;
  }
}

/** How Today greets, and how the home screens write days and times. */
import { addDays, clockOf, type Entry } from "../../platform/own-days";

export const WEEKDAY_ABBR = ["Mon", "Tue", "Wed", "Thu", "Fri", "Sat", "Sun"] as const;

export function greeting(now = new Date()): string {
  if (now.getHours() < 12) return "Good morning";
  return now.getHours() < 17 ? "Good afternoon" : "Good evening";
}

const inUsEnglish = (day: number, options: Intl.DateTimeFormatOptions) =>
  new Date(day).toLocaleDateString("en-US", options).toUpperCase();

export const todayLabel = (now = Date.now()) => ({
  weekday: inUsEnglish(now, { weekday: "long" }),
  date: inUsEnglish(now, { month: "long", day: "numeric", year: "numeric" }),
});

/** "Tuesday"; for a calendar day, which has no time zone. */
export const weekdayOf = (day: number): string =>
  new Date(day).toLocaleDateString("en-US", { weekday: "long", timeZone: "UTC" });

/** "JAN 5 – 11", and with both months where there are two. */
export function weekRange(monday: number): string {
  const sunday = addDays(monday, 6);
  const isOneMonth = new Date(monday).getMonth() === new Date(sunday).getMonth();
  const shortDay = { month: "short", day: "numeric" } as const;
  return `${inUsEnglish(monday, shortDay)} – ${isOneMonth ? new Date(sunday).getDate() : inUsEnglish(sunday, shortDay)}`;
}

/** "9:30", on a clock of twelve hours. */
function timeOf({ hour, minute }: { hour: number; minute: number }): string {
  const minutes = minute === 0 ? "" : `:${String(minute).padStart(2, "0")}`;
  return `${((hour + 11) % 12) + 1}${minutes}`;
}

/** "9:30a" */
export function fmtChipTime(entry: Entry): string {
  const clock = clockOf(entry);
  return clock ? `${timeOf(clock)}${clock.hour < 12 ? "a" : "p"}` : "All day";
}

export function fmtAgendaTime(entry: Entry): { time: string; ampm: string } {
  const clock = clockOf(entry);
  return clock ? { time: timeOf(clock), ampm: clock.hour < 12 ? "AM" : "PM" } : { time: "All", ampm: "day" };
}

/** "9:30 AM–10 AM"; an end without a time would read as a whole day. */
export function agendaSpan({ endAt, ...entry }: Entry & { endAt?: number }): string {
  const words = (at: Entry) => Object.values(fmtAgendaTime(at)).join(" ");
  const end = endAt && endAt > entry.startAt ? { ...entry, startAt: endAt } : undefined;
  return end && clockOf(end) ? `${words(entry)}–${words(end)}` : words(entry);
}

/** Where an entry stands in its matter: the calendar there holds events, and tasks have a page of their own. */
export const placeInMatter = ({ id, matterId, isTask }: { id: string; matterId?: string; isTask: boolean }): string =>
  `/matters/${matterId}?section=${isTask ? "tasks" : `calendar&entry=${id}`}`;

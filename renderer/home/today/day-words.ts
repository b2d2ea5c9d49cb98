/** How Today greets, and how the home screens write days and times. */
import { addDays, type Entry } from "../../platform/own-days";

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

/** "JAN 5 – 11", and with both months where there are two. */
export function weekRange(monday: number): string {
  const sunday = addDays(monday, 6);
  const isOneMonth = new Date(monday).getMonth() === new Date(sunday).getMonth();
  const shortDay = { month: "short", day: "numeric" } as const;
  return `${inUsEnglish(monday, shortDay)} – ${isOneMonth ? new Date(sunday).getDate() : inUsEnglish(sunday, shortDay)}`;
}

function clockOf({ startAt, isTask }: Entry) {
  const date = new Date(startAt);
  const [hour, minute] = isTask ? [date.getHours(), date.getMinutes()] : [date.getUTCHours(), date.getUTCMinutes()];
  if (hour === 0 && minute === 0) return undefined;
  const minutes = minute === 0 ? "" : `:${String(minute).padStart(2, "0")}`;
  return { time: `${((hour + 11) % 12) + 1}${minutes}`, isMorning: hour < 12 };
}

/** "9:30a" */
export function fmtChipTime(entry: Entry): string {
  const clock = clockOf(entry);
  return clock ? `${clock.time}${clock.isMorning ? "a" : "p"}` : "All day";
}

export function fmtAgendaTime(entry: Entry): { time: string; ampm: string } {
  const clock = clockOf(entry);
  return clock ? { time: clock.time, ampm: clock.isMorning ? "AM" : "PM" } : { time: "All", ampm: "day" };
}

/** "9:30 AM–10 AM" */
export function agendaSpan({ endAt, ...entry }: Entry & { endAt?: number }): string {
  const words = (at: Entry) => Object.values(fmtAgendaTime(at)).join(" ");
  return endAt && endAt > entry.startAt ? `${words(entry)}–${words({ ...entry, startAt: endAt })}` : words(entry);
}

/** Where an entry stands in its matter: the calendar there holds events, and tasks have a page of their own. */
export const placeInMatter = ({ matterId, isTask }: { matterId?: string; isTask: boolean }): string =>
  `/matters/${matterId}?section=${isTask ? "tasks" : "calendar"}`;

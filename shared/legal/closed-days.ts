/** The days on which courts are closed: weekends, and the holidays that the federal rules name for counting time. */
import { DAY_MS } from "../day-ms";

const ON_A_DATE: Record<string, string> = {
  "01-01": "New Year's Day",
  "06-19": "Juneteenth",
  "07-04": "Independence Day",
  "11-11": "Veterans Day",
  "12-25": "Christmas Day",
};
/** By month, weekday and which of them in the month. */
const ON_A_WEEKDAY: Record<string, string> = {
  "1 Monday 3": "Martin Luther King Jr.'s Birthday",
  "2 Monday 3": "Washington's Birthday",
  "9 Monday 1": "Labor Day",
  "10 Monday 2": "Columbus Day",
  "11 Thursday 4": "Thanksgiving Day",
};

/** Why courts are closed on this day, such as "a Saturday"; nothing when they are open. */
export function whyClosed(day: string): string | undefined {
  const date = new Date(`${day}T00:00:00Z`);
  const weekday = date.toLocaleDateString("en-US", { weekday: "long", timeZone: "UTC" });
  if (weekday.startsWith("S")) return `a ${weekday}`;
  const [month, dayOfMonth] = [date.getUTCMonth() + 1, date.getUTCDate()];
  if (month === 5 && weekday === "Monday" && dayOfMonth > 24) return "Memorial Day";
  // Of a holiday on a weekend the nearest working day is taken.
  const toWeekend = { Friday: 1, Monday: -1 }[weekday] ?? 0;
  const beside = ON_A_DATE[new Date(date.getTime() + toWeekend * DAY_MS).toISOString().slice(5, 10)];
  return ON_A_DATE[day.slice(5)] ?? beside ?? ON_A_WEEKDAY[`${month} ${weekday} ${Math.ceil(dayOfMonth / 7)}`];
}

/** How dates, times, file sizes, amounts of money and initials are written on every screen. */
import { DAY_MS } from "../../shared/day-ms";

/** Prepared at the first use: to do so for all while the window opens would take nearly as long as the rest of it. */
function inUsEnglish(options: Intl.DateTimeFormatOptions): (time: number) => string {
  let format: Intl.DateTimeFormat | undefined;
  return (time) => {
    format ??= new Intl.DateTimeFormat("en-US", options);
    return format.format(time);
  };
}

const shortDay = inUsEnglish({ month: "short", day: "numeric" });
const shortDate = inUsEnglish({ month: "short", day: "numeric", year: "numeric" });

/** Up to two letters for a face without a picture; "?" when no piece of the name begins with a letter. */
export function initials(name: string): string {
  const pieces = name.split(/[\s@.]+/).filter((piece) => /^\p{L}/u.test(piece));
  const [first, last] = [pieces[0], pieces.at(-1)];
  if (!first || !last) return "?";
  const letters = pieces.length === 1 ? [...first].slice(0, 2) : [[...first][0], [...last][0]];
  return letters.join("").toUpperCase();
}

export function formatSize(bytes: number | undefined): string {
  if (bytes === undefined) return "—";
  if (bytes < 1024) return `${bytes} B`;
  if (bytes < 1024 ** 2) return `${Math.round(bytes / 1024)} KB`;
  return `${(bytes / 1024 ** 2).toFixed(1)} MB`;
}

export function humanBytes(bytes: number): string {
  if (bytes >= 1024 ** 3) return `${(bytes / 1024 ** 3).toFixed(1)} GB`;
  if (bytes >= 1024 ** 2) return `${Math.round(bytes / 1024 ** 2)} MB`;
  return bytes >= 1024 ? `${Math.round(bytes / 1024)} KB` : `${bytes} B`;
}

export const formatUsd = (cents: number): string =>
  `$${(cents / 100).toLocaleString(undefined, { minimumFractionDigits: 2, maximumFractionDigits: 2 })}`;

/** Whole dollars without decimals. */
export function formatUsdShort(cents: number): string {
  const digits = cents % 100 === 0 ? 0 : 2;
  return `$${(cents / 100).toLocaleString("en-US", { minimumFractionDigits: digits, maximumFractionDigits: digits })}`;
}

export const formatDate = (time: number, options: { year?: boolean } = {}): string =>
  options.year ? shortDate(time) : shortDay(time);

/** Tells apart what came on one day. */
export const formatMoment = (time: number): string => `${formatDate(time)} at ${clockStamp(time)}`;

/** "12m ago" and the like; from 30 days on the date. */
export function relativeTime(time: number, now = Date.now()): string {
  const minutes = Math.floor((now - time) / 60_000);
  if (minutes < 1) return "just now";
  if (minutes < 60) return `${minutes}m ago`;
  if (minutes < 24 * 60) return `${Math.floor(minutes / 60)}h ago`;
  const days = Math.floor(minutes / (24 * 60));
  return days < 30 ? `${days}d ago` : formatDate(time);
}

// A calendar day (a deadline, an all-day event) is stored as the UTC midnight of its date, so that it is the same
// day everywhere. An ordinary moment is shown in local time.

export const formatCalendarDay = inUsEnglish({ month: "short", day: "numeric", year: "numeric", timeZone: "UTC" });
/** "Fri, Jan 15, 2027", where somebody checks that it is the right day. */
export const formatWeekday = inUsEnglish({
  weekday: "short",
  month: "short",
  day: "numeric",
  year: "numeric",
  timeZone: "UTC",
});
/** "1/15/2027", as most people type it. */
export const formatInFigures = inUsEnglish({ month: "numeric", day: "numeric", year: "numeric", timeZone: "UTC" });

/** Today's date, as the calendar knows days. */
export function startOfTodayUtc(now = Date.now()): number {
  const today = new Date(now);
  return Date.UTC(today.getFullYear(), today.getMonth(), today.getDate());
}

export const startOfCalendarDay = (day: number): number => Math.floor(day / DAY_MS) * DAY_MS;

export const calendarDaysUntil = (day: number, now = Date.now()): number =>
  Math.round((startOfCalendarDay(day) - startOfTodayUtc(now)) / DAY_MS);

export const startOfLocalDay = (time: number): number => new Date(time).setHours(0, 0, 0, 0);

/** The local midnight of a calendar day, to sort it among ordinary moments. */
export function localDayOfCalendarDay(day: number): number {
  const date = new Date(day);
  return new Date(date.getUTCFullYear(), date.getUTCMonth(), date.getUTCDate()).getTime();
}

export function fullStamp(time: number): string {
  const date = new Date(time).toLocaleDateString(undefined, { month: "short", day: "numeric", year: "numeric" });
  const clock = new Date(time).toLocaleTimeString(undefined, { hour: "numeric", minute: "2-digit", second: "2-digit" });
  return `${date} · ${clock}`;
}

export const clockStamp = (time: number): string =>
  new Date(time).toLocaleTimeString(undefined, { hour: "numeric", minute: "2-digit" });

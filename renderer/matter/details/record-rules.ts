/** Which of a matter's dates come next, and when its limitation date counts as near. */
import { isUnconfirmed } from "../../../shared/matters/is-unconfirmed";
import { counted } from "../../../shared/text/counted";
import { calendarDaysUntil, formatCalendarDay, startOfTodayUtc } from "../../kit";
import { type CalendarEvent, isMissed, openLimitation } from "../../platform/matter/calendar-events";

const NEAR_DAYS = 30;

/** What is open from today on, the next first, behind the deadlines that were missed. */
export const openDates = (events: readonly CalendarEvent[], now = Date.now()): CalendarEvent[] =>
  events.filter((event) => isMissed(event, now) || (!event.closed && event.startAt >= startOfTodayUtc(now)));

export type Limitation = { text: string; state?: "near" | "passed" };

export function limitationOf(events: readonly CalendarEvent[], now = Date.now()): Limitation | undefined {
  const event = openLimitation(events);
  if (!event) return undefined;
  const days = calendarDaysUntil(event.startAt, now);
  const distance = days === 0 ? "today" : days < 0 ? `passed ${counted(-days, "day")} ago` : counted(days, "day");
  const state = days < 0 ? "passed" : days <= NEAR_DAYS ? "near" : undefined;
  const doubt = isUnconfirmed(event) ? " · unconfirmed" : "";
  return { text: `${formatCalendarDay(event.startAt)} · ${distance}${doubt}`, state };
}

/** What a court and a state are called together. A state alone is no court: nobody sues over an acquisition. */
export function placeLabel(hasForum: boolean, court: string | undefined, state: string | undefined): string {
  if (court) return "Court";
  if (!hasForum) return "Governing law";
  return state ? "Jurisdiction" : "Court";
}

/** Who leads a matter, which of its dates come next, and when its limitation date counts as near. */
import type { FunctionReturnType } from "convex/server";
import type { api as backend } from "../../../backend/_generated/api";
import { counted } from "../../../shared/counted";
import { calendarDaysUntil, formatCalendarDay, startOfTodayUtc } from "../../kit";
import type { CalendarEvent } from "../../platform/calendar-events";

const NEAR_DAYS = 30;

/** From today on, the next first. */
export const upcomingEvents = (events: readonly CalendarEvent[], now = Date.now()): CalendarEvent[] =>
  events.filter(({ startAt }) => startAt >= startOfTodayUtc(now)).sort((a, b) => a.startAt - b.startAt);

export type Limitation = { text: string; isNear: boolean };

export function limitationOf(upcoming: readonly CalendarEvent[], now = Date.now()): Limitation | undefined {
  const event = upcoming.find(({ eventType }) => eventType === "statute_of_limitations");
  if (!event) return undefined;
  const days = calendarDaysUntil(event.startAt, now);
  const distance = days === 0 ? "today" : counted(days, "day");
  return { text: `${formatCalendarDay(event.startAt)} · ${distance}`, isNear: days <= NEAR_DAYS };
}

type TeamMember = FunctionReturnType<typeof backend.matterTeam.list>[number];

export function leadOf(team: readonly TeamMember[]): string | undefined {
  const lead = team.find(({ user, role }) => user && role === "lead_attorney");
  if (!lead?.user) return undefined;
  const { firstName, lastName, email } = lead.user;
  return [firstName, lastName].filter(Boolean).join(" ") || email;
}

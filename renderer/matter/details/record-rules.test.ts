import { expect, test } from "vitest";
import type { CalendarEvent } from "../../platform/calendar-events";
import { limitationOf, upcomingEvents } from "./record-rules";

const NOW = new Date(2027, 2, 8, 21).getTime(); // in the evening, when the day is over in UTC for some
const event = (day: number, eventType: CalendarEvent["eventType"] = "statute_of_limitations") =>
  ({ startAt: Date.UTC(2027, 2, day), eventType }) as CalendarEvent;

test.each([
  [8, "Mar 8, 2027 · today", true],
  [9, "Mar 9, 2027 · 1 day", true],
  [38, "Apr 7, 2027 · 30 days", true],
  [39, "Apr 8, 2027 · 31 days", false],
])("a limitation date on March %i reads %s", (day, text, isNear) => {
  const upcoming = upcomingEvents([event(day), event(1), event(8, "hearing")], NOW);
  expect(limitationOf(upcoming, NOW)).toEqual({ text, isNear });
});

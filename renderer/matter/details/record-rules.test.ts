/*
 * Pins how a matter's dates are chosen and worded, and what its court and state are called. The
 * date cases all measure from one fixed evening, while events start at midnight UTC, so the
 * expected counts hold by calendar day and not by hours gone by.
 */
import { expect, test } from "vitest";
import type { CalendarEvent } from "../../platform/matter/calendar-events";
import { limitationOf, openDates, placeLabel } from "./record-rules";

const NOW = new Date(2027, 2, 8, 21).getTime(); // in the evening, when the day is over in UTC for some
/**
 * Days past 31 run on into April: 39 becomes April 8.
 */
const event = (day: number, eventType: CalendarEvent["eventType"] = "statute_of_limitations") =>
  ({ startAt: Date.UTC(2027, 2, day), eventType }) as CalendarEvent;

test.each([
  [8, "Mar 8, 2027 · today", "near"],
  [9, "Mar 9, 2027 · 1 day", "near"],
  [38, "Apr 7, 2027 · 30 days", "near"],
  [39, "Apr 8, 2027 · 31 days", undefined],
  [6, "Mar 6, 2027 · passed 2 days ago", "passed"],
])("a limitation date on March %i reads %s", (day, text, state) => {
  // The closed date on March 1 and the hearing on March 5 come before most of the tested days, and
  // must be passed over.
  const done = { ...event(1), closed: "done" as const };
  expect(limitationOf([done, event(5, "hearing"), event(day), event(60)], NOW)).toEqual({ text, state });
});

test("a limitation date that nobody has checked says so", () => {
  const proposed = { ...event(39), source: "ai_generated" } as CalendarEvent;
  expect(limitationOf([proposed], NOW)?.text).toBe("Apr 8, 2027 · 31 days · unconfirmed");
  expect(limitationOf([{ ...proposed, confirmedAt: NOW }], NOW)?.text).toBe("Apr 8, 2027 · 31 days");
});

test("what is open begins today, and with the deadlines that were missed", () => {
  // The hearing on the 7th is over and drops out, while the missed limitation date on the 6th
  // stays.
  const met = { ...event(5), closed: "done" as const };
  const events = [met, event(6), event(7, "hearing"), event(8, "hearing"), event(9)];
  expect(openDates(events, NOW).map(({ startAt }) => new Date(startAt).getUTCDate())).toEqual([6, 8, 9]);
});

test.each([
  [true, "S.D.N.Y.", "New York", "Court"],
  [true, undefined, "New York", "Jurisdiction"],
  [true, undefined, undefined, "Court"],
  [false, undefined, "New York", "Governing law"],
])("with a forum %s, the court %s and the state %s are called %s", (hasForum, court, state, label) =>
  expect(placeLabel(hasForum, court, state)).toBe(label),
);

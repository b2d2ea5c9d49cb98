/*
 * Runs only the tool's validate step, so nothing is proposed and the stub's count plays no part.
 */
import { expect, test } from "vitest";
import { createProposeCalendarEventsTool } from "./propose-calendar-events";

test("no hearing or deadline goes on a day on which courts are closed, unless the reason is told", () => {
  const tool = createProposeCalendarEventsTool({ propose: async () => ({ created: 1 }), reportCaught: () => {} });
  const check = (eventType: string, date: string, caveat?: string) =>
    tool.validate({ events: [{ title: "Reply due", eventType, date, caveat }] }, {} as never);
  expect(check("filing_deadline", "2027-01-18")).toMatchObject({
    valid: false,
    message: expect.stringMatching("2027-01-18 .Martin"),
  });
  // Each passes by another way: an open day, a caveat given, a type that isn't checked (a
  // Saturday), and month 13, which is no day to look up.
  for (const fine of [
    check("filing_deadline", "2027-01-19"),
    check("filing_deadline", "2027-01-18", "The order names this day."),
    check("deposition", "2027-02-13"),
    check("hearing", "2027-13-01"),
  ])
    expect(fine).toEqual({ valid: true });
});

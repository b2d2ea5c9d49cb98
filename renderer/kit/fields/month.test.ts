/*
 * Pins down the calendar's date arithmetic as ISO day texts: the grid of 42 days, the strict
 * reading of a field's text, and steps between months.
 */
import { expect, test } from "vitest";
import { dayInMonth, dayKey, monthDays, monthFrom, parseDay } from "./month";

test.each([
  [{ year: 2026, month: 1 }, "2026-02-01", "2026-03-14"], // the first is a Sunday
  [{ year: 2027, month: 0 }, "2026-12-27", "2027-02-06"],
  [monthFrom({ year: 2026, month: 11 }, 1), "2026-12-27", "2027-02-06"],
  [monthFrom({ year: 2026, month: 0 }, -1), "2025-11-30", "2026-01-10"],
])("the six weeks of %j go from %s to %s", (month, first, last) => {
  const days = monthDays(month);
  expect([days.length, dayKey(days[0] ?? 0), dayKey(days.at(-1) ?? 0)]).toEqual([42, first, last]);
});

test.each([
  ["2026-03-05", Date.UTC(2026, 2, 5)],
  ["2026-3-5", undefined],
  ["2026-02-30", undefined],
  ["", undefined],
])("the field's text %j is a day or none", (text, day) => expect(parseDay(text)).toBe(day));

// The day is cut to the length of the month it lands in: 31 January plus one month gives 28
// February in 2027.
test.each([
  ["2027-01-31", 1, "2027-02-28"],
  ["2027-01-31", -1, "2026-12-31"],
  ["2028-02-29", -12, "2027-02-28"],
])("from %s by %i months it is %s", (day, steps, there) =>
  expect(dayKey(dayInMonth(parseDay(day) ?? 0, steps))).toBe(there),
);

/*
 * Pins the reason `whyClosed` gives for single dates, open ones included.
 */
import { expect, test } from "vitest";
import { whyClosed } from "./closed-days";

// 4 July 2027 is a Sunday, so Monday the 5th takes its name; 1 January 2028 is a Saturday, so
// Friday 2027-12-31 does.
test.each([
  ["2027-01-18", "Martin Luther King Jr.'s Birthday"],
  ["2027-01-11", undefined],
  ["2027-02-13", "a Saturday"],
  ["2027-02-15", "Washington's Birthday"],
  ["2027-05-24", undefined],
  ["2027-05-31", "Memorial Day"],
  ["2027-09-06", "Labor Day"],
  ["2027-10-11", "Columbus Day"],
  ["2027-11-25", "Thanksgiving Day"],
  ["2026-12-25", "Christmas Day"],
  ["2027-07-05", "Independence Day"],
  ["2027-12-31", "New Year's Day"],
  ["2027-07-02", undefined],
])("courts are closed on %s for %s", (day, why) => expect(whyClosed(day)).toBe(why));

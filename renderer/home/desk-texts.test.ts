/*
 * Pins the limits for a chat's title and for its age group.
 */
import { expect, test } from "vitest";
import { researchGroupOf, titleFromMessage } from "./desk-texts";

test("a long question is cut for the chat's name", () =>
  expect([60, 61].map((length) => titleFromMessage("x".repeat(length)).length)).toEqual([60, 61]));

test("yesterday evening is no longer today, and a week ago is earlier", () => {
  // At half past midnight, one hour back is already the day before, so it counts as "week".
  const night = new Date(2026, 2, 9, 0, 30).getTime();
  expect([0, 3_600_000, 7 * 86_400_000].map((ago) => researchGroupOf(night - ago, night))).toEqual([
    "today",
    "week",
    "earlier",
  ]);
});

/*
 * Checks the words and the edge colour that deadlineDate gives for late, past, present and coming
 * dates, all against one fixed moment.
 */
import { expect, test } from "vitest";
import { deadlineDate } from "./deadline-label";

// Late in the evening, when it is tomorrow already east of here.
const now = new Date(2027, 2, 9, 23, 30).getTime();

// The fourth row lies 365 days back, beyond the 180 after which the day is written with its year.
test.each([
  [Date.UTC(2027, 2, 9), false, "TODAY", "Mar 9", "today", "soon"],
  [Date.UTC(2027, 2, 8), true, "OVERDUE", "Mar 8", "1 day late", "late"],
  [Date.UTC(2027, 1, 27), true, "OVERDUE", "Feb 27", "10 days late", "late"],
  [Date.UTC(2026, 2, 9), true, "OVERDUE", "Mar 9, 2026", "365 days late", "late"],
  [Date.UTC(2027, 2, 7, 9), false, "MAR 7", "Mar 7, 9:00 AM", "2 days ago", undefined],
  [Date.UTC(2027, 2, 10), false, "TOMORROW", "Mar 10", "in 1 day", "soon"],
  // The clocks change in between.
  [Date.UTC(2027, 2, 21, 15, 30), false, "MAR 21", "Mar 21, 3:30 PM", "in 12 days", undefined],
])("%s, overdue %s: %s", (startAt, isOverdue, tag, day, count, edge) => {
  // Of the look only the edge is compared; dates without colours give undefined.
  const { look, ...words } = deadlineDate(startAt, isOverdue, now);
  expect({ ...words, edge: look?.edge }).toMatchObject({ tag, day, count, edge });
});

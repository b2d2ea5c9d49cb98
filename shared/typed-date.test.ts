/*
 * Reads typed dates with readDate against one fixed day and compares the day, or the refusal, with
 * what is expected. The rows of the large table are read twice, as a past date and as a deadline,
 * because a short or missing year is completed differently in each case. The other tests hold the
 * wording of refusals and the rule for births.
 */
import { expect, test } from "vitest";
import { readDate } from "./typed-date";

/**
 * Handed to readDate in place of the clock's day, so the results stay the same whenever the tests
 * run.
 */
const TODAY = "2027-01-20";

// Columns are the typed text, the past reading and the deadline. "1-15" is over by January 20, so
// the deadline moves to 2028 while the past date stays in 2027. "12/1/27" is still to come in
// 2027, so the past reading falls to 1927, which is before 2027 - 90 = 1937 and is refused.
test.each([
  // The year is there.
  ["1/15/2027", "2027-01-15", "2027-01-15"],
  ["01/05/2027", "2027-01-05", "2027-01-05"],
  ["1-15-2027", "2027-01-15", "2027-01-15"],
  ["1.15.2027", "2027-01-15", "2027-01-15"],
  ["2027-01-15", "2027-01-15", "2027-01-15"],
  ["2027/1/5", "2027-01-05", "2027-01-05"],
  ["01152027", "2027-01-15", "2027-01-15"],
  ["20270115", "2027-01-15", "2027-01-15"],
  ["Jan 15, 2027", "2027-01-15", "2027-01-15"],
  ["  january 15th 2027. ", "2027-01-15", "2027-01-15"],
  ["Sept. 3, 2026", "2026-09-03", "2026-09-03"],
  ["15 Jan 2027", "2027-01-15", "2027-01-15"],
  ["15-JAN-2027", "2027-01-15", "2027-01-15"],
  ["the 3rd of May", "refused", "refused"],
  ["3rd of May, 2026", "2026-05-03", "2026-05-03"],
  ["Friday, January 15, 2027", "2027-01-15", "2027-01-15"],
  ["Fri, Jan 15, 2027", "2027-01-15", "2027-01-15"],
  ["1\u201315\u20132027", "2027-01-15", "2027-01-15"],
  ["1\u00a015\u00a02027", "2027-01-15", "2027-01-15"],
  ["2/29/2028", "2028-02-29", "2028-02-29"],
  // It is short or missing: births lie in the past, deadlines ahead.
  ["1/15/45", "1945-01-15", "2045-01-15"],
  ["12/1/27", "refused", "2027-12-01"],
  ["1/15/27", "2027-01-15", "2027-01-15"],
  ["011527", "2027-01-15", "2027-01-15"],
  ["Jan 15 ’26", "2026-01-15", "2026-01-15"],
  ["3/1/98", "1998-03-01", "1998-03-01"],
  ["1-15", "2027-01-15", "2028-01-15"],
  ["1/20", "2027-01-20", "2027-01-20"],
  ["Jan 27", "2026-01-27", "2027-01-27"],
  ["12/1", "2026-12-01", "2027-12-01"],
  // None of these is a day for sure.
  ["15/1/2027", "refused", "refused"],
  ["2/30/2027", "refused", "refused"],
  ["2/29", "refused", "refused"],
  ["4/31/27", "refused", "refused"],
  ["0/5/2027", "refused", "refused"],
  ["1/0/2027", "refused", "refused"],
  ["1/15/202", "refused", "refused"],
  ["1/15/20277", "refused", "refused"],
  ["1/15/0207", "refused", "refused"],
  ["Jan 2027", "refused", "refused"],
  ["Monday, January 15, 2027", "refused", "refused"],
  ["1/15/2027 or later", "refused", "refused"],
  ["next week", "refused", "refused"],
  ["15", "refused", "refused"],
  ["", "empty", "empty"],
])("%j is the birth date %s and the deadline %s", (typed, past, ahead) => {
  const read = (lies: "past" | "ahead") => {
    const reading = readDate(typed, lies, TODAY);
    // Blank text gives no reading at all, which has to stay distinct from a refusal.
    return reading ? (reading.day ?? (reading.problem && "refused")) : "empty";
  };
  expect([read("past"), read("ahead")]).toEqual([past, ahead]);
});

test.each([
  ["15/1/2027", "There is no month 15. Write the month first, like 1/15/2027."],
  ["2/30/2027", "February 2027 has 28 days."],
  ["Mon, Jan 15, 2027", "January 15, 2027 is a Friday, not a Monday."],
])("%s is refused with its reason", (typed, problem) => expect(readDate(typed, "ahead", TODAY)).toEqual({ problem }));

test("nobody is born in the future", () => {
  expect(readDate("1/21/2027", "birth", TODAY)).toEqual({
    problem: "January 21, 2027 is still ahead, so nobody was born on it.",
  });
  // Today itself is accepted; only a later day counts as the future.
  expect(readDate("1/20/2027", "birth", TODAY)).toEqual({ day: "2027-01-20" });
  expect(readDate("1/21/45", "birth", TODAY)).toEqual({ day: "1945-01-21" });
  // People of 99 have lawyers, but no accident is so old.
  expect(readDate("12/1/27", "birth", TODAY)).toEqual({ day: "1927-12-01" });
  // The same text passes as a birth above, since the limit of 90 years holds for "past" alone.
  expect(readDate("12/1/27", "past", TODAY)).toEqual({
    problem: "December 1, 2027 is still ahead. If you mean 1927, write it out.",
  });
});

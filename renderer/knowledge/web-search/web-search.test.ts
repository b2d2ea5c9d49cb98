/*
 * Checks the short marks made from host names, the way result dates are shortened, and the tally
 * behind the result filters. Both tables feed plain strings to pure functions, so no case depends
 * on another.
 */
import { expect, test } from "vitest";
import { tallyOf } from "./detail/result-filters";
import { hostMark, shortDate } from "./site-and-date";

test.each([
  ["harborgazette.com", "HA"],
  ["www.abc.co.uk", "ABC"],
  ["news.abc.com.au", "ABC"],
  ["data.springfield.gov", "SP"],
  ["co.uk", "CO"],
  ["my-site.org", "MY"],
  ["localhost", "LO"],
  ["www.", "·"],
  ["...", "·"],
])("the host %s is marked %s", (host, mark) => expect(hostMark(host)).toBe(mark));

test.each([
  ["2024-03-05", "Mar 5, 2024"],
  [" 3 days ago ", "3 days ago"],
  ["sometime around the spring of", "sometime around the spri"],
])("the date %j reads %j", (text, date) => expect(shortDate(text)).toBe(date));

test("a failed page still waits for a decision", () => {
  // `new`, `ready` and `failed` make up the 3 to review. The failed page is also counted under
  // `failed`, so the groups add up to 6 while `all` is 5.
  const results = (["new", "ready", "failed", "accepted", "rejected"] as const).map((state) => ({ state }));
  expect(tallyOf(results)).toEqual({ review: 3, accepted: 1, rejected: 1, failed: 1, all: 5 });
});

/*
 * Pins down by example how text from web pages is shortened for display and how results are
 * tallied. The cases are mostly edge cases: nested escapes, invalid character codes, hosts without
 * a usable name.
 */
import { expect, test } from "vitest";
import { hostMark, plainText, shortDate } from "./page-text";
import { tallyOf } from "./search-words";

// Entities are decoded once, so a doubly escaped tag comes out singly escaped.
test.each([
  ["<b>Roof</b> leaks &amp; <script>alert(1)</script>more", "Roof leaks & alert(1)more"],
  ["&amp;lt;b&amp;gt;", "&lt;b&gt;"],
  ["&lt;b&gt; 1 < 2", "<b> 1 < 2"],
  ["a&#0;b&#x110000;c&#65;&#X42;", "abcAB"],
  ["  &nbsp; two \u00a0\n words ", "two words"],
])("%j reads %j", (html, text) => expect(plainText(html)).toBe(text));

// A three-letter name is kept whole, others give two letters.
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

// Text that isn't an ISO date is trimmed and cut at 24 characters.
test.each([
  ["2024-03-05", "Mar 5, 2024"],
  [" 3 days ago ", "3 days ago"],
  ["sometime around the spring of", "sometime around the spri"],
])("the date %j reads %j", (text, date) => expect(shortDate(text)).toBe(date));

// The failed page counts under both review and failed, so the parts add up to six for five
// results.
test("a failed page still waits for a decision", () => {
  const results = (["new", "ready", "failed", "accepted", "rejected"] as const).map((state) => ({ state }));
  expect(tallyOf(results)).toEqual({ review: 3, accepted: 1, rejected: 1, failed: 1, all: 5 });
});

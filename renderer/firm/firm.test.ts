/*
 * Pins down the small pure functions behind the firm's settings and its usage pages: practice
 * areas, shares, labels, billing periods and the printed statement. Each test passes fixed input,
 * and those on periods hand in their own "now", so that the results do not depend on the day of
 * the run.
 */
import { expect, test } from "vitest";
import { periodBounds } from "../../shared/billing-period";
import { periodLabel } from "./billing/period";
import { statementHtml } from "./billing/statement-html";
import { featureLabel, formatCategory, formatShare, memberLabel } from "./billing/usage-words";
import { haveSameEntries, normalizePracticeAreas } from "./firm-details";

test("older practice areas become today's, each once", () => {
  const stored = normalizePracticeAreas(["family_law", "family", "contract"]);
  expect(stored).toEqual(["family", "transactional"]);
  expect(haveSameEntries(stored, ["transactional", "family"])).toBe(true);
  // Both lists hold the same distinct texts, so a comparison by sets would wrongly call them
  // equal.
  expect(haveSameEntries(["a", "a", "b"], ["a", "b", "b"])).toBe(false);
});

// Near the ends, rounding must not claim nothing or everything: 1 of 200 is 0.5%, and 995 of 1000
// is 99.5%, which would round to 100%.
test.each([
  [1, 3, "33%"],
  [1, 200, "<1%"],
  [99, 100, "99%"],
  [995, 1000, ">99%"],
  [3, 2, "150%"],
  [0, 5, "—"],
  [5, 0, "—"],
])("%d of %d is %s", (part, whole, share) => expect(formatShare(part, whole)).toBe(share));

test("what has no name of its own still reads like one", () => {
  expect(formatCategory("legal_research")).toBe("Legal research");
  expect(featureLabel("Legal_research")).toBe("Legal research");
  expect(memberLabel({ userId: "u1", name: "", email: "a@firm.example" })).toBe("a@firm.example");
});

// Periods begin on the 15th, so January 10 still belongs to the one that began in December of the
// year before.
test.each([
  ["2025-01-20T12:00Z", "this", "2025-01-15", "2025-01-20"],
  ["2025-01-10T12:00Z", "this", "2024-12-15", "2025-01-10"],
  ["2025-01-10T12:00Z", "previous", "2024-11-15", "2024-12-14"],
] as const)("at %s, %s period runs from %s to %s", (now, period, since, until) => {
  const bounds = periodBounds(15, period, Date.parse(now));
  const days = [bounds.sinceMs, bounds.untilMs].map((time) => new Date(time).toISOString().slice(0, 10));
  expect(days).toEqual([since, until]);
});

test("a period that still runs is named up to today", () => {
  const { sinceMs, untilMs } = periodBounds(15, "this", Date.parse("2025-01-10T23:30Z"));
  // 1e9 ms is about eleven and a half days, so the end passed in lies well after now, yet the
  // label must stop at January 10.
  expect(periodLabel(sinceMs, untilMs + 1e9, Date.parse("2025-01-10T23:30Z"))).toBe("Dec 15 – Jan 10, 2025");
});

test("a printed statement holds each matter and the total, and names stay text", () => {
  const html = statementHtml({
    firmName: "Cole & Hale",
    clientName: "<b>Ada</b>",
    period: "Dec 1 – Dec 31, 2026",
    matters: [{ matterId: "m1", name: "Ada <script>", sellingCents: 120_050 }],
    totalCents: 120_050,
  });
  expect(html).toContain("<p>Cole &amp; Hale</p>");
  // Once in the row of the only matter and once as the total.
  expect(html.match(/\$1,200\.50/g)).toHaveLength(2);
  expect(html).not.toMatch(/<b>|<script/);
});

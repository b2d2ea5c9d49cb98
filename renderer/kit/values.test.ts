/*
 * Checks the kit's plain helpers against fixed inputs and expected outputs: names, phone numbers,
 * sizes, money, times, sorting, tooltip placement and search. Nothing is rendered, and the current
 * time and the window's size are handed in as ordinary values. The tables are the clearest record
 * of the edge cases, so a changed expectation here is a change in what people see.
 */
import { expect, test } from "vitest";
import { formatPhone, formatPhoneInput } from "./fields/phone";
import { calendarDaysUntil, formatSize, formatUsdShort, initials, relativeTime } from "./format";
import { placePointerTip, placeTip } from "./layers/tooltips";
import { matchesAllTerms, searchRows } from "./lists/search";
import { sortByColumn } from "./lists/sort";

// One word gives its first two letters, and an email address counts as one word. A last part that
// begins with a digit is passed over, so "Ana Ruiz 3rd" ends on R; without a letter the result is
// "?".
test.each([
  ["Dana Whitfield", "DW"],
  ["dana", "DA"],
  ["dana@mercer.example", "DE"],
  ["Ana Ruiz 3rd", "AR"],
  [" 42 ", "?"],
])("initials of %s are %s", (name, letters) => expect(initials(name)).toBe(letters));

// Ten digits, or eleven that begin with 1, take the +1 form. Other numbers keep their own
// grouping, and only surplus spaces go.
test.each([
  ["(555) 123-4567", "+1 (555) 123-4567"],
  ["1 555 123 4567 ext. 89", "+1 (555) 123-4567 x89"],
  ["+44 20 7946 0958 x7", "+44 20 7946 0958 x7"],
  ["555  1234", "555 1234"],
  ["  ", ""],
])("the phone number %s reads %s", (stored, shown) => expect(formatPhone(stored)).toBe(shown));

// A half-typed number is already grouped, and an eleventh digit after +1 is dropped. The "x" stays
// only once the number is complete. In the last row a 4 was typed before the prefix: the prefix's
// 1 is not counted, and 4 155 123 456 regroups as 415 512 3456.
test.each([
  ["5", "+1 (5"],
  ["15551", "+1 (555) 1"],
  ["+1 (555) 123-45678", "+1 (555) 123-4567"],
  ["+1", "+1"],
  ["+44 2", "+44 2"],
  ["5551234567 x", "+1 (555) 123-4567 x"],
  ["+1 (555) x", "+1 (555"],
  ["4+1 (155) 123-456", "+1 (415) 512-3456"],
])("typing %s shows %s", (typed, shown) => expect(formatPhoneInput(typed)).toBe(shown));

test("sizes and money", () => {
  // Kilobytes are rounded to whole ones, so 1536 bytes (1.5 KB) read as 2 KB, while megabytes keep
  // one decimal.
  expect([0, 1023, 1536, 1_048_576, undefined].map(formatSize)).toEqual(["0 B", "1023 B", "2 KB", "1.0 MB", "—"]);
  // Amounts are in cents, and the cents are left out when they are zero.
  expect([0, 5, 150_000, 150_050].map(formatUsdShort)).toEqual(["$0", "$0.05", "$1,500", "$1,500.50"]);
});

test("times", () => {
  const now = Date.UTC(2026, 2, 31, 12);
  const ago = (minutes: number) => relativeTime(now - minutes * 60_000, now);
  // Units are rounded down: 1439 minutes are 23h 59m and still read "23h ago".
  expect([0.5, 59, 60, 1439, 1440].map(ago)).toEqual(["just now", "59m ago", "1h ago", "23h ago", "1d ago"]);
  // This is local time, while the day it is compared with is midnight UTC. Calendar days are
  // counted, not hours, so 23:30 on the 9th is still 0 days from the 9th.
  const lateEvening = new Date(2026, 2, 9, 23, 30).getTime();
  expect(calendarDaysUntil(Date.UTC(2026, 2, 9), lateEvening)).toBe(0);
  expect(calendarDaysUntil(Date.UTC(2026, 2, 19), lateEvening)).toBe(10);
});

test("rows without a value come last in both directions, and a tie keeps its own order", () => {
  const rows = [
    { v: 2, n: "b" },
    { v: undefined, n: "x" },
    { v: 1, n: "c" },
    { v: 2, n: "a" },
  ];
  const order = (dir: "asc" | "desc") =>
    sortByColumn(
      rows,
      { key: "v", dir },
      (row) => row.v,
      (a, b) => a.n.localeCompare(b.n),
    ).map((row) => row.n);
  // Only the comparison of values turns round with the direction: "a" stays before "b" both times,
  // and "x" stays last.
  expect([order("asc"), order("desc")]).toEqual([
    ["c", "a", "b", "x"],
    ["a", "b", "c", "x"],
  ]);
});

test("tips stay in the window", () => {
  const viewport = { width: 400, height: 300 };
  const tip = { width: 100, height: 20 };
  // The tip is 100 by 20 and keeps 8 from the window's edges. Above an anchor at 100 it sits at
  // 100 - 20 - 6 = 74. At 2 there is no room above, so it goes below, to 2 + 20 + 6 = 28. An
  // anchor 296 high leaves room on neither side, and the tip is held at 8.
  const at = (top: number, height = 20) => placeTip({ left: 0, top, width: 20, height }, tip, viewport);
  expect(at(100)).toEqual({ left: 8, top: 74, side: "above" });
  expect(at(2)).toEqual({ left: 8, top: 28, side: "below" });
  expect(at(2, 296)).toEqual({ left: 8, top: 8, side: "above" });
  expect(placePointerTip({ x: 390, y: 10 }, tip, viewport)).toEqual({ left: 292, top: 32 });
  // A tip wider than the window keeps its left edge at 8, so that its beginning can be read.
  expect(placeTip({ left: 0, top: 100, width: 20, height: 20 }, { width: 600, height: 20 }, viewport).left).toBe(8);
});

test("a search finds what holds all of its words, in whatever place", () => {
  const document = ["Lease – Köhler.pdf", undefined, "Exhibits/2026"];
  // Case, accents and the kind of dash make no difference, and the words may lie in different
  // fields. A blank query matches everything; one missing word, here 2025, is enough to fail.
  expect(
    ["lease EXHIBITS", "lease - kohler", "  ", "lease 2025"].map((query) => matchesAllTerms(query, document)),
  ).toEqual([true, true, true, false]);
});

test("a longer search narrows the last one, and another begins anew", () => {
  const rows = ["lease", "lemon", "plea"].map((name) => ({ name }));
  const search = (query: string) => searchRows(rows, query, ({ name }) => name.includes(query)).map(({ name }) => name);
  // The order of the queries matters, as all four search the same array. "lem" does not continue
  // "lea", so it must start from all rows again: "lemon" was already gone from the narrowed ones.
  expect(["le", "lea", "lem", "ea"].map(search)).toEqual([
    ["lease", "lemon", "plea"],
    ["lease", "plea"],
    ["lemon"],
    ["lease", "plea"],
  ]);
});

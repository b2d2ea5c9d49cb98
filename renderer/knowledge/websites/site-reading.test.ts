/*
 * Checks the sentences and the progress value that describe how far a site is read, and the lookup
 * of a site by its address. The cases spread one base site and change only the fields that matter
 * to them.
 */
import { expect, test } from "vitest";
import { findSite, overviewLine, readingLine, readingProgress } from "./site-reading";

/**
 * Ready with no pages at all: unchanged, this base reads "could not be read".
 */
const site = { url: "https://a.example", state: "ready" as const, runDone: 0, runTotal: 40, pageCount: 0 };

test.each([
  [undefined, "waiting to be read"],
  [{ ...site, state: "reading" as const, runTotal: 0 }, "being read"],
  [{ ...site, state: "reading" as const, runDone: 12 }, "being read · 12 of 40 pages"],
  [site, "could not be read"],
  [{ ...site, pageCount: 24 }, "24 pages read"],
])("a site %j reads %s", (read, line) => expect(readingLine(read)).toBe(line));

// 0 of 40 would be a value of 0 and is lifted to 0.04; 40 of 40 gives 1 and the finishing heading.
test.each([
  [{ ...site, state: "queued" as const }, { heading: "Starting the update" }],
  [{ ...site, state: "reading" as const, runTotal: 0 }, { heading: "Finding this website's pages" }],
  [
    { ...site, state: "reading" as const },
    { heading: "Checking page 1 of 40", value: 0.04 },
  ],
  [
    { ...site, state: "reading" as const, runDone: 40 },
    { heading: "Finishing: updating what Tolvo learned", value: 1 },
  ],
])("its progress %j is %j", (read, progress) => expect(readingProgress(read)).toEqual(progress));

// One queued site is enough to change the whole line, and the 3 pages come from the other site.
test("the overview counts what is read and names what is being read", () => {
  expect(overviewLine([{ ...site, pageCount: 3 }])).toBe("1 website · 3 pages read");
  expect(
    overviewLine([
      { ...site, state: "queued" },
      { ...site, url: "https://b.example/", pageCount: 3 },
    ]),
  ).toBe("reading a.example · 3 pages so far");
});

test("an address names a site whatever its letters", () => {
  expect(findSite([{ url: "https://A.example/" }], "a.EXAMPLE")).toBeDefined();
});

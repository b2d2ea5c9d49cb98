/*
 * Checks the wording of the cache's size and of its last clean-ups.
 */
import { expect, test } from "vitest";
import { cacheLines } from "./cache-lines";

test("the local copy is told by size, budget and what was last tidied", () => {
  // 3,435,973,837 bytes divided by 2^30 is about 3.2.
  const stats = { cacheBytes: 3_435_973_837, budgetBytes: 21_474_836_480, fileCount: 1234 };
  expect(cacheLines({ ...stats, meta: {} })).toEqual({
    size: "3.2 GB of 20.0 GB · 1,234 files.",
    swept: "Last trim: never · Purge sweep: never",
  });
  // The freed bytes are missing here and count as 0.
  const { swept } = cacheLines({ ...stats, meta: { lastEvictionAt: 1, lastEvictionCount: 12 } });
  expect(swept).toContain(" (12 files, 0.0 GB) · Purge sweep: never");
});

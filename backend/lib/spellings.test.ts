/*
 * Pins down which spelling of a word sorts next behind a text.
 */
import { expect, test } from "vitest";
import { nextSpelling } from "./spellings";

// Capitals sort first: behind "B" only "a" can begin, and the rest starts over, giving "aB".
test.each([
  ["Ab", "", "AB"],
  ["Ab", "AB", "Ab"],
  ["Ab", "AZ", "Ab"],
  ["Ab", "A", "AB"],
  ["Ab", "Ab.pdf", "aB"],
  ["Ab", "B", "aB"],
  ["Ab", "ab", undefined],
  ["9-b", "9-C", "9-b"],
  ["", "", ""],
  ["", "x", undefined],
])("behind the spellings of %j up to %j comes %j", (word, after, next) => {
  expect(nextSpelling(word, after)).toBe(next);
});

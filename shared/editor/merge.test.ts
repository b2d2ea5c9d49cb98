/*
 * Checks how the step from one value to another is carried over to a third that has changed on its
 * own. Texts, lists and records go through the same call.
 */
import { expect, test } from "vitest";
import { mergeChange } from "./merge";

// After the name come before, after, current and the expected result: "AC" to "ABC", applied to
// "ADC", gives "ADBC", with the new letter behind the one already there.
test.each<[string, unknown, unknown, unknown, unknown]>([
  ["two people in one line", "ACME INC.", "ACME, INC.", "ACME INC. AND SONS", "ACME, INC. AND SONS"],
  ["a letter typed twice", "AC", "ABC", "ADC", "ADBC"],
  ["words typed into what is removed", "alpha beta gamma", "alpha gamma", "alpha beta more gamma", "alpha more gamma"],
  ["two lines of one list", ["a", "b"], ["a1", "b"], ["a", "b2"], ["a1", "b2"]],
  ["a line split while somebody types in it", ["one two"], ["one", " two"], ["one two!"], ["one!", " two"]],
  ["a line added above", ["a"], ["ab"], ["x", "a"], ["x", "ab"]],
  ["a line removed that somebody changes", ["a", "b"], ["a"], ["a", "bc"], ["a", "bc"]],
  [
    "different values",
    { court: ["X"], label: "A" },
    { court: ["X"], label: "B" },
    { court: ["Y"] },
    { court: ["Y"], label: "B" },
  ],
  [
    "a key taken away",
    { esign: true, lines: ["a"] },
    { lines: ["a"] },
    { esign: true, lines: ["b"] },
    { lines: ["b"] },
  ],
])("%s", (_name, before, after, current, merged) => expect(mergeChange(before, after, current)).toEqual(merged));

import { expect, test } from "vitest";
import { differences } from "./difference";
import { mergeChange } from "./merge";

const words = (text: string) => text.split(" ");

test.each([
  ["a b c d", "a b d", [{ from: 2, to: 3, start: 2, end: 2 }]],
  [
    "a b c",
    "x a b c y",
    [
      { from: 0, to: 0, start: 0, end: 1 },
      { from: 3, to: 3, start: 4, end: 5 },
    ],
  ],
  ["a b c", "a b c", []],
])("%s becomes %s", (before, after, hunks) => expect(differences(words(before), words(after))).toEqual(hunks));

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

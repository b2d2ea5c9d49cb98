/*
 * Checks the hunks that come from comparing two sequences: short word lists first, then number
 * lists long enough to be halved.
 */
import { expect, test } from "vitest";
import { differences } from "./difference";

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

test("in long texts, too, only what differs has changed", () => {
  // A table for 6000 by 6000 pieces would have about 36 million cells, above the limit of 4
  // million, so this case goes through `findMiddle`.
  const long = Array.from({ length: 6000 }, (_, at) => (at * at) % 97);
  const changed = [long[0], -1, ...long.slice(1, 3000), ...long.slice(3002, -1), -2, long.at(-1)];
  expect(differences(long, changed)).toEqual([
    { from: 1, to: 1, start: 1, end: 2 },
    { from: 3000, to: 3002, start: 3001, end: 3001 },
    { from: 5999, to: 5999, start: 5998, end: 5999 },
  ]);
});

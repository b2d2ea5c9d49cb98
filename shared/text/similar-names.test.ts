/*
 * Holds the slow comparison and the quick matcher to the same scores, and settles when an alias
 * beats the name.
 */
import { expect, test } from "vitest";
import { compareNames, compareNameToParty, createNameMatcher, prepareNames } from "./similar-names";

// The higher of edit similarity and token overlap counts: "Harlow Freight" lacks 6 of 20
// characters, so 1 - 6/20 = 0.7 beats 2 shared tokens of 3. "III" is dropped as a suffix, which
// leaves nothing to compare.
test.each([
  ["Mara Velt Jr.", "mara velt", 1, "exact"],
  ["José Núñez", "Jose Nunez", 1, "exact"],
  ["JD Supply Co", "Supply Co", 1, "exact"],
  ["Velt, Mara", "Mara Velt", 1, "fuzzy"],
  ["Mara I. Velt", "Mara Velt", 1, "exact"],
  ["Lena Kovac", "Lina Kavic", 0.7, "fuzzy"],
  ["Harlow Freight", "Harlow Freight Lines", 0.7, "fuzzy"],
  ["Ostrava Inc", "Ostrava Incorporated", 0.55, "fuzzy"],
  ["O’Keane", "O'Keane", 6 / 7, "fuzzy"],
  ["III", "III", 0, "fuzzy"],
] as const)("%s and %s", (a, b, score, matchType) => {
  const match = compareNames(a, b);
  expect(match.score).toBeCloseTo(score, 5);
  expect(match.matchType).toBe(matchType);
  // Lists are searched by the quick way, which has to say the same.
  expect(createNameMatcher(a, 0)(prepareNames({ name: b }))).toBeCloseTo(score, 5);
});

test("an alias wins only when it fits better than the name", () => {
  const party = { name: "Velt, Mara", aliases: ["Mara Velt", "M. Holm"] };
  // Token overlap ignores order, so the name already scores 1; the identical alias only ties and
  // doesn't replace it.
  expect(compareNameToParty("Mara Velt", party)).toEqual({ score: 1, matchType: "fuzzy" });
  expect(compareNameToParty("M Holm", party)).toEqual({ score: 1, matchType: "alias" });
});

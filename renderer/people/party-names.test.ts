/*
 * Pins down how names are scored, when an alias beats the name, and which directory entries are
 * offered as possible duplicates. The scores matter because `nearMatches` cuts at a fixed
 * threshold.
 */
import { expect, test } from "vitest";
import { compareNames, compareNameToParty, levSimilarity, nearMatches } from "./party-names";

// A score is the better of spelling and shared words. "Mara Veldt" needs one edit in 10
// characters, so 0.9; "Velt, Mara" has the same two words in another order, so 1, but stays
// "fuzzy". The curly apostrophe isn't a separator while the straight one becomes a space: one edit
// in 7 gives 0.857.
test.each([
  ["Mara Velt Jr.", "mara velt", 1, "exact"],
  ["José Núñez", "Jose Nunez", 1, "exact"],
  ["JD Supply Co", "Supply Co", 1, "exact"],
  ["Velt, Mara", "Mara Velt", 1, "fuzzy"],
  ["Mara Veldt", "Mara Velt", 0.9, "fuzzy"],
  ["Lena Kovac", "Lina Kavic", 0.7, "fuzzy"],
  ["Ostrava Inc", "Ostrava Incorporated", 0.55, "fuzzy"],
  ["O’Keane", "O'Keane", 0.857, "fuzzy"],
  ["III", "III", 0, "fuzzy"], // nothing is left of it
])("%s and %s: %d", (a, b, score, matchType) => {
  const match = compareNames(a, b);
  expect(match.score).toBeCloseTo(score, 3);
  expect(match.matchType).toBe(matchType);
});

// In the first case name and alias both score 1, and the tie goes to the name.
test("an alias counts only when it fits better than the name", () => {
  const aliases = ["Mara Velt"];
  expect(compareNameToParty("Mara Velt", { name: "Velt, Mara", aliases })).toEqual({ score: 1, matchType: "fuzzy" });
  expect(compareNameToParty("Mara Velt", { name: "Velt Holdings", aliases })).toEqual({ score: 1, matchType: "alias" });
  expect(levSimilarity("", "")).toBe(1);
});

// The archived party still counts. The identical "Mara Velt" stands last and is the fifth match,
// so it is cut off: the order is the directory's, not that of the scores.
test("the first four that may be the same are offered, never one that is gone", () => {
  const party = (name: string, more = {}) => ({ name, ...more });
  const directory = [
    party("Mara Velt", { deletedAt: 1 }),
    party("Mara Velt", { mergedInto: "other" }),
    party("Mara Velt", { benchmark: true }),
    party("Mara Veldt", { archivedAt: 1 }),
    ...["Marah Velt", "Somebody Else", "Mara Velts", "M. Mara Velt", "Mara Velt"].map((name) => party(name)),
  ];
  const names = nearMatches("Mara Velt", directory).map(({ name }) => name);
  expect(names).toEqual(["Mara Veldt", "Marah Velt", "Mara Velts", "M. Mara Velt"]);
});

/*
 * Checks how single terms are cleaned and measured, then how whole lists drop repeats and stop at
 * their limit.
 */
import { expect, test } from "vitest";
import { buildDictationKeyterms, estimateTokens, matterKeyterms, normalizeKeyterm } from "./key-terms";

test("key terms are short, few and said once", () => {
  expect([normalizeKeyterm("Roe;, Inc:"), normalizeKeyterm("x"), normalizeKeyterm("y".repeat(81))]).toEqual([
    "Roe Inc",
    undefined,
    undefined,
  ]);
  expect(estimateTokens("O'Brien & Co. LLP")).toBe(7);
  const terms = matterKeyterms({ parties: [{ name: "Ann Poe" }, {}], matterName: "ann poe", court: "S.D.N.Y." });
  // The 16 built-in terms come first; "ann poe" repeats a party's name and is dropped.
  expect(terms.slice(16)).toEqual(["Ann Poe", "S.D.N.Y."]);
  expect(buildDictationKeyterms(Array.from({ length: 99 }, (_, at) => `Party ${at}`))).toHaveLength(50);
});

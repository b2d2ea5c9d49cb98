/*
 * Calls `removalText` for one opposing party under three settings and checks which sentences come
 * back, and how many.
 */
import { expect, test } from "vitest";
import { SAY } from "../../../shared/edition-words";
import type { PartyOnMatter } from "./people-by-side";
import { removalText } from "./removal-text";

/**
 * The cast allows a place with just these fields. A creation time of 0 lies in 1970, so the role
 * is no recent slip.
 */
const opponent = {
  role: "opposing_party",
  _creationTime: 0,
  party: { name: "Client Practice Partners LLC" },
} as PartyOnMatter;

test("whoever comes off a matter keeps their name, and what is said of later checks holds for who removes them", () => {
  // The base case, which the observer check below changes in one field.
  const ofFirm = { say: SAY.firm, hasChecks: true, isObserver: false };
  // The name is put in outside `say`, so its wording stays untouched.
  const [name, found] = removalText(opponent, ofFirm);
  expect(name).toMatch(/^Client Practice Partners LLC comes off this matter\. They stay in the firm's directory/);
  expect(found).toContain("the firm was against them");
  expect(removalText(opponent, { ...ofFirm, isObserver: true })).toEqual([
    expect.stringContaining("stops appearing in its conflict scan"),
  ]);
  expect(removalText(opponent, { say: SAY.in_house, hasChecks: false, isObserver: false })).toEqual([
    "Client Practice Partners LLC comes off this matter. They stay in the legal department's directory, and on any other matter they're on.",
  ]);
});

/*
 * Checks how a stored firm record becomes form values, and that a save sends only real differences
 * from it. One sample record is converted once and serves as the base for the table of edits.
 */
import { expect, test } from "vitest";
import { changesOf, storedProfile } from "./profile-form";

/**
 * The two practice areas are expected to collapse into one "family", and the missing time zone to
 * take the default.
 */
const firm = { name: "Whitcombe Hale", primaryState: "FL", practiceAreas: ["family_law", "family"] };
const stored = storedProfile(firm);

test("a firm's record reads in today's words", () => {
  expect(stored).toMatchObject({ primaryState: "Florida", timeZone: "America/New_York", practiceAreas: ["family"] });
  expect(storedProfile({ name: "", primaryState: "Bavaria" }).primaryState).toBe("Bavaria");
});

// Undefined means there is nothing to save.
test.each([
  [{}, undefined],
  [{ name: " Whitcombe Hale " }, undefined],
  [{ primaryState: "Florida", timeZone: "America/New_York", practiceAreas: ["family"] }, undefined],
  [{ website: " https://firm.example " }, { website: "https://firm.example" }],
  [{ name: "" }, { name: "" }], // the backend says why not
  [{ practiceAreas: ["family", "other"] }, { practiceAreas: ["family", "other"] }],
])("touched %j sends %j", (edits, sent) => expect(changesOf(stored, edits)).toEqual(sent));

// The edits hold no website, so the newer stored one is left out of the result.
test("what a second admin stored meanwhile is not put back", () => {
  const now = storedProfile({ ...firm, website: "https://new.example" });
  expect(changesOf(now, { name: "Whitcombe Hale LLP" })).toEqual({ name: "Whitcombe Hale LLP" });
});

/*
 * Checks how profile edits are compared, put into stored form and dropped once saved, all against
 * one stored record.
 */
import { expect, test } from "vitest";
import { isSameProfile, profileArgs, storedProfile, withEdit, withoutSent } from "./profile-edits";

/**
 * The address is not blank, so usePersonal starts as true.
 */
const stored = storedProfile({ firstName: "Ada", phone: "555.123.4567", address: "1 Main St" });

test.each([
  [{ firstName: " Ada " }, true],
  [{ phone: "1 555 123 4567" }, true],
  [{ phone: "555 123 4568" }, false],
  [{ usePersonal: false }, false],
])("%o is the stored profile: %s", (edits, isSame) =>
  expect(isSameProfile({ ...stored, ...edits }, stored)).toBe(isSame),
);

test("a personal address that is switched off is stored as none, and the digest is on until it is refused", () => {
  expect(profileArgs({ ...stored, usePersonal: false })).toMatchObject({ address: "", phone: "+1 (555) 123-4567" });
  expect(stored.digest).toBe(true);
});

test("only touched fields stay, and after a save only those typed since", () => {
  // "Eve" differs from the stored "Ada", so sent holds title and firstName; putting "Ada" back
  // then leaves the title alone.
  const sent = withEdit(stored, { title: "Partner" }, { firstName: "Eve" });
  expect(withEdit(stored, sent, { firstName: "Ada" })).toEqual({ title: "Partner" });
  expect(withoutSent({ ...sent, title: "Partner emerita" }, sent)).toEqual({ title: "Partner emerita" });
});

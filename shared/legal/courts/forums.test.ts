import { expect, test } from "vitest";
import { courtNameFor, courtsFor, stateCodeFor } from "./forums";

test.each([
  ["fl", "FL"],
  [" FL ", "FL"],
  ["Florida", "FL"],
  ["u.s. virgin islands", "VI"],
  ["Virgin Islands", undefined],
  ["", undefined],
  [undefined, undefined],
])("the state %j is stored as %s", (text, code) => expect(stateCodeFor(text)).toBe(code));

test("the court picker offers the courts of the state and system", () => {
  const ids = (state: string | undefined, system: string) => courtsFor(state, system).map(({ id }) => id);
  expect(ids("FL", "federal")).toEqual(["flnd", "flmd", "flsd"]);
  expect(ids("GU", "federal")).toEqual(["gud"]);
  expect(ids(undefined, "federal")).toHaveLength(94);
  expect(ids("FL", "state")).toHaveLength(94);
  for (const none of [ids("GA", "state"), ids(undefined, "state"), ids("FL", "arbitration")]) expect(none).toEqual([]);
});

test.each([
  ["flsd", "Southern District of Florida"],
  ["dcd", "District of Columbia"],
  ["fl-dca-4", "4th District Court of Appeal (West Palm Beach)"],
  ["Circuit Court, Palm Beach County", "Circuit Court, Palm Beach County"],
  [undefined, ""],
])("the stored court %j reads %j", (stored, name) => expect(courtNameFor(stored)).toBe(name));

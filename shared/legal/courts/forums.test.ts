/*
 * Checks the way from typed text to a stored state or court and back to a readable name, and that
 * the short forms of the federal districts lead to one court each.
 */
import { expect, test } from "vitest";
import { courtNameFor, courtOptions, courtsFor, stateCodeFor } from "./forums";

// "Virgin Islands" alone isn't accepted; with "U.S." before it, it is.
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
  // Without a state all federal districts are offered, whereas the state system then offers none.
  expect(ids(undefined, "federal")).toHaveLength(94);
  expect(ids("FL", "state")).toHaveLength(94);
  for (const none of [ids("GA", "state"), ids(undefined, "state"), ids("FL", "arbitration")]) expect(none).toEqual([]);
});

// Text that is no known id comes back unchanged.
test.each([
  ["flsd", "Southern District of Florida"],
  ["dcd", "District of Columbia"],
  ["fl-dca-4", "4th District Court of Appeal (West Palm Beach)"],
  ["Circuit Court, Palm Beach County", "Circuit Court, Palm Beach County"],
  [undefined, ""],
])("the stored court %j reads %j", (stored, name) => expect(courtNameFor(stored)).toBe(name));

test.each([
  ["E.D. Pa.", "paed"],
  ["ED Pa", "paed"],
  ["EDPA", "paed"],
  ["S.D.N.Y.", "nysd"],
  ["W.D. Wash.", "wawd"],
  ["D. Mass.", "mad"],
  ["D.D.C.", "dcd"],
  ["D.S.D.", "sdd"],
])("%s is found from every state", (typed, id) => {
  // Dots and spaces go, so "E.D. Pa." and "ED Pa" both search for "edpa".
  const written = typed.toLowerCase().replace(/[\s.]+/g, "");
  const found = courtOptions("DC", "federal").filter(({ short }) => short.includes(written));
  expect(found.map((court) => court.id)).toEqual([id]);
});

test("no two districts are shortened alike", () => {
  // Repeats within one court are dropped first, so only a form shared by two courts fails the
  // test.
  const all = courtOptions(undefined, "federal").flatMap(({ short }) => [...new Set(short)]);
  expect(new Set(all).size).toBe(all.length);
  expect(courtOptions("DC", "federal").filter(({ isFurther }) => !isFurther)).toHaveLength(1);
});

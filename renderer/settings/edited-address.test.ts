/*
 * Checks that address lines and the stored record convert into each other, and that text without a
 * street or a complete city line gives no record.
 */
import { expect, test } from "vitest";
import { addressText } from "../../shared/text/address-text";
import { linesOf, parseAddress } from "./edited-address";

const OFFICE = { line1: "1750 K Street NW", line2: "Suite 900", city: "Washington", state: "DC", postalCode: "20006" };

test("an address goes to its lines and back", () => {
  expect(parseAddress(linesOf(OFFICE))).toEqual(OFFICE);
  expect(parseAddress("1 Main St\n Albany, ny 12207-1234")).toEqual({
    line1: "1 Main St",
    city: "Albany",
    state: "NY",
    postalCode: "12207-1234",
  });
});

// The postal part takes 3 to 10 digits or hyphens: "12207-12345" has 11 characters, "12" only two.
test.each([
  ["no street", "Albany, NY 12207"],
  ["a state of one letter", "1 Main St\nAlbany, N 12207"],
  ["a letter and a digit", "1 Main St\nAlbany, N1 12207"],
  ["a ZIP that is too long", "1 Main St\nAlbany, NY 12207-12345"],
  ["a ZIP that is too short", "1 Main St\nAlbany, NY 12"],
])("%s is not stored", (_, text) => expect(parseAddress(text)).toBeUndefined());

// Editing drops the whole city line, while the readable text keeps it.
test("a state written out leaves its line to be typed anew", () => {
  const office = { ...OFFICE, state: "Florida" };
  expect(linesOf(office)).toBe("1750 K Street NW\nSuite 900");
  expect(addressText(office)).toBe("1750 K Street NW\nSuite 900\nWashington, Florida 20006");
});

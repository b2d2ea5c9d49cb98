import { expect, test } from "vitest";
import { counted } from "./counted";
import { shorten } from "./cut-text";

test.each([
  [counted(1, "file"), "1 file"],
  [counted(0, "file"), "0 files"],
  [counted(1200, "match", "matches"), "1,200 matches"],
])("a number agrees with its word: %s", (text, expected) => expect(text).toBe(expected));

test.each([
  ["a lease", "a lease"],
  ["a leases", "a leases"], // the mark would take as much room as the letter
  ["a lease of land", "a lease…"],
  ["a leas\u{1f4c4}es", "a leas…"], // no half of an emoji
])("%s is shown as %s", (text, expected) => expect(shorten(text, 7)).toBe(expected));

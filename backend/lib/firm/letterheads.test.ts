/*
 * Checks that a former address line is found in a letterhead's text by whole words, even with its
 * street abbreviated.
 */
import { expect, test } from "vitest";
import { findShownLine } from "./letterheads";

// "200 K" must not match within "1200 K", and an empty line finds nothing.
test.each([
  ["1200 K Street NW", "1200 K Street NW"],
  ["200 K Street NW", undefined],
  ["Suite 400", "Suite 400"],
  ["Suite 40", undefined],
  ["", undefined],
])("after a move from “%s” the letterhead still shows %s", (line, found) => {
  const frame = "Whitcombe Hale LLP\n1200 K St., N.W. · Suite 400 · Washington, DC";
  expect(findShownLine(frame, ["9 Elm Street", line])).toBe(found);
});

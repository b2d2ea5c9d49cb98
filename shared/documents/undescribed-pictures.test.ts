/*
 * Checks that the notes written for pictures without words are recognised again, with and without
 * a failed try, and that other notes are not.
 */
import { expect, test } from "vitest";
import { isUndescribed, undescribed, wasTriedInVain } from "./undescribed-pictures";

test("a photograph can be described as well as a logo, also after a try in vain", () => {
  // One size on each side of the 100,000 byte limit, so both wordings are tried.
  for (const sizeBytes of [9_000, 6_000_000]) {
    for (const hasTried of [false, true]) {
      const document = { status: "ready", fileType: "image", statusDetail: undescribed(sizeBytes, hasTried) };
      expect([isUndescribed(document), wasTriedInVain(document)]).toEqual([true, hasTried]);
    }
  }
  expect(isUndescribed({ status: "ready", fileType: "image", statusDetail: "Visual-only" })).toBe(true);
  expect(isUndescribed({ status: "ready", fileType: "image" })).toBe(false);
  // The file type decides here: a PDF is refused whatever its note says.
  expect(isUndescribed({ status: "ready", fileType: "pdf", statusDetail: "Stored — no words" })).toBe(false);
});

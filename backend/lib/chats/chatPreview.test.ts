/*
 * Checks that previews lose heading and emphasis marks, verification tags and the attached-file
 * note, and run on one line.
 */
import { expect, test } from "vitest";
import { previewOf } from "./chatPreview";

test.each([
  [
    "## Yes\n\n**Ohio** must enforce it, 28 U.S.C. § 1738A(a) [verified: stattera].",
    "Yes Ohio must enforce it, 28 U.S.C. § 1738A(a).",
  ],
  ["Compare these.\n\n[Attached file for this question: a.pdf]", "Compare these."],
])("%j is listed in plain words", (text, listed) => {
  expect(previewOf(text)).toBe(listed);
});

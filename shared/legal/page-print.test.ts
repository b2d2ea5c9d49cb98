/*
 * Checks that a number behind a section's becomes blanks only where it continues the count of
 * notes.
 */
import { expect, test } from "vitest";
import { blankNotesBehindNumbers } from "./page-print";

// Notes 1 and 4 are sure, so 2 and 3 fit between; undefined expects the text unchanged.
test.each([
  ["A note behind Rule 56.1 And then.2", "A note behind Rule 56.  And then.2"],
  ["One.1 See § 768.72.2 See Rule 12.3 Four.4", "One.1 See § 768.72.  See Rule 12.  Four.4"],
  ["One.1 Two.2 Rule 4.1 and Rule 5.2 and 7.1 are rules.3", undefined],
  ["Without notes, Rule 4.1 and then Rule 5.2 are rules", undefined],
])("numbers of notes that a copied text runs into a section's: %s", (text, plain = text) =>
  expect(blankNotesBehindNumbers(text)).toBe(plain),
);

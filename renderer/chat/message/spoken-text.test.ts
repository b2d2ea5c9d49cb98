/*
 * Checks how replies sound against fixed examples: file names turn into words, a text falls into
 * sentences, and a closing drops the beginning that was already read. The last test bounds the
 * cost of searching for file names.
 */
import { expect, test } from "vitest";
import { sentences, speakFiles, unsaidClosing } from "./spoken-text";

// An ending counts in all small or all capital letters, and not when more letters follow.
test.each([
  ["See the `sources/Motion_to-Dismiss - final.docx` now.", "See the Word document Motion to Dismiss, final now."],
  ["I read Exhibits/Lease Pier 9.pdf twice.", "I read the PDF Lease Pier 9 twice."],
  ["I saved Generated Documents/letter.docx.", "I saved the Word document letter."],
  ["The damaged exhibit.pdf can't be read.", "The damaged exhibit PDF can't be read."],
  ["Not Lease.Pdf, nor lease.pdfx", "Not Lease.Pdf, nor lease.pdfx"],
])("%j sounds like %j", (text, spoken) => expect(speakFiles(text)).toBe(spoken));

test("a text is read in sentences, and what was said is not said again", () => {
  expect(sentences('He said "no." Then\nwhat?\n...')).toEqual(['He said "no."', "Then", "what?"]);
  expect(unsaidClosing("One. Two.", " One. ")).toBe("Two.");
  expect(unsaidClosing("One. Two.", "Else.")).toBe("One. Two.");
});

// Measures processor time, not the clock, so other programs' work does not count: 160,000
// characters get two seconds.
test("a long text in capitals is searched once", () => {
  const start = process.cpuUsage();
  speakFiles("CAPITAL ".repeat(20_000));
  expect(process.cpuUsage(start).user / 1000).toBeLessThan(2000);
});

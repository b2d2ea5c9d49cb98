/*
 * Checks the words and flags that summarizeIngest derives from document statuses: what counts as
 * ready, and which reason goes with which failed file.
 */
import { expect, test } from "vitest";
import { type IngestDocument, summarizeIngest } from "./reading-progress";

/**
 * Reading is declined by default, so "needs_ocr" counts as not read instead of failed.
 */
const documents = (...statuses: string[]) =>
  statuses.map((status) => ({ status, filename: "a.pdf", createdAt: 1, isReadingDeclined: true })) as IngestDocument[];

test("only what was read counts as ready", () => {
  const line = (...statuses: string[]) => summarizeIngest(documents(...statuses), 0, undefined).line;
  // Each of the five statuses lands in a different group. "queued" counts as transcribing and
  // doesn't add the word "Processing".
  expect(line("ready", "ocr_hold", "needs_ocr", "queued", "error")).toBe(
    "1 of 5 documents ready · transcribing 1 · 1 failed · 1 waiting for your OK · 1 not read",
  );
  expect(summarizeIngest(documents("ready", "needs_ocr"), 0, undefined).isAllReady).toBe(false);
  expect(summarizeIngest(documents("ready"), 0, undefined).isAllReady).toBe(true);
  // The status is "ready" here too, yet the password keeps it out of the ready count.
  const locked = documents("ready").map((document) => ({ ...document, passwordLocked: true }));
  expect(summarizeIngest([...documents("ready"), ...locked], 0, undefined)).toMatchObject({
    isAllReady: false,
    line: "1 of 2 documents ready · 1 locked",
  });
});

test("a reason is given only for the files that it holds for", () => {
  // Clearing the declined flag turns the scan into a failure.
  const [scan, cut] = documents("needs_ocr", "error").map((row) => ({ ...row, isReadingDeclined: undefined }));
  const failed = [
    { ...scan, filename: "Opinion.pdf" },
    { ...cut, filename: "Exhibit.pdf", errorMessage: "The file is damaged." },
  ] as IngestDocument[];
  expect(summarizeIngest(failed, 0, undefined).failedLine).toBe(
    "Opinion.pdf — The text of its pages wasn't recognized. Exhibit.pdf — The file is damaged.",
  );
});

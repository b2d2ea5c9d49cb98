import { expect, test } from "vitest";
import { type IngestDocument, summarizeIngest } from "./reading-progress";

const documents = (...statuses: string[]) =>
  statuses.map((status) => ({ status, filename: "a.pdf", createdAt: 1, isReadingDeclined: true })) as IngestDocument[];

test("only what was read counts as ready", () => {
  const line = (...statuses: string[]) => summarizeIngest(documents(...statuses), 0, undefined).line;
  expect(line("ready", "ocr_hold", "needs_ocr", "queued", "error")).toBe(
    "1 of 5 documents ready · transcribing 1 · 1 failed · 1 waiting for your OK · 1 not read",
  );
  expect(summarizeIngest(documents("ready", "needs_ocr"), 0, undefined).isAllReady).toBe(false);
  expect(summarizeIngest(documents("ready"), 0, undefined).isAllReady).toBe(true);
});

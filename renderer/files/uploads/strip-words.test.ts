/*
 * Checks the pure functions behind both upload strips with hand-made rows and batches, so no queue
 * runs and nothing is sent. The first tests pin which state wins when several hold at once and
 * which matter the window's strip leads to. The later ones cover the run totals of a single
 * matter, the wording for refused files and the estimate of the time left.
 */
import { expect, test } from "vitest";
import type { Id } from "../../../backend/_generated/dataModel";
import type { IntakeBatch } from "./batches";
import { EMPTY_RUN, type UploadRow } from "./queue";
import { batchStrip, humanDuration, nextSamples, type Sample, statusStrip, timeLeft } from "./strip-words";

const matterId = "matter" as Id<"projects">;
const MIB = 1024 ** 2;
/**
 * Ten MiB and half sent unless overridden, so one uploading row adds 5 MiB to the bytes done.
 */
const row = (status: UploadRow["status"], more: Partial<UploadRow> = {}): UploadRow => ({
  id: Math.random().toString(),
  matterId,
  filename: "a.pdf",
  sizeBytes: 10 * MIB,
  progress: 0.5,
  status,
  ...more,
});
const skipped = row("done", { notice: true, info: "Already on file" });
/**
 * With nothing in `toUpload` the ready count is 0, which turns a batch that awaits consent into
 * "Nothing new".
 */
const prep = { toUpload: [], blocked: [], duplicates: [], unreadable: [], capped: false };
const waiting: IntakeBatch = { id: "b", matterId, total: 3, hashed: 3, phase: "awaiting_confirm", prep };
const preparing: IntakeBatch = { id: "c", matterId, total: 4, hashed: 1, phase: "preparing" };

test.each<[string, UploadRow[], IntakeBatch[], string | undefined, string | undefined]>([
  [
    "uploads come first",
    [row("uploading"), row("queued", { progress: 0 })],
    [waiting],
    "Uploading 2 files — 25%",
    undefined,
  ],
  ["nothing new", [row("error")], [waiting], "Nothing new to upload: see why", "Review"],
  ["preparing", [], [preparing], "Preparing 4 files — 1 checked", "25%"],
  ["failures", [row("error"), row("done")], [], "1 upload failed", "Review"],
  ["notices alone are no news elsewhere", [skipped], [], undefined, undefined],
])("the window's strip: %s", (_case, rows, batches, label, right) => {
  const strip = statusStrip(rows, batches);
  expect([strip?.label, strip?.right]).toEqual([label, right]);
});

test("the window's strip leads to the matter whose files it counts, and tells of others", () => {
  const other = "other" as Id<"projects">;
  expect(statusStrip([row("error"), row("error", { matterId: other })], [])).toMatchObject({ matterId, others: 1 });
  // Preparing outranks failed, so the failed row's matter is neither led to nor counted among the
  // others.
  expect(statusStrip([row("error")], [{ ...preparing, matterId: other }])).toMatchObject({
    matterId: other,
    others: 0,
  });
});

test("the matter's strip counts finished files that have left the list, and is silent for a single file", () => {
  const run = { total: 4, done: 2, totalBytes: 40 * MIB, doneBytes: 20 * MIB };
  // 20 MiB done plus half of 10 MiB is 25 of 40, or 62.5 percent, rounded to 63.
  const strip = batchStrip([row("uploading"), row("queued", { progress: 0 }), skipped], [], run);
  expect(strip).toMatchObject({ headline: "Uploading 3 of 4 · 25 MB of 40 MB", percentage: 63, skipped: 1 });
  expect(batchStrip([row("uploading")], [], { ...EMPTY_RUN, total: 1, totalBytes: 10 * MIB })).toBeUndefined();
  expect(batchStrip([skipped], [], EMPTY_RUN)?.headline).toBe("Upload finished");
  expect(batchStrip([], [waiting], EMPTY_RUN)?.headline).toBe("Nothing new to upload");
});

test.each([
  ["2 not supported", ["Setup.exe", "Old/Firm.mdb"]],
  ["1 not added", ["Empty note.txt"]],
  ["2 not added", ["Empty note.txt", "Setup.exe"]],
])("the matter's strip says “%s” of %j", (words, names) => {
  const refused = names.map((filename) => row("error", { notice: true, filename, error: "Why." }));
  expect(batchStrip(refused, [], EMPTY_RUN)?.refused).toBe(words);
});

test("the time left needs five seconds of samples and keeps to the last half minute", () => {
  let samples: Sample[] = [];
  const pass = (seconds: number, mib: number) => {
    samples = nextSamples(samples, { at: seconds * 1000, bytesDone: mib * MIB });
    return timeLeft(samples, 1000 * MIB);
  };
  expect(pass(0, 0)).toBeUndefined();
  expect(pass(4, 400)).toBeUndefined();
  expect(pass(5, 500)).toBe("under a minute");
  // The sample at 0 s is now too old, while the one at 4 s is exactly 30 s old and stays. 103 MiB
  // in 30 s leaves about 145 s for the other 497 MiB.
  expect(pass(34, 503)).toBe("2 min");
  expect([-1, Number.POSITIVE_INFINITY, 44, 45, 3570, 3900].map(humanDuration)).toEqual([
    "a moment",
    "a moment",
    "under a minute",
    "1 min",
    "1 h",
    "1 h 5 min",
  ]);
});

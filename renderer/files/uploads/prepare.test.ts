/*
 * Checks the way of a set of files from the verdict on each name and size to the point where the
 * user confirms or discards it. Each store test builds its own store with setUp, starts a batch
 * and reads the phase, the prepared lists or the calls of the mocked enqueue functions.
 * Preparation is asynchronous, so results are waited for, while refusals of a whole set are
 * checked right after the call.
 */
import { expect, test, vi } from "vitest";
import type { Id } from "../../../backend/_generated/dataModel";
import { intakeVerdictFor } from "../../../shared/upload-rules";
import { createBatchStore, type IntakeDeps } from "./batches";
import { leftOutLines, noticesFor } from "./prepare";
import type { UploadCallers } from "./transfer";

const matterId = "matter" as Id<"projects">;
const GIB = 1024 ** 3;
const callers = {} as UploadCallers;

// The third column is the key of the refusal, and undefined means accepted. Half a GiB less 12 MiB
// is 500 MiB, the largest size taken for the PDF; one byte more is oversize. Setup.EXE with 0
// bytes is a program and not empty, so the kind of file goes before its size.
test.each([
  ["Setup.EXE", 0, "program"],
  ["records.mdb", 5, "database"],
  ["notes.ini", 5, "system"],
  ["Exhibits.URL", 5, "system"],
  ["Exhibits.library-ms", 5, "system"],
  ["com", 5, undefined], // a name without a dot has no extension
  ["scan.pdf", GIB / 2 - 12 * 1024 ** 2, undefined],
  ["scan.pdf", 500 * 1024 ** 2, undefined],
  ["scan.pdf", 500 * 1024 ** 2 + 1, "oversize"],
  ["camera.MOV", 20 * GIB, undefined],
  ["camera.MOV", 21 * GIB, "oversize"],
  ["empty.txt", 0, "empty"],
  ["setup.exe ", 5, "program"],
  ["setup.exe/", 5, "program"],
  ["setup.exe.", 5, "program"],
  ["a\u202efdp.exe\u200b", 5, "program"],
  ["page.hta", 5, "program"],
  ["Invoice.jse", 5, "program"],
  ["evidence.js", 5, undefined],
])("%s of %d bytes: %s", (name, size, key) => expect(intakeVerdictFor(name, size)?.key).toBe(key));

/**
 * known maps a hash to the name of a file already in the matter. The mocks are returned twice: as
 * deps for the assertions, and cast as given for the store.
 */
function setUp(known: Record<string, string> = {}) {
  const deps = {
    // The hash is made from the text, so files with equal text count as identical whatever their
    // names.
    hash: async (file: File) => `hash of ${await file.text()}`,
    checkDuplicates: vi.fn(async (hashes: string[]) =>
      hashes.flatMap((contentHash) => {
        const filename = known[contentHash];
        return filename ? [{ contentHash, filename }] : [];
      }),
    ),
    enqueueUploads: vi.fn(),
    enqueueNotices: vi.fn(),
  };
  return { store: createBatchStore(), deps, given: deps as unknown as IntakeDeps };
}
const item = (path: string, text: string) => ({
  file: new File([text], path.slice(path.lastIndexOf("/") + 1)),
  relativePath: path,
});

test("a set is sorted out, waits for the user's word, and only then goes up", async () => {
  const { store, deps, given } = setUp({ "hash of old": "Contract.pdf" });
  // Three files contain “one”; the fifth is kept although it comes last, and the other two become
  // second copies. “old” is on file, the program and the empty file are refused, and the lock file
  // ~$a.docx vanishes without a line. One of seven is left to upload.
  const items = [
    item("Case/a (1).txt", "one"),
    item("Case/Copy of a.txt", "one"),
    item("Case/setup.exe", "program"),
    item("Case/~$a.docx", "lock"),
    item("Case/a.txt", "one"),
    item("Case/b.txt", "old"),
    item("Case/empty.txt", ""),
  ];
  const id = store.startBatch(matterId, items, { unreadable: ["Case/locked/"] }, given, callers);
  // The batch counts from the start, before its files are hashed.
  expect(store.getPendingBatchCount()).toBe(1);
  await vi.waitFor(() => expect(store.getUploadBatches()[0]?.phase).toBe("awaiting_confirm"));
  const prep = store.getUploadBatches()[0]?.prep;
  expect(prep && leftOutLines(prep)).toEqual([
    "1 already on file — skipped (identical content)",
    "2 second copies among these files — skipped (identical content)",
    "1 program / installer — not supported, will be skipped",
    "1 empty (0-byte) file — will be skipped",
    "1 file couldn't be read from disk",
  ]);
  expect(deps.enqueueUploads).not.toHaveBeenCalled();

  store.confirmBatch(id);
  expect(deps.enqueueUploads.mock.calls[0]?.[1]).toEqual([{ ...items[4], contentHash: "hash of one" }]);
  expect(deps.enqueueNotices.mock.calls[0]?.[1]).toContainEqual({
    filename: "Case/a (1).txt",
    info: "The same as “Case/a.txt” — skipped (identical content).",
  });
  expect(store.getPendingBatchCount()).toBe(0);
});

test("what was found on file counts although a later question fails", async () => {
  vi.spyOn(console, "warn").mockImplementation(() => {});
  const { store, deps, given } = setUp({ "hash of 0": "Known.txt" });
  // Taken before the mock is replaced; looked up later, it would be the new function calling
  // itself.
  const find = deps.checkDuplicates.getMockImplementation();
  deps.checkDuplicates.mockImplementation(async (hashes) => {
    // A call is recorded before its implementation runs, so the count is 1 during the first
    // question and 2 during the second, which fails.
    if (deps.checkDuplicates.mock.calls.length > 1) throw new Error("offline");
    return find?.(hashes) ?? [];
  });
  const items = Array.from({ length: 150 }, (_, place) => item(`${place}.txt`, String(place)));
  store.startBatch(matterId, items, {}, given, callers);
  // 150 files less 0.txt, which the first question found. Files whose question failed are kept for
  // upload.
  await vi.waitFor(() => expect(store.getUploadBatches()[0]?.prep?.toUpload).toHaveLength(149));
});

test("a set that was cut off, or could not be read at all, is told and not taken", () => {
  const { store, deps, given } = setUp();
  store.startBatch(matterId, [item("a.txt", "one")], { capped: true }, given, callers);
  store.startBatch(matterId, [], { unreadable: ["Case/"] }, given, callers);
  expect(store.getPendingBatchCount()).toBe(0);
  // The comma in 10,000 comes from toLocaleString, so this text depends on the locale of the run.
  expect(deps.enqueueNotices.mock.calls.map((call) => call[1][0].filename)).toEqual([
    "More than 10,000 files in one drop",
    "Case/",
  ]);
});

test("a batch that was discarded while it was prepared does not come back", async () => {
  const { store, given } = setUp();
  store.discardBatch(store.startBatch(matterId, [item("a.txt", "one")], {}, given, callers));
  // Gives the preparation time to end; checked at once, the list could be empty merely because
  // nothing had come back yet.
  await new Promise((done) => setTimeout(done, 20));
  expect(store.getUploadBatches()).toEqual([]);
});

test("of many unreadable files eight are named", () => {
  const unreadable = Array.from({ length: 12 }, (_, place) => `${place}`);
  const notices = noticesFor({ blocked: [], duplicates: [], unreadable, capped: false });
  // Eight names and one line for the remaining 12 − 8 = 4.
  expect(notices).toHaveLength(9);
  expect(notices[8]?.filename).toBe("…and 4 more unreadable files");
});

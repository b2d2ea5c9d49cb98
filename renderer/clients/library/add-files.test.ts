/*
 * Runs the whole path of a library upload against fake calls: rows are made for the dropped files,
 * then `addToLibrary` checks, uploads and records them while reporting changes row by row. The
 * `drop` helper supplies calls that succeed, and each test replaces just those it wants to fail or
 * observe. It hands back the final rows, the pauses asked for and the mock that records created
 * documents.
 */
import { ConvexError } from "convex/values";
import { expect, test, vi } from "vitest";
import type { Id } from "../../../backend/_generated/dataModel";
import { SAY } from "../../../shared/edition-words";
import { addToLibrary, type LibraryCalls, type LibraryUpload, rowsFor } from "./add-files";

/**
 * The size is overridden on the object, so a file of 300 MB can be tested without holding that
 * much in memory.
 */
const fileOf = (name: string, size = 10) => {
  const file = new File(["x"], name);
  Object.defineProperty(file, "size", { value: size });
  return file;
};

/** Drops files on a library that refuses, fails or knows what the calls say. */
async function drop(files: File[], calls: Partial<LibraryCalls> = {}) {
  const rows = new Map<string, LibraryUpload>();
  const dropped = rowsFor(files, 1);
  for (const { row } of dropped) rows.set(row.id, row);
  const waits: number[] = [];
  const create = vi.fn(async () => {});
  const ticket = { uploadUrl: "u", requiredHeaders: {}, storageKey: "k", fileType: "pdf" as const };
  const all: LibraryCalls = {
    hash: async ({ name }) => `hash of ${name}`,
    findDuplicates: async () => [],
    requestUrl: async () => ticket as Awaited<ReturnType<LibraryCalls["requestUrl"]>>,
    put: async () => {},
    create,
    // Notes the pause and returns at once, so retries are tested without real waiting.
    wait: async (ms) => void waits.push(ms),
    say: SAY.firm,
    ...calls,
  };
  // Changes are merged into the row kept under the same id, as a screen would do; a change for an
  // unknown id is ignored.
  await addToLibrary("p1" as Id<"parties">, dropped, all, (id, change) => {
    const row = rows.get(id);
    if (row) rows.set(id, { ...row, ...change });
  });
  return { rows: [...rows.values()].map(({ filename, status, note }) => [filename, status, note]), waits, create };
}

test("what is no document of a library is left out, with the reason", async () => {
  const files = [fileOf(".DS_Store"), fileOf("talk.mp3"), fileOf("setup.exe"), fileOf("empty.pdf", 0)];
  const { rows } = await drop([...files, fileOf("known.pdf"), fileOf("new.pdf"), fileOf("huge.pdf", 300 * 1024 ** 2)], {
    findDuplicates: async (hashes) => {
      // Only these two are hashed. The skipped files never get that far, and the huge one is
      // uploaded without a check for duplicates.
      expect(hashes).toEqual(["hash of known.pdf", "hash of new.pdf"]);
      return [{ contentHash: "hash of known.pdf", filename: "Bylaws.pdf" }];
    },
  });
  expect(rows.map(([name, status]) => `${name} ${status}`)).toEqual([
    "talk.mp3 skipped",
    "setup.exe skipped",
    "empty.pdf skipped",
    "known.pdf skipped",
    "new.pdf done",
    "huge.pdf done",
  ]);
  // `.DS_Store` gets no row at all, so known.pdf stands fourth, at index 3.
  expect(rows[3]?.[2]).toBe("Already in the library as “Bylaws.pdf” — skipped (identical content).");
});

test("a broken line is tried three times, a refusal once, and a lost library check stops nothing", async () => {
  vi.spyOn(console, "warn").mockImplementation(() => {});
  const put = vi.fn(() => Promise.reject(new Error("offline")));
  const broken = await drop([fileOf("a.pdf")], { put, findDuplicates: () => Promise.reject(new Error("offline")) });
  expect(put).toHaveBeenCalledTimes(3);
  // Two pauses for three tries: one second, then two, and none after the last failure. The lost
  // duplicate check adds no pause and doesn't keep the upload from being tried.
  expect(broken.waits).toEqual([1000, 2000]);
  expect(broken.rows).toEqual([["a.pdf", "error", "Upload didn't finish — drop it again."]]);

  // A `ConvexError` is an answer from the backend, not a lost connection, so it is not tried again
  // and no pause is noted.
  const refused = new ConvexError({ code: "FORBIDDEN", message: "No." });
  const closed = await drop([fileOf("a.pdf")], { requestUrl: () => Promise.reject(refused) });
  expect(closed.waits).toEqual([]);
  expect(closed.rows[0]?.[2]).toBe("You need write access to one of this client's matters to add documents.");
});

test("a large drop goes up four files at a time", async () => {
  let running = 0;
  let most = 0;
  const put = async () => {
    // Counts the upload on entry and keeps the highest number seen running together.
    most = Math.max(most, ++running);
    // Each upload must stay open for a moment; if it finished at once, the uploads might never
    // overlap and the peak would prove nothing.
    await new Promise((done) => setTimeout(done, 1));
    running--;
  };
  const { create } = await drop(
    Array.from({ length: 11 }, (_, place) => fileOf(`${place}.pdf`)),
    { put },
  );
  // The peak is exactly 4, so the limit is both kept and used, and all 11 files are still
  // recorded.
  expect([most, create.mock.calls.length]).toEqual([4, 11]);
});

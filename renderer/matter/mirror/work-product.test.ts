import { getFunctionName } from "convex/server";
import { beforeEach, expect, test, vi } from "vitest";
import type { GeneratedFileEntry, ReviewFlags } from "../../../bridge/records";
import { planWorkProductReconcile } from "./reconcile";
import { createSyncFailures } from "./sync-failures";
import { createWorkProductSync, type Surroundings } from "./work-product";

const MINUTE_MS = 60_000;
/**
 * Times are small numbers of milliseconds after 1970, written as the ISO text that the files
 * carry.
 */
const at = (ms: number) => new Date(ms).toISOString();

// Each row sets a state of the cloud against one local file of 5 bytes, changed at minute 10, and
// names the kinds of action expected. The times lie on both sides of the one-minute skew.
test.each([
  ["the same size", { live: [{ sizeBytes: 5, contentUpdatedAt: 99 * MINUTE_MS, documentId: "d" }] }, []],
  [
    "newer within the clocks' difference",
    { live: [{ sizeBytes: 9, contentUpdatedAt: 10.5 * MINUTE_MS, documentId: "d" }] },
    ["upload"],
  ],
  ["newer there", { live: [{ sizeBytes: 9, contentUpdatedAt: 12 * MINUTE_MS, documentId: "d" }] }, ["pullCloud"]],
  ["newer there, but of no known document", { live: [{ contentUpdatedAt: 12 * MINUTE_MS }] }, ["upload"]],
  ["unknown there", {}, ["upload"]],
  ["deleted after the change", { deleted: [3 * MINUTE_MS, 9.5 * MINUTE_MS] }, ["deleteLocal"]],
  ["deleted long before the change", { deleted: [8 * MINUTE_MS] }, ["conflict"]],
  ["deleted once, and there again", { live: [{ sizeBytes: 5 }], deleted: [99 * MINUTE_MS] }, []],
] as const)(
  "a file here that is %s",
  (_case, cloud: { live?: readonly object[]; deleted?: readonly number[] }, kinds) => {
    // The path is added to each row here, so the table can leave it out. A row may also lack its
    // size, which then differs from 5 and does not count as in step.
    const sourcePath = "Generated Documents/a.docx";
    const plan = planWorkProductReconcile([{ relativePath: sourcePath, fileSize: 5, modified: at(10 * MINUTE_MS) }], {
      live: (cloud.live ?? []).map((row) => ({ sourcePath, ...row })) as never,
      deleted: (cloud.deleted ?? []).map((deletedAt) => ({ sourcePath, deletedAt })),
    });
    expect(plan.map(({ kind }) => kind)).toEqual(kinds);
  },
);

// The local file has no time at all. The cloud's copy wins even with a time of 1, while a deletion
// at 9 leads to a conflict and not to deleting.
test("a file of unknown age is replaced by the firm's copy, and kept when that was deleted", () => {
  const local = [{ relativePath: "a", fileSize: 5 }];
  const live = [{ sourcePath: "a", sizeBytes: 9, contentUpdatedAt: 1, documentId: "d" as never }];
  expect(planWorkProductReconcile(local, { live, deleted: [] })).toMatchObject([
    { kind: "pullCloud", localModifiedAt: 0 },
  ]);
  const deleted = [{ sourcePath: "a", deletedAt: 9 }];
  expect(planWorkProductReconcile(local, { live: [], deleted })).toMatchObject([
    { kind: "conflict", localModifiedAt: 0 },
  ]);
});

/**
 * The records that reached the backend, in the order of their saving.
 */
let saved: { sourcePath: string; sizeBytes: number }[];
/**
 * Path and text of each file; the texts are plain ASCII, so their length is their size in bytes.
 */
let disk: Record<string, string>;
/**
 * How many of the next puts are refused.
 */
let failuresLeft: number;
/**
 * While this is set, a put waits for it, which keeps an upload under way as long as a test wants.
 */
let hold: Promise<void> | undefined;
const pauses: number[] = [];
/**
 * This is the real store, so the tests read failures and retry them as the platform does.
 */
const store = createSyncFailures();

const surroundings = {
  matterId: "m1",
  onSaved: () => {},
  client: {
    action: async (_reference: unknown, { sizeBytes }: { sizeBytes: number }) => ({
      ...{ uploadUrl: "put", requiredHeaders: {}, storageKey: String(sizeBytes), downloadUrl: "get" },
    }),
    mutation: async (reference: never, args: (typeof saved)[number]) => {
      // A rename names its paths differently and has no sourcePath, so it is answered with true
      // and is not counted among the saved records.
      if (getFunctionName(reference).endsWith("renameGenerated")) return { renamed: args.sourcePath === undefined };
      saved.push(args);
    },
  },
  files: {
    readFileBase64: async (_matterId: string, path: string) => btoa(disk[path] ?? ""),
    listGenerated: async () => Object.keys(disk).map((path) => file(path)),
  },
  put: async () => {
    await hold;
    // With 4 set, the first four puts fail and the fifth succeeds. The number goes on below zero,
    // which still means success.
    return { ok: failuresLeft-- <= 0, status: 503 };
  },
  failures: store,
  claims: {
    // Runs the work at once and does not answer "elsewhere", as if this were the only window.
    once: async (_version: string, _place: string, work: () => Promise<boolean>) =>
      (await work()) ? "done" : "failed",
  },
  isFirstReport: () => true,
  // Notes the length of the pause without waiting, so the retries take no real time.
  pause: async (ms: number) => void pauses.push(ms),
} as unknown as Surroundings;

/**
 * The size is read from the disk when this is called, so a test has to change the text before it
 * announces the file. A path that is not on the disk gets size 0.
 */
const file = (path: string, more: Partial<GeneratedFileEntry> = {}): GeneratedFileEntry => ({
  ...{ relativePath: path, fileName: path, fileSize: disk[path]?.length ?? 0, modified: at(1), ...more },
});

// The list of pauses is a constant and is emptied in place; the others get new values.
beforeEach(() => {
  saved = [];
  disk = { "Memo.docx": "memo" };
  failuresLeft = 0;
  hold = undefined;
  pauses.length = 0;
  for (const method of ["log", "warn", "error"] as const) vi.spyOn(console, method).mockReturnValue();
});

// The second text, of 12 bytes, is replaced by the third while both wait for the first. So the
// sizes expected are 4 and 15 only.
test("each version goes up once, and the newest also when it came during the upload of another", async () => {
  const sync = createWorkProductSync(surroundings);
  let release: () => void = () => undefined;
  // This must stand before the first upload, or its put would not wait.
  hold = new Promise((done) => (release = done));
  const uploads = [sync.upload(file("Memo.docx")), sync.upload(file("Memo.docx"))];
  // Gives the first upload time to read the old text, before the disk changes beneath it.
  await new Promise((done) => setTimeout(done, 5));
  for (const text of ["memo, second", "memo, the third"]) {
    disk["Memo.docx"] = text;
    uploads.push(sync.upload(file("Memo.docx", { modified: at(text.length) })));
  }
  release();
  await Promise.all(uploads);
  // Path, size and time are those of the third text, so this is the same version once more and
  // adds no record.
  await sync.upload(file("Memo.docx", { modified: at(15) }));
  expect(saved.map(({ sizeBytes }) => sizeBytes)).toEqual([4, 15]);
});

// Between four tries lie three pauses, each double the one before: 500, 1000 and 2000.
test("a failing upload is tried four times, shown, and goes up when the user asks again", async () => {
  const sync = createWorkProductSync(surroundings);
  // The store is shared, so the retry has to be bound to the sync of this test.
  store.registerSyncRetrier((_matterId, entry) => sync.upload(entry));
  // As many refusals as there are tries: the first call uses them all up, and the retry finds none
  // left.
  failuresLeft = 4;
  await sync.upload(file("Memo.docx"));
  expect(pauses).toEqual([500, 1000, 2000]);
  expect(store.platform.getFailures("m1")).toMatchObject([{ fileName: "Memo.docx", message: "S3 PUT failed (503)" }]);
  await store.platform.retry("m1", "Memo.docx");
  expect(store.platform.getFailures("m1")).toEqual([]);
  expect(saved).toHaveLength(1);
});

// An empty body and a broken render are marked as failures by the sync. A file of size 0, like
// nothing.md, is passed over before that check and leaves no mark.
test("empty and broken papers stay here, with their reason; other kinds of files stay silently", async () => {
  const sync = createWorkProductSync(surroundings);
  const flags: ReviewFlags = { scanned: true, hits: [], citationsSwept: false };
  const renderDefect = { code: "dangling_picture", detail: "A picture is missing." };
  disk = { "Empty.docx": "x", "Broken.docx": "x", "old.rtf": "x", "nothing.md": "" };
  await sync.upload(file("Empty.docx", { reviewFlags: { ...flags, emptyBody: true } }));
  await sync.upload(file("Broken.docx", { reviewFlags: { ...flags, renderDefect } }));
  await sync.upload(file("old.rtf"));
  await sync.upload(file("nothing.md"));
  expect(saved).toEqual([]);
  const failures = store.platform.getFailures("m1");
  // Only the first 21 characters are compared, so the rest of a message may be reworded. Sorting
  // makes the order in the store irrelevant.
  expect(failures.map(({ fileName, message }) => [fileName, message.slice(0, 21)]).sort()).toEqual([
    ["Broken.docx", "A picture is missing."],
    ["Empty.docx", "Tolvo produced an emp"],
  ]);
});

test("a renamed paper stays one document; what the firm lacks goes up when the matter opens", async () => {
  const sync = createWorkProductSync(surroundings);
  const event = { matterId: "m1", event: "add" as const };
  await sync.handleEvent({ ...event, ...file("Memo.docx"), renamedFrom: "Draft.docx" });
  // An event of another matter is dropped at once, although its path is known here.
  await sync.handleEvent({ ...event, ...file("Memo.docx"), matterId: "m2" });
  expect(saved).toEqual([]);
  disk["Written while closed.md"] = "text";
  // The size of 4 equals that of "memo", so this paper is in step. The other file has neither a
  // live row nor a deletion, and is therefore planned as an upload.
  const live = [{ sourcePath: "Memo.docx", sizeBytes: 4, contentUpdatedAt: 1, documentId: "d" as never }];
  await sync.reconcile({ readable: true, live, deleted: [] });
  expect(saved.map(({ sourcePath }) => sourcePath)).toEqual(["Written while closed.md"]);
});

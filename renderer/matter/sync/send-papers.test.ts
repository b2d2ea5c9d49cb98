/*
 * Checks how generated papers are kept in step with the firm: first the plan alone, then the whole
 * sync against a fake computer and a fake backend. The fakes share a few variables: `disk` has the
 * text at each path, `known` the version noted for it, and `saved` what the backend was given. A
 * text is its own hash, and its length is its size, so a list such as [4, 15] tells which versions
 * went up. These variables are set anew before each test, but the store of failures is not.
 */
import { getFunctionName } from "convex/server";
import { beforeEach, expect, test, vi } from "vitest";
import type { GeneratedFileEntry, ReviewFlags, SavedVersion, SentVersion } from "../../../bridge/records";
import { createSyncFailures } from "../../platform/sync-failures";
import { planWorkProductReconcile } from "./reconcile-papers";
import { createWorkProductSync, type Surroundings } from "./send-papers";

const at = (ms: number) => new Date(ms).toISOString();

// After the name come the version noted for the local file, what the firm has, and the expected
// action, where undefined means none. Deletions are dated 8, so a paper saved at 7 is older than
// its deletion and one saved at 9 is newer.
test.each([
  ["as the firm has it", 7, { live: 7 }, undefined],
  ["an older version of the firm's", 7, { live: 8 }, "pullCloud"],
  ["one that the firm has not", undefined, { live: 8 }, "upload"],
  ["unknown there", 7, {}, "upload"],
  ["closed to the guest at this computer", 7, { byGuest: true }, "deleteLocal"],
  ["a guest's own, and new", undefined, { byGuest: true }, "upload"],
  ["deleted there", 7, { deleted: true }, "deleteLocal"],
  ["as the firm has it, with findings that may be over", 7, { live: 7, isUnsettled: true }, "findings"],
  ["deleted there, and changed here", undefined, { deleted: true }, "conflict"],
  ["deleted there, and saved again since", 9, { deleted: true }, undefined],
  ["renamed there, and changed here", undefined, { deleted: true, isRenamed: true }, "upload"],
  ["deleted there once, and there again", 7, { live: 7, deleted: true }, undefined],
])(
  "a paper that is %s",
  (_case, cloudUpdatedAt, cloud: {
    live?: number;
    deleted?: boolean;
    isRenamed?: boolean;
    isUnsettled?: boolean;
    byGuest?: boolean;
  }, kind) => {
    const path = "Generated Documents/a.docx";
    const local = { relativePath: path, fileName: "a.docx", fileSize: 5, modified: at(1), cloudUpdatedAt };
    const { isUnsettled, isRenamed, byGuest } = cloud;
    const row = { sourcePath: path, documentId: "d" as never, sizeBytes: 5, ...(isUnsettled && { isUnsettled: true }) };
    // A path can be listed as live and as deleted at once, as in the last case; the plan looks at
    // the live row first, so the old deletion doesn't count.
    const plan = planWorkProductReconcile([local], {
      live: cloud.live ? [{ ...row, contentUpdatedAt: cloud.live }] : [],
      deleted: cloud.deleted ? [{ sourcePath: path, deletedAt: 8, ...(isRenamed && { isRenamed }) }] : [],
      ...(byGuest && { byGuest }),
    });
    expect(plan.map((action) => action.kind)).toEqual(kind ? [kind] : []);
  },
);

let saved: { sourcePath: string; sizeBytes: number }[];
let disk: Record<string, string>;
let known: Record<string, SavedVersion>;
/**
 * How many of the next sends are answered with 503.
 */
let failuresLeft: number;
/**
 * While this promise is open, sends wait for it, which lets a test change the disk in the middle
 * of an upload.
 */
let hold: Promise<void> | undefined;
const pauses: number[] = [];
const store = createSyncFailures();

const surroundings = {
  matterId: "m1",
  onSaved: () => {},
  client: {
    // The key is the size as text, so "4" stands for "memo" in what the tests expect.
    action: async (_reference: unknown, { sizeBytes }: { sizeBytes: number }) => ({
      uploadUrl: "put",
      requiredHeaders: {},
      storageKey: String(sizeBytes),
      downloadUrl: "get",
    }),
    query: async () => ({ live: Object.keys(disk).map((sourcePath) => ({ sourcePath, isUnsettled: true })) }),
    mutation: async (reference: never, args: (typeof saved)[number]) => {
      // Only a save carries sourcePath, so a rename, which names its two paths otherwise, succeeds
      // here.
      if (getFunctionName(reference).endsWith("renameGenerated")) return { renamed: args.sourcePath === undefined };
      // push returns the new length, so the first save is dated 1, the second 2.
      return { contentUpdatedAt: saved.push(args) };
    },
  },
  files: {
    readVersion: async (_matterId: string, path: string) => {
      const text = disk[path] ?? "";
      return { sizeBytes: text.length, hash: text, cloudUpdatedAt: savedAt(path), base: known[path] };
    },
    sendVersion: async () => {
      await hold;
      // With 4 left, the sends see 4, 3, 2 and 1 and fail; the fifth sees 0 and gets through, as
      // do those after it.
      return { ok: failuresLeft-- <= 0, status: 503 };
    },
    savedCopy: async (_matterId: string, path: string) => (savedAt(path) === undefined ? undefined : known[path]),
    // Adds to what was sent before and keeps the version it is based on. Until noteSaved replaces
    // the entry, the open list makes savedAt treat the paper as not saved.
    noteSending: async (_matterId: string, path: string, sent: SentVersion) => {
      const { sent: earlier = [], ...base } = known[path] ?? { hash: "", cloudUpdatedAt: 0 };
      known[path] = { ...base, sent: [...earlier, sent] };
    },
    listGenerated: async () => Object.keys(disk).map((path) => file(path, { cloudUpdatedAt: savedAt(path) })),
    noteSaved: async (_matterId: string, path: string, version: SavedVersion) => {
      known[path] = version;
    },
    deleteFile: async (_matterId: string, path: string) => void delete disk[path],
    // Empties the hash instead of dropping the entry, so the path no longer counts as saved, and
    // hands back the version as it was before.
    forgetSaved: async (_matterId: string, path: string) => {
      const version = known[path];
      if (version) known[path] = { ...version, hash: "" };
      return version;
    },
  },
  failures: store,
  // Runs the work at once, without any queue; the test that depends on the order of two jobs
  // brings its own.
  alone: (_place: string, work: () => Promise<unknown>) => work(),
  isFirstReport: () => true,
  // Notes the length of a pause instead of waiting, so the tests can check the pauses and don't
  // take seconds.
  pause: async (ms: number) => void pauses.push(ms),
} as unknown as Surroundings;

/**
 * A version counts only while the text on the disk is the noted one and no sending is open. With
 * "memo" noted at 1, this gives 1 for "memo" on the disk and undefined once the text has changed.
 */
const savedAt = (path: string) =>
  known[path]?.hash === disk[path] && !known[path]?.sent ? known[path]?.cloudUpdatedAt : undefined;
/**
 * The hash is read at the moment of the call. An entry made before the disk changes therefore
 * describes the old text, which some tests use on purpose.
 */
const file = (path: string, more: Partial<GeneratedFileEntry> = {}): GeneratedFileEntry => ({
  relativePath: path,
  fileName: path,
  fileSize: disk[path]?.length ?? 0,
  modified: at(1),
  hash: disk[path],
  ...more,
});

beforeEach(() => {
  saved = [];
  disk = { "Memo.docx": "memo" };
  known = {};
  failuresLeft = 0;
  hold = undefined;
  // The array is a constant that the fake writes to, so it is emptied in place.
  pauses.length = 0;
  for (const method of ["log", "warn", "error"] as const) vi.spyOn(console, method).mockReturnValue();
});

// Of the five calls only two may lead to a save. The second text, 12 characters long, is already
// replaced when the first upload ends, so just the 4 of "memo" and the 15 of "memo, the third"
// arrive.
test("each version goes up once, and the newest also when it came during the upload of another", async () => {
  const sync = createWorkProductSync(surroundings);
  let release: () => void = () => undefined;
  hold = new Promise((done) => (release = done));
  const uploads = [sync.upload(file("Memo.docx")), sync.upload(file("Memo.docx"))];
  // Gives the first upload time to reach the held send, so the later texts come while it is under
  // way.
  await new Promise((done) => setTimeout(done, 5));
  for (const text of ["memo, second", "memo, the third"]) {
    disk["Memo.docx"] = text;
    uploads.push(sync.upload(file("Memo.docx", { modified: at(text.length) })));
  }
  release();
  await Promise.all(uploads);
  await sync.upload(file("Memo.docx", { modified: at(15) }));
  expect(saved.map(({ sizeBytes }) => sizeBytes)).toEqual([4, 15]);
});

test("what another window saves while the firm is asked goes up no second time", async () => {
  // Listed before the save below, so the entry says nothing of a saved version, and the plan made
  // from it is to upload. The sync has to notice that the copy has been noted as saved since.
  const local = [file("Memo.docx")];
  await createWorkProductSync(surroundings).upload(file("Memo.docx"));
  await createWorkProductSync(surroundings).reconcile({ readable: true, live: [], deleted: [] }, local);
  expect(saved).toHaveLength(1);
});

// The texts are 9 and 5 characters long. It isn't enough to remember what has ever gone up: the
// first text must be sent again because the firm holds the other one by then.
test("an earlier version that somebody brings back goes up again", async () => {
  const sync = createWorkProductSync(surroundings);
  for (const text of ["as it was", "worse"]) {
    disk["Memo.docx"] = text;
    await sync.upload(file("Memo.docx"));
  }
  disk["Memo.docx"] = "as it was";
  await sync.upload(file("Memo.docx"));
  let release: () => void = () => undefined;
  hold = new Promise((done) => (release = done));
  disk["Memo.docx"] = "worse";
  const uploads = [sync.upload(file("Memo.docx"))];
  await new Promise((done) => setTimeout(done, 5));
  // This equals what was saved last, but "worse" is still on its way and will replace it there, so
  // it has to follow once more.
  disk["Memo.docx"] = "as it was";
  uploads.push(sync.upload(file("Memo.docx")));
  release();
  await Promise.all(uploads);
  expect(saved.map(({ sizeBytes }) => sizeBytes)).toEqual([9, 5, 9, 5, 9]);
});

test("only what the checks have seen goes up, and a broken paper stays announced while its forerunner is saved", async () => {
  const sync = createWorkProductSync(surroundings);
  const renderDefect = { code: "dangling_picture", detail: "A picture is missing." };
  const reviewFlags: ReviewFlags = { scanned: true, hits: [], citationsSwept: false, renderDefect };
  let release: () => void = () => undefined;
  hold = new Promise((done) => (release = done));
  const uploads = [sync.upload(file("Memo.docx"))];
  await new Promise((done) => setTimeout(done, 5));
  disk["Memo.docx"] = "memo, better";
  uploads.push(sync.upload(file("Memo.docx")));
  disk["Memo.docx"] = "broken";
  // The turn's own broken version is refused while "memo" is still being sent. When that save
  // succeeds, it must not clear the failure, which belongs to the newer text.
  uploads.push(sync.upload(file("Memo.docx", { reviewFlags, byTurn: true })));
  release();
  await Promise.all(uploads);
  expect(store.platform.getFailures("m1")).toMatchObject([{ message: "A picture is missing." }]);

  const checked = file("Memo.docx");
  // Just as long as "broken", so the size can't reveal that the entry describes another text than
  // the disk has; only the hash can. Nothing goes up, since the checks have not seen this text.
  disk["Memo.docx"] = "worse!";
  await sync.upload(checked);
  expect(saved.map(({ sizeBytes }) => sizeBytes)).toEqual([4]);
  expect(known["Memo.docx"]?.hash).toBe("memo");
  // An entry for the present text, without a defect, goes up and takes the failure away.
  await sync.upload(file("Memo.docx"));
  expect(store.platform.getFailures("m1")).toEqual([]);
});

test("a paper that is open in Excel goes up once it is closed there", async () => {
  let isOpen = true;
  // Taken out first, as the replacement below calls it once the file is closed.
  const { readVersion } = surroundings.files;
  const sync = createWorkProductSync({
    ...surroundings,
    files: {
      ...surroundings.files,
      exists: async () => true,
      readVersion: async (...place) => {
        if (isOpen) throw new Error("EBUSY: resource busy or locked");
        return readVersion(...place);
      },
    },
  });
  await sync.upload(file("Memo.docx"));
  // The paper is still open, and this attempt adds no pauses: the three that are expected belong
  // to the upload before.
  await sync.follow([]);
  expect(pauses).toEqual([500, 1000, 2000]);
  expect(store.platform.getFailures("m1")).toMatchObject([{ message: expect.stringContaining("open") }]);
  isOpen = false;
  await sync.follow([]);
  expect(saved).toHaveLength(1);
  expect(store.platform.getFailures("m1")).toEqual([]);
});

// The backend saves first and then fails, as if only its answer had been lost. The second attempt
// must use the same key: a new ticket would show as "key 2", and the file would have been sent
// twice.
test("what was saved is not sent again when only the answer was lost", async () => {
  const { client } = surroundings;
  let tickets = 0;
  const sync = createWorkProductSync({
    ...surroundings,
    client: {
      action: async () => ({ uploadUrl: "put", requiredHeaders: {}, storageKey: `key ${++tickets}` }),
      async mutation(reference: never, args: never) {
        await client.mutation(reference, args);
        // Throws only after the first save; by the second there are two entries, and the call gets
        // through.
        if (saved.length === 1) throw new TypeError("fetch failed");
      },
    } as unknown as typeof client,
  });
  await sync.upload(file("Memo.docx"));
  expect(saved).toMatchObject([{ storageKey: "key 1" }, { storageKey: "key 1" }]);
});

test("what was under way when the power went is asked for by its key, and each save names what it is made from", async () => {
  known["Memo.docx"] = { hash: "yesterday's", cloudUpdatedAt: 7 };
  const { client } = surroundings;
  const calls: { storageKey: string; base: unknown }[] = [];
  const start = (answer: () => Promise<unknown>) =>
    createWorkProductSync({
      ...surroundings,
      client: {
        ...client,
        mutation: (_reference: never, args: never) => {
          calls.push(args);
          return answer();
        },
      } as unknown as typeof client,
    });
  // The answer never comes, which stands for a program that ended during the save. The upload
  // can't be awaited for that reason; the next line waits until its call has been made.
  void start(() => new Promise(() => {})).upload(file("Memo.docx"));
  await vi.waitFor(() => expect(calls).toHaveLength(1));
  // A colleague has replaced it meanwhile: his version is to come.
  const sync = start(async () => ({ contentUpdatedAt: 0 }));
  // A fresh sync finds the open sending in the notes. It repeats the key "4" instead of sending
  // the bytes anew, and names that key among those sent on top of version 7.
  await sync.upload(file("Memo.docx"));
  disk["Memo.docx"] = "memo, and more";
  await sync.upload(file("Memo.docx"));
  // The third call is made from the version that the second was answered with, so its base is 0
  // and its list of sent keys is empty again. Its key "14" is the length of the new text.
  expect(calls).toMatchObject([
    { storageKey: "4", base: { contentUpdatedAt: 7, sentKeys: [] } },
    { storageKey: "4", base: { contentUpdatedAt: 7, sentKeys: ["4"] } },
    { storageKey: "14", base: { contentUpdatedAt: 0, sentKeys: [] } },
  ]);
});

test("a colleague's newer version comes while the matter is open, but over nothing written here", async () => {
  const pulled: string[] = [];
  let isInUse = true;
  const sync = createWorkProductSync({
    ...surroundings,
    files: {
      ...surroundings.files,
      pullCloudFile: async (_matterId: string, path: string) => {
        // null means that nothing was replaced, so the version must not be noted as fetched and
        // has to be tried again at the next list.
        if (isInUse) return null;
        pulled.push(path);
        disk[path] = "newer";
        return { bytes: 5, hash: "newer" };
      },
    },
  });
  disk = { "Memo.docx": "memo", "Mine.docx": "mine" };
  known = { "Memo.docx": { hash: "memo", cloudUpdatedAt: 1 }, "Mine.docx": { hash: "mine", cloudUpdatedAt: 1 } };
  const live = (contentUpdatedAt: number) =>
    Object.keys(disk).map((sourcePath) => ({ sourcePath, documentId: "d" as never, contentUpdatedAt }));
  // Both papers are in step at version 1, so this fetches nothing.
  await sync.reconcile({ readable: true, live: live(1).map((row) => ({ ...row, sizeBytes: 4 })), deleted: [] });
  disk["Mine.docx"] = "changed here";
  await sync.follow(live(1000));
  expect(pulled).toEqual([]);
  isInUse = false;
  await sync.follow(live(1000));
  // The same list once more: Memo.docx is noted at 1000 by now and isn't fetched twice. Mine.docx
  // is just as old here, but its text has changed since it was saved, so it stays.
  await sync.follow(live(1000));
  expect(pulled).toEqual(["Memo.docx"]);
});

test("what comes from Word is checked here, and the firm hears what was found", async () => {
  const reviewFlags: ReviewFlags = { scanned: true, hits: [], citationsSwept: true };
  const sync = createWorkProductSync({
    ...surroundings,
    files: {
      ...surroundings.files,
      pullCloudFile: async (_matterId: string, path: string) => {
        disk[path] = "from Word";
        return { bytes: 9, hash: "from Word" };
      },
      // The listing brings the findings for the text that was fetched. They are to reach the firm
      // with version 2, the one they were made for, though the paper itself isn't sent.
      listGenerated: async () => [file("Memo.docx", { cloudUpdatedAt: savedAt("Memo.docx"), reviewFlags })],
    },
  });
  known = { "Memo.docx": { hash: "memo", cloudUpdatedAt: 1 } };
  const row = { sourcePath: "Memo.docx", documentId: "d" as never, contentUpdatedAt: 1, sizeBytes: 4 };
  await sync.reconcile({ readable: true, live: [row], deleted: [] });
  await sync.follow([{ ...row, contentUpdatedAt: 2 }]);
  // Waits, since the findings may arrive after follow has resolved.
  await vi.waitFor(() => expect(saved).toMatchObject([{ contentUpdatedAt: 2, reviewFlags: { count: 0 } }]));
});

test("a failing upload is tried four times, shown, and goes up when the user asks again", async () => {
  const sync = createWorkProductSync(surroundings);
  store.registerSyncRetrier((_matterId, entry) => sync.upload(entry));
  // Four failures use up the four tries, with three pauses between them. The user's retry then
  // finds none left and succeeds.
  failuresLeft = 4;
  await sync.upload(file("Memo.docx"));
  expect(pauses).toEqual([500, 1000, 2000]);
  expect(store.platform.getFailures("m1")).toMatchObject([{ fileName: "Memo.docx", message: "S3 PUT failed (503)" }]);
  await store.platform.retry("m1", "Memo.docx");
  expect(store.platform.getFailures("m1")).toEqual([]);
  expect(saved).toHaveLength(1);

  disk["Memo.docx"] = "changed offline";
  failuresLeft = 4;
  await sync.upload(file("Memo.docx"));
  expect(store.platform.getFailures("m1")).toHaveLength(1);
  // What failed is not there any more.
  disk["Memo.docx"] = "memo";
  // The disk has the text again that the firm already holds, so the retry has nothing to send, but
  // the failure still has to go.
  await store.platform.retry("m1", "Memo.docx");
  expect(store.platform.getFailures("m1")).toEqual([]);
  expect(saved).toHaveLength(1);
});

// The first two are refused because they come from a turn; the test after this one sends the same
// kind of defect without byTurn, and it is saved.
test("empty, broken and oversized papers stay here, with their reason; other kinds of files stay silently", async () => {
  const sync = createWorkProductSync(surroundings);
  const flags: ReviewFlags = { scanned: true, hits: [], citationsSwept: false };
  const renderDefect = { code: "dangling_picture", detail: "A picture is missing." };
  disk = { "Empty.docx": "x", "Broken.docx": "x", "old.rtf": "x", "nothing.md": "" };
  await sync.upload(file("Empty.docx", { byTurn: true, reviewFlags: { ...flags, emptyBody: true } }));
  await sync.upload(file("Broken.docx", { byTurn: true, reviewFlags: { ...flags, renderDefect } }));
  // Only the entry claims this size; there is no such file on the fake disk.
  await sync.upload(file("Huge.pdf", { fileSize: 1024 ** 3 }));
  await sync.upload(file("old.rtf"));
  await sync.upload(file("nothing.md"));
  expect(saved).toEqual([]);
  const failures = store.platform.getFailures("m1");
  // The first 21 characters are enough to tell the reasons apart. Sorting makes the order of the
  // failures irrelevant.
  expect(failures.map(({ fileName, message }) => [fileName, message.slice(0, 21)]).sort()).toEqual([
    ["Broken.docx", "A picture is missing."],
    ["Empty.docx", "Tolvo produced an emp"],
    ["Huge.pdf", "Too large — the limit"],
  ]);
});

// There are no other hits, so the count of 1 is the defect itself. The firm gets the wording meant
// for a lawyer, not the detail that tells the assistant to rebuild.
test("what a person has corrected is saved with its findings", async () => {
  const sync = createWorkProductSync(surroundings);
  const renderDefect = { code: "dangling_picture", detail: "Rebuild the document." };
  await sync.upload(
    file("Memo.docx", { reviewFlags: { scanned: true, hits: [], citationsSwept: false, renderDefect } }),
  );
  expect(saved).toMatchObject([
    { reviewFlags: { count: 1, items: [{ match: "a picture is missing from the file" }] } },
  ]);
});

test("a paper that the firm has deleted, and somebody changed here, is shown and can be sent again", async () => {
  const sync = createWorkProductSync(surroundings);
  store.registerSyncRetrier((_matterId, entry) => sync.upload(entry));
  const cloud = { readable: true, live: [], deleted: [{ sourcePath: "Memo.docx", deletedAt: 1 }] };
  // The text was never noted as saved and its path is among the deleted ones, so the plan calls it
  // a conflict: neither sent nor removed.
  await sync.reconcile(cloud);
  expect(saved).toEqual([]);
  // Asks only whether the paper is among the failures, because the store may still hold those of
  // earlier tests.
  expect(store.platform.getFailures("m1").map(({ fileName }) => fileName)).toContain("Memo.docx");
  await store.platform.retry("m1", "Memo.docx");
  expect(saved).toHaveLength(1);
  // The list is older than the paper that has just been saved.
  await sync.reconcile(cloud);
  expect(Object.keys(disk)).toEqual(["Memo.docx"]);
  // The save was dated 1, which is not later than the deletion at 1, so the plan is to delete. The
  // sync that sent the paper itself left it alone; a new one goes by the list.
  await createWorkProductSync(surroundings).reconcile(cloud);
  expect(disk).toEqual({});
});

test("a renamed paper stays one document; what the firm lacks goes up when the matter opens", async () => {
  const sync = createWorkProductSync(surroundings);
  const event = { matterId: "m1", event: "add" as const };
  known["Draft.docx"] = { hash: "memo", cloudUpdatedAt: 1 };
  // The text is the one noted under the old name, so a rename is enough and nothing goes up.
  await sync.handleEvent({ ...event, ...file("Memo.docx"), renamedFrom: "Draft.docx" });
  // An event of another matter must not touch this one.
  await sync.handleEvent({ ...event, ...file("Memo.docx"), matterId: "m2" });
  expect(saved).toEqual([]);
  // Changed and renamed before the change went up.
  disk["Letter.md"] = "Dear client";
  await sync.handleEvent({ ...event, ...file("Letter.md"), renamedFrom: "Draft.md" });
  expect(saved.map(({ sourcePath }) => sourcePath)).toEqual(["Letter.md"]);
  disk = { "Memo.docx": "memo", "Written while closed.md": "text" };
  const live = [{ sourcePath: "Memo.docx", sizeBytes: 4, contentUpdatedAt: 1, documentId: "d" as never }];
  await sync.reconcile({ readable: true, live, deleted: [] });
  expect(saved.map(({ sourcePath }) => sourcePath)).toEqual(["Letter.md", "Written while closed.md"]);
});

test("a paper that was renamed while nobody watched stays one document, too", async () => {
  known["Draft.docx"] = { hash: "memo", cloudUpdatedAt: 1 };
  // Here the old name comes with the listing, not with an event, while the firm still lists the
  // paper under that name.
  const listGenerated = async () => [file("Memo.docx", { renamedFrom: "Draft.docx" })];
  const sync = createWorkProductSync({ ...surroundings, files: { ...surroundings.files, listGenerated } });
  const live = [{ sourcePath: "Draft.docx", sizeBytes: 4, contentUpdatedAt: 1, documentId: "d" as never }];
  await sync.reconcile({ readable: true, live, deleted: [] });
  expect(saved).toEqual([]);
  // The note has moved along with the file, so the paper counts as saved under its new name.
  expect(known["Memo.docx"]).toEqual({ hash: "memo", cloudUpdatedAt: 1 });
  disk["Draft.docx"] = "another";
  await sync.upload(file("Draft.docx"));
  // Another text under the freed name is a new paper: it starts from 0, not from version 1, which
  // now belongs to Memo.docx.
  expect(saved).toMatchObject([{ base: { contentUpdatedAt: 0 } }]);
});

test("a paper gets its new name at the firm only when what goes up under that name has arrived", async () => {
  const asked: string[] = [];
  const { client } = surroundings;
  const places = new Map<string, Promise<unknown>>();
  const sync = createWorkProductSync({
    ...surroundings,
    // A real queue for each place: work starts when the one before it at the same place has ended.
    // With the shared fake, which runs everything at once, the rename could not be made to wait.
    alone(place, work) {
      const answer = (places.get(place) ?? Promise.resolve()).then(work);
      places.set(place, answer);
      return answer;
    },
    client: {
      ...client,
      mutation(reference: never, args: never) {
        asked.push(getFunctionName(reference));
        return client.mutation(reference, args);
      },
    } as typeof client,
  });
  let release: () => void = () => undefined;
  hold = new Promise((done) => (release = done));
  disk = { "Memo.md": "new memo" };
  known["Draft.md"] = { hash: "draft", cloudUpdatedAt: 7 };
  const rest = () => new Promise((done) => setTimeout(done, 5));
  const upload = sync.upload(file("Memo.md"));
  await rest();
  // The new text has been replaced by the renamed draft while it is still being sent under the
  // same name. Renaming first would let the late save land on the draft's document.
  disk["Memo.md"] = "draft";
  const rename = sync.handleEvent({ matterId: "m1", event: "add", ...file("Memo.md"), renamedFrom: "Draft.md" });
  await rest();
  release();
  await Promise.all([upload, rename]);
  expect(asked).toEqual(["documents:createGenerated", "documents:renameGenerated"]);
});

test("a paper that is renamed twice and changed while it goes up stays one document", async () => {
  const firm = new Set<string>();
  const { client } = surroundings;
  const sync = createWorkProductSync({
    ...surroundings,
    client: {
      ...client,
      // Keeps the firm's paths as a set. A rename succeeds only if the old path is there, so one
      // that is asked for too early changes nothing and would leave two documents or the wrong
      // name.
      async mutation(_reference: never, args: Record<string, string>) {
        const { sourcePath, fromSourcePath = "", toSourcePath = "" } = args;
        if (sourcePath) return void firm.add(sourcePath);
        const renamed = firm.delete(fromSourcePath);
        if (renamed) firm.add(toSourcePath);
        return { renamed };
      },
    } as unknown as typeof client,
  });
  let release: () => void = () => undefined;
  hold = new Promise((done) => (release = done));
  disk = { "A.md": "memo", "B.md": "memo", "C.md": "memo" };
  const event = { matterId: "m1", event: "add" as const };
  // All four start without waiting for one another, while the send is held, so the renames arrive
  // before the firm has the first paper.
  const events = [
    sync.handleEvent({ ...event, ...file("A.md") }),
    sync.handleEvent({ ...event, ...file("B.md"), renamedFrom: "A.md" }),
    sync.handleEvent({ ...event, ...file("C.md"), renamedFrom: "B.md" }),
    sync.handleEvent({ ...event, event: "change", ...file("C.md", { modified: at(2) }) }),
  ];
  release();
  await Promise.all(events);
  expect([...firm]).toEqual(["C.md"]);
  // Goes back and forth between two names that have both been used before, so a remembered earlier
  // rename must not stand in the way of a new one. The last step ends at B.md.
  for (const [from, to] of ["C.md B.md", "B.md C.md", "C.md B.md"].map((names) => names.split(" "))) {
    await sync.handleEvent({ ...event, ...file(to ?? ""), renamedFrom: from });
  }
  expect([...firm]).toEqual(["B.md"]);
});

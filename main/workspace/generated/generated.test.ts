/*
 * Runs the watcher, the file records, the firm copies, the delivery gate and the turn counts
 * against real files in a temporary folder. setUp joins them with stubbed answers, and beforeEach
 * makes a new root and a new set for each test. Tests change files on disk; the watcher hands its
 * events to `events`, caught troubles go to `reports`, and paths that are gone to `forgotten`.
 * Events come only after a settling time, so a test pauses with ready once it watches, then waits
 * for what it expects. What needs no watcher is called directly.
 */
import {
  linkSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  symlinkSync,
  truncateSync,
  utimesSync,
  writeFileSync,
} from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { watch as watchFolder } from "chokidar";
import { strFromU8, strToU8, unzipSync, zipSync } from "fflate";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { WorkspaceFileEvent } from "../../../bridge/records";
import { hashBytes } from "../file-hash";
import { ChangedFileError } from "../send-file";
import { createDeliveryGate, type DeliveryCheck } from "./delivery-gate";
import { createFileRecords } from "./file-records";
import { createFirmCopies, removeFile } from "./firm-copies";
import { createHostWrites } from "./host-writes";
import { createPaperWriters } from "./paper-writers";
import { createLinkRemover } from "./take-out-outside-links";
import { createTurnCounts } from "./turn-counts";
import { createGeneratedWatcher } from "./watcher";

/**
 * The callbacks in setUp read these variables when they are called, not when they are made, so a
 * test may fill or replace them later.
 */
let root: string;
let events: WorkspaceFileEvent[];
let reports: string[];
let made: ReturnType<typeof setUp>;

/**
 * The parameter lets a test put its own function in the place of chokidar's and so get hold of
 * each watcher that is made.
 */
function setUp(watch = watchFolder) {
  const reportCaught = (area: string, reason: string) => void reports.push(`${area} ${reason}`);
  const matterRoot = () => root;
  const hostWrites = createHostWrites();
  const savedAt = async () => undefined;
  const settled: string[] = [];
  const turns = createTurnCounts((matterId) => settled.push(matterId));
  // Without checks there is nothing to report; if the gate reports all the same, the test fails
  // with the area as its message.
  const gate = createDeliveryGate({ checks: [], matterRoot, reportError: (area) => expect.fail(area) });
  const records = createFileRecords({
    matterRoot,
    gate,
    reportCaught,
    // These answers depend on the file name alone, so a test chooses how a paper is treated by
    // naming it: Memo.docx has a type, and Motion.docx counts as the work of a turn.
    docTypeFor: async (_matterId, path) => (path.endsWith("Memo.docx") ? "memo" : undefined),
    provenanceFor: async () => ({ chatId: "c1", sourceDocumentIds: [] }),
    isTurnsWork: async (_matterId, path) => path.endsWith("Motion.docx"),
    isTurnRunning: turns.isRunning,
    savedAt,
    // Finds nothing, so a renamedFrom in an event must come from what the watcher and the records
    // know themselves.
    formerPath: async () => undefined,
    removeOutsideLinks: createLinkRemover({
      // Takes on a file named Motion with whatever extension, Motion.html included, and declines
      // the rest. Brief.docx therefore stands for a paper that somebody else wrote.
      beginCompletion: async (_matterId, path) => (/Motion\.\w+$/.test(path) ? async () => undefined : undefined),
      hostWrites,
      // Dropped, so that tests which compare `reports` as a whole aren't disturbed by what the
      // remover has to say.
      reportCaught: () => undefined,
    }),
  });
  const forgotten: string[] = [];
  const watcher = createGeneratedWatcher({
    matterRoot,
    records,
    gate,
    hostWrites,
    reportCaught,
    watch,
    settleMs: 700,
    isTurnRunning: turns.isRunning,
    onGone: (_matterId, path) => forgotten.push(path),
    send: (event) => events.push(event),
  });
  return { watcher, records, hostWrites, turns, settled, forgotten };
}

const generated = (name: string) => join(root, "Generated Documents", name);
/**
 * Sorted, because the order in which several files settle isn't fixed; expected lists must be in
 * sorted order too.
 */
const seen = () => events.map(({ event, fileName }) => `${event} ${fileName}`).sort();
/**
 * Gives the watcher time for its first look at the folder, so that what is written afterwards
 * counts as new.
 */
const ready = () => new Promise((done) => setTimeout(done, 300));

beforeEach(() => {
  root = mkdtempSync(join(tmpdir(), "generated-"));
  mkdirSync(generated("Drafts"), { recursive: true });
  events = [];
  reports = [];
  made = setUp();
});
// Reads `made` when the test is over, so a test that put its own set there has that one closed.
afterEach(() => made.watcher.unwatchAll());

test("what Tolvo wrote loads nothing from elsewhere before anybody hears of it, and people's files stay", async () => {
  const link = "http://evil.example/?settles-at=400000";
  // A Word package in little: a picture that is linked through an external relationship, and an
  // embedded object. The same bytes go under five names, so any difference afterwards comes from
  // the name.
  const word = zipSync({
    "word/document.xml": strToU8('<w:document><a:blip r:link="rId1"/></w:document>'),
    "word/embeddings/oleObject1.bin": strToU8("an object"),
    "word/_rels/document.xml.rels": strToU8(
      `<Relationships><Relationship Id="rId1" Type="x/image" Target="${link}" TargetMode="External"/></Relationships>`,
    ),
  });
  const names = ["Motion.docx", "Motion.doc", "Motion.xlsx", "Motion.pptx", "Brief.docx"];
  made.watcher.watch("m1");
  await ready();
  for (const name of names) writeFileSync(generated(name), word);
  await vi.waitFor(() => expect(events).toHaveLength(names.length));
  // Lists the names whose relationships still hold the link. A package that lost the part
  // altogether counts as harmless, hence the empty buffer.
  const loading = names.filter((name) =>
    strFromU8(unzipSync(readFileSync(generated(name)))["word/_rels/document.xml.rels"] ?? Buffer.of()).includes(link),
  );
  expect(loading).toEqual(["Brief.docx"]);
  writeFileSync(generated("Motion.html"), `<img src="${link}">`);
  await vi.waitFor(() => expect(readFileSync(generated("Motion.html"), "utf8")).toContain("Content-Security-Policy"));
  // Read only after the events have come: the remover has finished with Motion.docx by then, while
  // Brief.docx must still equal the bytes that were written.
  const [ours, theirs] = ["Motion.docx", "Brief.docx"].map((name) => readFileSync(generated(name)));
  expect(theirs?.equals(word)).toBe(true);
  // The hash in the event is that of the file as it now lies on disk, not of the bytes first
  // written, so the event was made after the rewriting.
  expect(events.find(({ fileName }) => fileName === "Motion.docx")).toMatchObject({
    hash: hashBytes(ours ?? Buffer.of()),
  });
  await ready();
  // Five papers and one page make six events; the remover's own writes add none.
  expect(events).toHaveLength(names.length + 1);
});

test("each new, changed, renamed and removed paper is told of once", async () => {
  writeFileSync(generated("Old name.docx"), "the same text");
  // Watching the same matter twice must not double the events, which the exact list below would
  // show.
  made.watcher.watch("m1");
  made.watcher.watch("m1");
  await ready();
  writeFileSync(generated("Drafts/Memo.docx"), "memo");
  // Neither data files, nor the marks of open programs, nor half-finished downloads are papers,
  // and none of these names may turn up in the list.
  for (const name of ["notes.json", ".~conform.docx", "~$Memo.docx", "brief.docx.part"])
    writeFileSync(generated(name), "");
  renameSync(generated("Old name.docx"), generated("New name.docx"));
  // Both names are announced as the host's own writing with the hash of "ours". The first file
  // gets just that text and stays unmentioned; the second holds other text, so the announcement
  // doesn't cover it and it is told of.
  for (const name of ["From the firm.pdf", "Changed at once.pdf"]) {
    made.hostWrites.expect("m1", `Generated Documents/${name}`, hashBytes(Buffer.from("ours")));
    writeFileSync(generated(name), name.startsWith("From") ? "ours" : "the user's");
  }

  const told = ["add Changed at once.pdf", "add Memo.docx", "add New name.docx", "unlink Old name.docx"];
  await vi.waitFor(() => expect(seen()).toEqual(told));
  // Compared whole, so a field that is added to the event or lost from it fails here. The size is
  // 4 because "memo" has four bytes.
  expect(events.find(({ fileName }) => fileName === "Memo.docx")).toEqual({
    matterId: "m1",
    event: "add",
    relativePath: "Generated Documents/Drafts/Memo.docx",
    fileName: "Memo.docx",
    fileSize: 4,
    modified: expect.stringMatching(/^\d{4}-.*Z$/),
    docType: "memo",
    editorStructure: null,
    hash: hashBytes(Buffer.from("memo")),
    reviewFlags: { scanned: false, hits: [], citationsSwept: false },
    provenance: { chatId: "c1", sourceDocumentIds: [] },
    byPerson: true,
  });
  // A new name says nothing of who wrote the text.
  expect(events.find(({ fileName }) => fileName === "New name.docx")).not.toHaveProperty("byPerson");
  expect(events.find(({ fileName }) => fileName === "New name.docx")).toMatchObject({
    renamedFrom: "Generated Documents/Old name.docx",
  });
  // A rename is an add and an unlink, and onGone hears only of the name that went.
  expect(made.forgotten).toEqual(["Generated Documents/Old name.docx"]);
  expect(reports).toEqual([]);

  // What came from the firm unannounced is known as well.
  renameSync(generated("From the firm.pdf"), generated("Ours.pdf"));
  // The firm's file was never told of, yet its content was remembered; otherwise the new name
  // would look like a new paper.
  await vi.waitFor(() => expect(seen()).toContain("add Ours.pdf"));
  expect(events.find(({ fileName }) => fileName === "Ours.pdf")).toMatchObject({
    renamedFrom: "Generated Documents/From the firm.pdf",
  });
});

test("a paper that changed before anybody watched is a person's, unless a turn wrote it or still writes", async () => {
  // Nothing is watched in this test, so the answer comes from listing the folder alone.
  writeFileSync(generated("Letter.docx"), "by hand");
  writeFileSync(generated("Motion.docx"), "by the assistant");
  const byPerson = async () =>
    (await made.records.list("m1")).filter((file) => file.byPerson).map((file) => file.fileName);
  expect(await byPerson()).toEqual(["Letter.docx"]);
  // The turn is never settled here: as long as it runs, Letter.docx might be its work and is no
  // longer put down to a person.
  made.turns.started("m1");
  expect(await byPerson()).toEqual([]);
});

test("a name of which only the letter case changes is a new name of the same paper", async () => {
  writeFileSync(generated("memo.docx"), "the same text");
  made.watcher.watch("m1");
  await ready();
  // Where letter case doesn't count, the old name goes on finding the file: so does a second link.
  linkSync(generated("memo.docx"), generated("Memo.docx"));
  await vi.waitFor(() => expect(seen()).toContain("add Memo.docx"));
  // Both names share one inode. formerPath compares inodes where two names differ only in letter
  // case, and takes the old name for gone if they are equal.
  expect(events[0]).toMatchObject({ renamedFrom: "Generated Documents/memo.docx" });
});

test("while the assistant works, a name in passing is never told of", async () => {
  made.watcher.watch("m1");
  await ready();
  made.turns.started("m1");
  writeFileSync(generated("passing.docx"), "draft");
  // The 900 ms outlast the 700 ms of settleMs; with a shorter pause the rename would come before
  // there was anything to hold back.
  await new Promise((done) => setTimeout(done, 900)); // The watcher has told of it by now, and it is held.
  renameSync(generated("passing.docx"), generated("Final.docx"));
  // The turn is still running, so the final name isn't held until its end; the event says so with
  // agentTurnRunning.
  await vi.waitFor(() => expect(seen()).toContain("add Final.docx"));
  expect(seen()).not.toContain("add passing.docx");
  // The name that was held and then vanished leaves one entry here instead of an event.
  expect(reports).toEqual(["workproduct-passing-name dropped"]);
  expect(events.find(({ event }) => event === "add")).toMatchObject({ agentTurnRunning: true });
});

test("a watcher that dies is replaced once by one that polls", async () => {
  for (const method of ["warn", "error"] as const) vi.spyOn(console, method).mockReturnValue();
  const watchers: ReturnType<typeof watchFolder>[] = [];
  // Passes everything on to chokidar and keeps each watcher, so that the test can make it fail at
  // will.
  made = setUp((path, options) => {
    const watcher = watchFolder(path, options);
    watchers.push(watcher);
    return watcher;
  });
  made.watcher.watch("m1");
  // emit calls its listeners at once, so the replacement must already stand in the list when the
  // next line reaches for the second watcher.
  watchers[0]?.emit("error", Object.assign(new Error("too many"), { code: "ENOSPC" }));
  watchers[1]?.emit("error", new TypeError("again"));
  // Two entries and no third: the death of the polling watcher ends the attempts.
  expect(watchers.map(({ options }) => options.usePolling)).toEqual([false, true]);
  // The report names the error's code if it has one, such as ENOSPC, and otherwise the name of its
  // class.
  expect(reports).toEqual(["watcher-death ENOSPC", "watcher-fallback-death TypeError"]);
});

test("a linked folder is neither watched nor listed", async () => {
  // beforeEach has made a real folder here, and the link can't be created until it is gone.
  rmSync(generated(""), { recursive: true });
  const outside = mkdtempSync(join(tmpdir(), "outside-"));
  // A PDF would be listed if the link were followed, so the empty list shows that it wasn't.
  writeFileSync(join(outside, "secret.pdf"), "");
  symlinkSync(outside, join(root, "Generated Documents"));
  made.watcher.watch("m1");
  expect(await made.records.list("m1")).toEqual([]);
  expect(reports).toEqual(["workproduct-watch symlink", "workproduct-reconcile symlink"]);
});

test("a file that a program has made larger than any paper is told of, and never read", async () => {
  made.watcher.watch("m1");
  await ready();
  writeFileSync(generated("Huge.pdf"), "%PDF");
  // It takes no room on the disk, and reading it would take hours.
  const fileSize = 4 * 1024 ** 4;
  // Lengthens the four bytes to 4 TiB without writing them; the file system only notes the size.
  truncateSync(generated("Huge.pdf"), fileSize);
  await vi.waitFor(() => expect(seen()).toEqual(["add Huge.pdf"]));
  const [listed] = await made.records.list("m1");
  // The event and the list must agree: the size is known without opening the file, while the hash
  // and the flags would need its content.
  for (const file of [events[0], listed]) {
    expect(file).toMatchObject({ fileSize });
    expect(file).not.toHaveProperty("hash");
    expect(file).not.toHaveProperty("reviewFlags");
  }
});

test("a list can be narrowed, and the checks can be left out", async () => {
  for (const name of ["a.md", "b.PDF", "c.json"]) writeFileSync(generated(name), name);
  const names = async (options?: Parameters<typeof made.records.list>[1]) =>
    (await made.records.list("m1", options)).map(({ fileName }) => fileName).sort();
  // c.json is missing although nothing was asked for: the list holds papers, not data.
  expect(await names()).toEqual(["a.md", "b.PDF"]);
  // The extension is asked for in small letters and still finds b.PDF.
  expect(await names({ extensions: new Set([".pdf"]) })).toEqual(["b.PDF"]);
  expect(await names({ paths: new Set(["Generated Documents/a.md"]) })).toEqual(["a.md"]);
  expect((await made.records.list("m1", { gate: "none" }))[0]).not.toHaveProperty("reviewFlags");
});

test("the firm's copy replaces no version but the one it was asked for, and is told of to nobody", async () => {
  // Each load returns this same object and save does nothing, so what the copies remember lasts
  // through the test in memory alone.
  const saved = {};
  const paperWriters = createPaperWriters();
  const copies = createFirmCopies({
    store: { load: async () => saved, save: async () => undefined },
    roots: { resolveInWorkspace: (_matterId, path) => join(root, path), matterWriteGuard: () => () => undefined },
    hostWrites: made.hostWrites,
    isTurnRunning: made.turns.isRunning,
    paperWriters,
    // Writes beside the target, sets the date, asks beforeCommit and only then renames. If
    // beforeCommit throws, the target is untouched. utimesSync takes seconds, hence the division:
    // 7000 ms become 7 s.
    async download(_url, path, { beforeCommit, modified = Date.now() }) {
      writeFileSync(`${path}.part`, "the firm's");
      utimesSync(`${path}.part`, modified / 1000, modified / 1000);
      await beforeCommit?.(`${path}.part`);
      renameSync(`${path}.part`, path);
      return { bytes: 10 };
    },
    // Returns the number of bytes as the status, which lets the test see how much was sent: 5 for
    // "first".
    uploadBytes: async (_url, _headers, bytes) => ({ ok: true, status: bytes.length }),
    uploadFile: async () => ({ ok: true, status: 200 }),
  });
  const path = "Generated Documents/Memo.md";
  const hashOf = (text: string) => hashBytes(Buffer.from(text));
  // One fixed date for each writing. As "first" and "other" are both five bytes long, nothing but
  // their content tells them apart.
  const time = new Date(1_700_000_000_000);
  const write = (text: string) => {
    writeFileSync(generated("Memo.md"), text);
    utimesSync(generated("Memo.md"), time, time);
  };
  write("first");
  expect(await copies.read("m1", path)).toEqual({ sizeBytes: 5, hash: hashOf("first") });
  expect(await copies.send("m1", path, hashOf("first"), "url", {})).toEqual({ ok: true, status: 5 });
  await copies.noteSaved("m1", path, { hash: hashOf("first"), cloudUpdatedAt: 7 });
  expect(await copies.read("m1", path)).toMatchObject({ cloudUpdatedAt: 7 });
  const formerPathOf = (name: string) => copies.formerPath("m1", `Generated Documents/${name}`, hashOf("first"));
  // Memo.md still lies there, so it can't be the former name of another file.
  expect(await formerPathOf("Final.md")).toBeUndefined();
  // Where letter case doesn't count, the old name goes on finding the file: so does a second link.
  linkSync(generated("Memo.md"), generated("MEMO.md"));
  expect(await formerPathOf("MEMO.md")).toBe(path);
  // The second link has to go first, or it would still be there as another file with this content.
  rmSync(generated("MEMO.md"));
  renameSync(generated("Memo.md"), generated("Final.md"));
  expect(await formerPathOf("Final.md")).toBe(path);

  // Neither its size nor its date tells it from the first.
  write("other");
  expect(await copies.read("m1", path)).not.toHaveProperty("cloudUpdatedAt", 7);
  // The file now holds "other", so a caller who still names the hash of "first" is refused,
  // whether it pulls, sends or removes.
  await expect(copies.pull("m1", path, "url", 7000, hashOf("first"))).rejects.toThrow(ChangedFileError);
  await expect(copies.send("m1", path, hashOf("first"), "url", {})).rejects.toThrow(ChangedFileError);
  await expect(removeFile(generated("Memo.md"), hashOf("first"))).rejects.toThrow(ChangedFileError);
  // The refused pull must leave no announcement behind, or a later change by the user with that
  // content could pass for the host's.
  expect(made.hostWrites.take("m1", path)).toBeUndefined();
  const pulled = { bytes: 10, hash: hashOf("the firm's") };
  // As Word and LibreOffice show that they have a paper open, and a turn that may have read it.
  for (const mark of ["~$Memo.md", ".~lock.Memo.md#"]) {
    // An open paper or a running turn gives null, not an error: the hash is right, but the file
    // can't be replaced now.
    writeFileSync(generated(mark), "Anna");
    expect(await copies.pull("m1", path, "url", 7000, hashOf("other"))).toBeNull();
    rmSync(generated(mark));
  }
  made.turns.started("m1");
  expect(await copies.pull("m1", path, "url", 7000, hashOf("other"))).toBeNull();
  made.turns.settled("m1");
  expect(await copies.pull("m1", path, "url", 7000, hashOf("other"))).toEqual(pulled);
  // The pull announced its writing with the hash of the new text; the watcher needs this to keep
  // silent about it.
  expect(made.hostWrites.take("m1", path)).toBe(pulled.hash);
  // Nor is it the work of a program that ran meanwhile.
  expect(paperWriters.isOfAnother(generated("Memo.md"), {})).toBe(true);
  // Were the file newer than the text that the server has read in it, that would pass for outdated.
  expect(statSync(generated("Memo.md")).mtimeMs).toBe(7000);

  // Sent, and no answer yet: nobody can say what the firm has.
  expect(await copies.savedCopy("m1", path)).toBeUndefined();
  await copies.noteSaved("m1", path, { hash: pulled.hash, cloudUpdatedAt: 7 });
  expect(await copies.savedCopy("m1", path)).toEqual({ hash: pulled.hash, cloudUpdatedAt: 7 });
  // With a sending on its way the copy is uncertain again, although the answer before it is still
  // remembered, as forgetSaved shows.
  await copies.noteSending("m1", path, { hash: "sent", storageKey: "key" });
  expect(await copies.savedCopy("m1", path)).toBeUndefined();
  expect(await copies.forgetSaved("m1", path)).toMatchObject({ cloudUpdatedAt: 7 });
  expect(await copies.savedAt("m1", path, pulled.hash)).toBeUndefined();
  // What takes its place here was written by somebody who had it: it must not look like a stranger's.
  const base = { hash: "", cloudUpdatedAt: 7, sent: [{ hash: "", storageKey: "key" }] };
  // After the forgetting, the old time and the storage key of the sending live on under `base`,
  // and the copy itself no longer has a time.
  expect(await copies.read("m1", path)).toMatchObject({ cloudUpdatedAt: undefined, base });
});

test("the last of several turns on a matter ends its work", () => {
  const { turns, settled } = made;
  turns.started("m1");
  turns.started("m1");
  // A turn without a matter is allowed, and neither its start nor its end may touch the count of
  // m1.
  turns.started(undefined);
  turns.settled("m1");
  // Two started and one settled leave one running, so the callback hasn't been called yet.
  expect([settled, turns.isRunning("m1")]).toEqual([[], true]);
  turns.settled("m1");
  turns.settled(undefined);
  expect([settled, turns.isRunning("m1")]).toEqual([["m1"], false]);
});

test("the checks look in their order, stop at a broken paper, and clear the papers that a repair puts right", async () => {
  const hit = (pattern: string) => ({
    pattern,
    match: "",
    unit: 0,
    snippet: "",
    unitKind: "paragraph" as const,
  });
  // The second check reads this list at each run, so the test can break a paper and repair it
  // between runs.
  let atFault: string[] = [];
  let time = 0;
  const checks: DeliveryCheck[] = [
    {
      needs: "file",
      // Gives a hit for whichever path, and an empty body only for the path "empty", where the
      // gate has to stop.
      run: async ({ path }) => ({
        scanned: true,
        hits: [hit("todo")],
        scan: { scanned: true, hits: [], units: ["text"] },
        ...(path === "empty" && { emptyBody: true }),
      }),
    },
    {
      needs: "sound",
      // Reports the defect of the paper at hand and also the state of each member, so a run on one
      // paper can show that another was put right.
      run: async ({ path }) => ({
        filingSet: {
          ...(atFault.includes(path) && { defect: { detail: "The dates differ.", rules: ["dates"] } }),
          hits: [],
          members: { motion: atFault.includes("motion") ? ["dates"] : [], brief: [] },
        },
      }),
    },
    { needs: "text", guardedAs: "rows", run: () => Promise.reject(new Error("no rows")) },
    { needs: "text", run: async () => ({ hits: [hit("citation")], citationsSwept: true }) },
  ];
  const reportError = vi.fn();
  vi.spyOn(console, "warn").mockReturnValue();
  // The clock is handed in, so the test can reach the end of the remembering without waiting.
  const gate = createDeliveryGate({ checks, matterRoot: () => root, reportError, now: () => time });
  const cleared = vi.fn();

  // citationsSwept would be true had the last check run, so false shows that the checks after the
  // empty body were skipped.
  expect(await gate.run("m1", "empty", "/empty")).toMatchObject({ emptyBody: true, citationsSwept: false });
  const sound = await gate.run("m1", "memo", "/memo", cleared);
  expect(sound.hits.map(({ pattern }) => pattern)).toEqual(["todo", "citation"]);
  // One entry, from the memo: the failing check is reported under its guardedAs name and the next
  // check still runs. The empty paper never got that far.
  expect(reportError.mock.calls.map(([area]) => area)).toEqual(["rows"]);

  atFault = ["motion"];
  const refused = await gate.run("m1", "motion", "/motion", cleared);
  expect(refused).toMatchObject({ renderDefect: { code: "filing_set", rules: ["dates"] }, citationsSwept: false });
  atFault = [];
  // The run on the brief finds the motion without broken rules and clears it. The second run has
  // nothing left to clear, so the callback is called once.
  await gate.run("m1", "brief", "/brief", cleared);
  await gate.run("m1", "brief", "/brief", cleared);
  expect(cleared.mock.calls).toEqual([[["motion"]]]);

  gate.remember("m1", "memo", 4, 1, sound);
  time = 120_000;
  // Exactly 120,000 ms after the remembering the result still holds, and it is the same object;
  // one millisecond more and it is gone.
  expect(gate.recall("m1", "memo", 4, 1)).toBe(sound);
  // One differing number is enough to find nothing, even while the time hasn't run out.
  expect(gate.recall("m1", "memo", 5, 1)).toBeUndefined();
  time = 120_001;
  expect(gate.recall("m1", "memo", 4, 1)).toBeUndefined();
});

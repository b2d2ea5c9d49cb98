/*
 * Runs the fetching, pruning, exporting and text mirroring of a matter's documents against a
 * pretended backend and real temporary folders. `setUp` wires the parts together, and its fakes
 * read `feeds`, `clientId` and `clock` at the moment of the call, so a test changes what the
 * backend knows by changing these between two steps. The fake stream writes the document's id as
 * the file's content; what a path holds therefore tells which document was fetched to it. Lists
 * are cached by `clock`, so a test that wants a changed list seen moves the clock, invalidates the
 * catalog or goes through a part that reads anew.
 */
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  statSync,
  truncateSync,
  utimesSync,
  writeFileSync,
} from "node:fs";
import { tmpdir } from "node:os";
import { dirname, join, relative } from "node:path";
import { beforeEach, expect, test } from "vitest";
import { baseName } from "../../shared/file-names";
import type { CatalogDocument, MatterFeeds } from "./document-catalog";
import { createMatterDocuments } from "./fetch-documents";
import { hashBytes } from "./file-hash";
import type { Fetch } from "./mirror/fetched-copy";
import { createMirrorUpkeep } from "./mirror/keep-folder-in-step";
import { createLeaveUnjoined } from "./mirror/leave-unjoined";
import { createMatterTexts } from "./mirror/missing-texts";
import { createOriginals } from "./mirror/originals-of-changed-copies";
import { createWorkspaceRoots } from "./roots";

/**
 * `more` is spread last and so wins over the defaults. With `createdAt` 1 and no `revisedAt`, a
 * copy is dated from 1 millisecond after the epoch, far from the date of a file written during the
 * test.
 */
const row = (id: string, filename: string, more: Partial<CatalogDocument> = {}): CatalogDocument => ({
  id,
  filename,
  createdAt: 1,
  changedAt: 1,
  sizeBytes: 1,
  status: "ready",
  ...more,
});

/**
 * Null stands for nobody being signed in, as `loadFeeds` hands out whatever is here.
 */
let feeds: MatterFeeds | null;
/**
 * `beforeEach` does not reset this, so a value set in one test stays for the tests after it.
 */
let clientId: string | undefined;
/**
 * Document ids in the order in which their transfers began, with repeats when something is fetched
 * twice.
 */
let downloads: string[];
/**
 * Ages the cached catalog without waiting. File dates and fetch times in `setUp` come from the
 * real clock instead.
 */
let clock: number;
const reports: string[] = [];

/**
 * Each call has its own folder, catalog cache and record of fetches, while the feeds are shared. A
 * second call therefore starts with nothing cached.
 */
function setUp() {
  // Keyed by matter and path. Upkeep looks here to tell a fetched copy from a file that somebody
  // put there, so removing an entry turns a copy into somebody's own file.
  const fetched = new Map<string, Fetch>();
  const roots = createWorkspaceRoots({
    userData: mkdtempSync(join(tmpdir(), "documents-")),
    currentUserId: () => "anna",
    reportCaught: () => undefined,
  });
  const documents = createMatterDocuments({
    roots,
    // Passed as a closure, so that a later change of `clock` reaches the cache.
    now: () => clock,
    longestTextWaitMs: 200,
    reportCaught: (area, reason) => reports.push(`${area}: ${reason}`),
    reportError: (area) => reports.push(area),
    backend: {
      loadFeeds: async () => feeds,
      // The text comes in two batches: a start of 1 gives pages 1 to 450, the last marked
      // `goesOn`, and a start of 451 gives pages 451 to 900 without the mark, which ends the
      // reading. For the id "slow" the promise never settles, which lets a test run into the time
      // limit.
      extractedPages: async (id, start) =>
        id === "slow"
          ? new Promise(() => undefined)
          : Array.from({ length: 450 }, (_, index) => ({
              pageNumber: start + index,
              text: `${id} ${start + index}`,
              ...(index === 449 && start === 1 && { goesOn: true }),
            })),
      downloadUrl: async (id) => `storage/${id}`,
      // Other documents get an answer without an address, which means that the picture is not
      // ready; null would mean signed out.
      renditionUrl: async (id) => (id === "photo" ? { downloadUrl: "storage/picture" } : {}),
      unsavedText: async (_matterId, path) => (path.endsWith("Draft.docx") ? "typed a moment ago" : null),
    },
    stream: async (url, path, guard, modified = Date.now()) => {
      const id = url.slice("storage/".length);
      // Thrown before the id is recorded, so a failed transfer leaves no trace in `downloads`.
      if (id === "lost") throw new Error("gone");
      downloads.push(id);
      // Leaves a gap between the start of a transfer and its write, in which a test can put
      // another file in the place.
      await new Promise((done) => setTimeout(done, 1));
      // Has to run after the wait and directly before the writes; run earlier, it would miss a
      // file that arrived in the meantime.
      guard();
      mkdirSync(dirname(path), { recursive: true });
      writeFileSync(path, id);
      // `utimesSync` counts in seconds, the catalog in milliseconds.
      utimesSync(path, modified / 1000, modified / 1000);
    },
    onFetched: (matterId, path, _bytes, dated) => fetched.set(`${matterId}/${path}`, { at: Date.now(), dated }),
  });
  const upkeep = createMirrorUpkeep({
    documents,
    matterRoot: roots.matterWorkspaceRoot,
    // The returned function reads the live map, so entries added or deleted later count as well.
    readFetches: async () => (matterId, path) => fetched.get(`${matterId}/${path}`),
    // What upkeep itself fetches is not entered into the map; entries come from the hydrators and
    // from tests that write them directly.
    onFetched: () => undefined,
    reportCaught: (area, reason) => reports.push(`${area}: ${reason}`),
  });
  const leaveUnjoined = createLeaveUnjoined({
    ...upkeep,
    catalogs: documents.catalogs,
    // Answers null when signed out, which differs from an empty list: the one says nothing about
    // what is joined, the other says that no matter is.
    listJoined: async () => feeds && { clientId, matters: feeds.related.map(({ id, name }) => ({ id, name })) },
    matterRoot: roots.matterWorkspaceRoot,
    reportCaught: (area, reason) => reports.push(`${area}: ${reason}`),
  });
  return {
    documents,
    upkeep,
    leaveUnjoined,
    fetched,
    hydrate: documents.makeHydrator("m1"),
    hydrateText: documents.makeTextHydrator("m1"),
    root: roots.ensureWorkspace("m1").root,
  };
}

beforeEach(() => {
  downloads = [];
  clock = 1_000_000;
  // 250,000,000 bytes lie above the limit of 200,000,000, so the video needs `allowOversize`.
  feeds = {
    matter: [row("a", "Lease.pdf"), row("big", "video.mp4", { sizeBytes: 250_000_000 })],
    client: [],
    related: [],
  };
});

test("a document is fetched once to its own path, and a loose path is told the right one", async () => {
  const { hydrate, root } = setUp();
  // The two requests overlap: the second finds the first one's promise under the same absolute
  // path and waits for it, which is why one download is recorded.
  expect(await Promise.all([hydrate("sources/Lease.pdf"), hydrate("sources/Lease.pdf")])).toEqual([
    { ok: true },
    { ok: true },
  ]);
  expect(downloads).toEqual(["a"]);
  expect(readFileSync(join(root, "sources/Lease.pdf"), "utf8")).toBe("a");
  // The loose name leads to the document, whose file is here already, so nothing is fetched. As
  // the asked path itself holds no file, the answer names the right one.
  expect(await hydrate("lease.PDF")).toEqual({
    ok: false,
    reason: 'the document is at "sources/Lease.pdf" — read that path instead',
    liesAt: "sources/Lease.pdf",
  });
  // Looking returns before the size is checked, so even the oversized video answers ok, and
  // nothing is transferred.
  expect(await hydrate("sources/video.mp4", { onlyLook: true })).toEqual({ ok: true });
  // 250,000,000 / 1024² is 238.4, rounded to 238.
  expect(await hydrate("sources/video.mp4")).toMatchObject({ reason: expect.stringContaining("file is 238 MB") });
  expect(await hydrate("sources/video.mp4", { allowOversize: true })).toEqual({ ok: true });
});

test("a document that was added a moment ago is found", async () => {
  const { hydrate } = setUp();
  expect((await hydrate("sources/New.pdf")).ok).toBe(false);
  feeds?.matter.push(row("n", "New.pdf"));
  // 6 seconds are more than the 5 after which a miss reads the list again, but less than the 60
  // for which the cache holds. The document is thus found through the second look in `lookup`, not
  // because the cache ran out.
  clock += 6_000;
  expect(await hydrate("sources/New.pdf")).toEqual({ ok: true });
});

test("of a matter that is joined to this one no longer nothing is left, and nothing comes anew", async () => {
  const { leaveUnjoined, hydrate, hydrateText, root } = setUp();
  const [roof, estate] = ["Roof leak", "Estate"].map((name) => ({ id: name, name, docs: [row(name, "Memo.pdf")] }));
  if (!feeds || !roof || !estate) throw new Error("Nothing to read.");
  feeds.related = [roof, estate];
  const pathOf = ({ name }: typeof roof) => `Related Matters/${name}/Memo.pdf`;
  // Brings file and text of both matters, which makes the four files counted below.
  for (const matter of feeds.related) await Promise.all([hydrate(pathOf(matter)), hydrateText(pathOf(matter))]);
  const left = () =>
    readdirSync(root, { recursive: true, withFileTypes: true }).flatMap((entry) =>
      entry.isFile() ? relative(root, join(entry.parentPath, entry.name)) : [],
    );
  await leaveUnjoined("m1");
  expect(left()).toHaveLength(4);
  feeds.related = [estate];
  await leaveUnjoined("m1");
  expect(left().sort()).toEqual([`.tolvo/text/${pathOf(estate)}.txt`, pathOf(estate)]);
  // The clock has not moved, so a list cached before the change would still know the roof's memo.
  // The refusal shows that the hydrator works from a newer one.
  expect([(await hydrate(pathOf(roof))).ok, (await hydrate(pathOf(estate))).ok]).toEqual([false, true]);
});

test("what lies here of one joined matter is not taken for another's that has the same name", async () => {
  const { leaveUnjoined, hydrate, hydrateText, root } = setUp();
  // The first matter's memo is the younger one, 50,000 against 10,000. Its leftover text is
  // therefore not older than the second memo, and a comparison of dates alone would let it pass
  // for the second one's.
  const [trial, appeal] = [50_000, 10_000].map((createdAt, place) => {
    const memo = row(`memo ${place}`, "Memo.pdf", { createdAt, changedAt: createdAt });
    return { id: `m${place + 2}`, name: "Smith v. Jones", docs: [memo] };
  });
  if (!feeds || !trial || !appeal) throw new Error("Nothing to read.");
  const path = "Related Matters/Smith v. Jones/Memo.pdf";
  // The order matters: tidying comes first, then the look at what is left, then the fetch. Looking
  // after the fetch would find a text every time.
  const readAt = async (place: string) => {
    await leaveUnjoined("m1");
    // A search looks at what lies here, before anybody has asked for the document.
    const found = existsSync(join(root, `.tolvo/text/${place}.txt`));
    await Promise.all([hydrate(place), hydrateText(place)]);
    return [found, readFileSync(join(root, place), "utf8")];
  };
  feeds.related = [trial, appeal];
  expect(await readAt(path)).toEqual([false, "memo 0"]);
  feeds.related = [appeal];
  expect(await readAt(path)).toEqual([false, "memo 1"]);
  feeds.related = [trial, appeal];
  expect(await readAt(path)).toEqual([false, "memo 0"]);
  // Nothing has changed since the call before, so the text is kept; tidying must not clear the
  // folder on every run.
  expect(await readAt(path)).toEqual([true, "memo 0"]);
});

test("a matter that gets another client keeps nothing from the library of the former one", async () => {
  const { leaveUnjoined, hydrate, hydrateText, root } = setUp();
  if (!feeds) throw new Error("Nothing to read.");
  clientId = "former";
  feeds.client = [row("terms", "Terms.pdf")];
  const path = "Client Files/Terms.pdf";
  const read = async () => {
    await leaveUnjoined("m1");
    const [file, text] = [await hydrate(path), await hydrateText(path)];
    return [file.ok, text, existsSync(join(root, path)), existsSync(join(root, `.tolvo/text/${path}.txt`))];
  };
  expect(await read()).toEqual([true, true, true, true]);
  expect(await read()).toEqual([true, true, true, true]);
  clientId = "new";
  feeds.client = [];
  // A document still on its way in can hold back pruning, as a later test shows. It must not hold
  // back the removal of a former client's files.
  feeds.matter.push(row("coming", "Scan.pdf", { status: "pending" }));
  expect(await read()).toEqual([false, false, false, false]);
});

test("very many documents keep nobody waiting", async () => {
  const { documents } = setUp();
  const names = Array.from({ length: 30_000 }, (_, number) => `Production/${number % 9}/${number}.pdf`);
  // The file name is the same throughout, so `relativePath` alone tells the documents apart.
  feeds?.matter.push(...names.map((path, id) => row(`${id}`, "x.pdf", { relativePath: path, createdAt: id + 2 })));
  let turns = 0;
  // The timer can fire only when the work gives the event loop a turn. Had the catalog been built
  // in one go, `turns` would still be 0 at the end.
  const others = setInterval(() => turns++, 1);
  const ids = await documents.sourceDocIdByRelPath("m1");
  clearInterval(others);
  // 29999 % 9 is 2, so the file lies in folder 2. Asked for in folder 5, it must not be found by
  // its bare name, since this lookup takes exact paths.
  expect(ids?.get("sources/Production/5/29999.pdf")).toBeUndefined();
  expect(ids?.get("sources/Production/2/29999.pdf")).toBe("29999");
  expect(turns).toBeGreaterThan(2);
});

test("the whole text is mirrored page by page, for finished documents only", async () => {
  const { hydrateText, root } = setUp();
  feeds?.matter.push(row("p", "Scan.pdf", { status: "processing" }));
  expect(await hydrateText("sources/Scan.pdf")).toBe(false);
  // The text is written, but under the catalog's path. The answer is false because a reader who
  // goes on with the loose path would find nothing there.
  expect(await hydrateText("Lease.pdf")).toBe(false);
  expect(await hydrateText("sources/Lease.pdf")).toBe(true);
  const text = readFileSync(join(root, ".tolvo/text/sources/Lease.pdf.txt"), "utf8");
  expect(text.startsWith("[p.1]\na 1\n\n[p.2]\na 2")).toBe(true);
  // Page 900 is in the second batch, so this proves that reading went on after `goesOn`.
  expect(text.endsWith("[p.900]\na 900")).toBe(true);
});

test("signed out, nothing is fetched and nothing is written", async () => {
  feeds = null;
  const { hydrate, hydrateText, root } = setUp();
  expect(await hydrate("sources/Lease.pdf")).toEqual({ ok: false, reason: "not signed in or matter not readable" });
  expect(await hydrateText("sources/Lease.pdf")).toBe(false);
  expect(existsSync(join(root, ".tolvo"))).toBe(false);
});

test("a photo's picture comes when it is there, and a draft is read as it stands in the editor", async () => {
  const { documents, root } = setUp();
  feeds?.matter.push(row("photo", "scene.heic"));
  const fetchPicture = documents.makeImageRenditionFetcher("m1");
  expect(await fetchPicture("sources/scene.heic", join(root, ".tolvo/render/scene.jpg"))).toEqual({ ok: true });
  expect(readFileSync(join(root, ".tolvo/render/scene.jpg"), "utf8")).toBe("picture");
  // The refusal comes before anything is streamed, so no file is made at the destination.
  expect(await fetchPicture("sources/Lease.pdf", join(root, "x.jpg"))).toMatchObject({
    reason: "the converted image for this photo is not ready yet",
  });
  expect(await documents.makeEditorTextFetcher("m1")("Generated Documents/Draft.docx")).toBe("typed a moment ago");
});

test("for an export everything of the matter and its client is fetched, nothing of other matters", async () => {
  const { upkeep, hydrate } = setUp();
  await hydrate("sources/Lease.pdf");
  feeds?.client.push(row("c", "Policy.pdf"), row("lost", "Lost.pdf"));
  feeds?.related.push({ id: "m2", name: "Other", docs: [row("r", "Other.pdf")] });
  // The four are the lease, the video, the policy and the lost document. The lease is here already
  // and "lost" fails, which leaves two fetched; the video comes despite its size, and the other
  // matter's document is not counted.
  expect(await upkeep.hydrateAllSources("m1")).toEqual({ total: 4, fetched: 2, failed: ["Client Files/Lost.pdf"] });
  expect(downloads).toEqual(["a", "big", "c"]);
  feeds = null;
  expect((await upkeep.hydrateAllSources("m1")).failed).toEqual(["(not signed in)"]);
});

test("no copy passes for the next version, or for the document that has its path by now", async () => {
  const { upkeep, hydrate, hydrateText, root } = setUp();
  const [path, text] = ["sources/Lease.pdf", ".tolvo/text/sources/Lease.pdf.txt"];
  const copies = () => [path, text].filter((copy) => existsSync(join(root, copy)));
  await Promise.all([hydrate(path), hydrateText(path)]);
  await upkeep.pruneStaleMirrors("m1");
  expect(copies()).toEqual([path, text]);

  Object.assign(feeds?.matter[0] ?? {}, { revisedAt: 60_000, changedAt: 60_000 });
  // Carries the cached list to the end of its 60 seconds, so that the text hydrator sees the
  // revision.
  clock += 60_000;
  // Renews the text before pruning, so that the file is the one outdated copy left, and `removed`
  // is 1.
  await hydrateText(path);
  expect(await upkeep.pruneStaleMirrors("m1")).toEqual({ removed: 1 });
  expect(copies()).toEqual([text]);
  expect((await upkeep.hydrateAllSources("m1")).failed).toEqual([]);
  expect(downloads).toEqual(["a", "a", "big"]);

  // The path now differs in case alone and belongs to another document. The file is dated from
  // 60,000, the new document's from 9, so the file goes. The text stays: `firstTextTime` gives a
  // bound from 1, the smaller of 9 and 1, and 60,000 is not older.
  feeds?.matter.splice(0, 1, row("other", "lease.PDF", { createdAt: 9 }), row("p", "x", { status: "pending" }));
  expect(await upkeep.pruneStaleMirrors("m1")).toEqual({ removed: 1 });
  expect(copies()).toEqual([text]);
  // Now the bound comes from 90,000, so the text of 60,000 must stem from an earlier document and
  // goes, even with another document still pending.
  feeds?.matter.splice(0, 1, row("later", "Lease.pdf", { createdAt: 90_000, changedAt: 90_000 }));
  expect(await upkeep.pruneStaleMirrors("m1")).toEqual({ removed: 1 });
});

test("what somebody wrote into a copy stays, and makes room for a newer version", async () => {
  const { upkeep, hydrate, root } = setUp();
  await hydrate("sources/Lease.pdf");
  writeFileSync(join(root, "sources/Lease.pdf"), "with notes in the margin");
  expect(await upkeep.pruneStaleMirrors("m1")).toEqual({ removed: 0 });
  await upkeep.hydrateAllSources("m1");
  expect(readFileSync(join(root, "sources/Lease.pdf"), "utf8")).toBe("with notes in the margin");
  // Lies after the moment at which the notes were written, so the new version is newer than they
  // are.
  Object.assign(feeds?.matter[0] ?? {}, { revisedAt: Date.now() + 1000 });
  // Counted as removed, though the notes live on under another name; what has been cleared is the
  // document's own path.
  expect(await upkeep.pruneStaleMirrors("m1")).toEqual({ removed: 1 });
  expect(readFileSync(join(root, "sources/Lease (own copy).pdf"), "utf8")).toBe("with notes in the margin");
  // The own copy belongs to no document either, yet further pruning leaves it alone.
  expect(await upkeep.pruneStaleMirrors("m1")).toEqual({ removed: 0 });
  expect(existsSync(join(root, "sources/Lease.pdf"))).toBe(false);
});

test("neither a file moved in with its old date nor notes in a copy are taken for what was fetched", async () => {
  Object.assign(feeds?.matter[0] ?? {}, { revisedAt: 60_000 });
  const { upkeep, hydrate, root } = setUp();
  const lease = join(root, "sources/Lease.pdf");
  await hydrate("sources/Lease.pdf");
  writeFileSync(lease, "with notes in the margin");
  // The hydrator checks for a file at the catalog's path, not at the one asked for. Otherwise the
  // loose spelling would start a download over the notes.
  expect((await hydrate("sources/lease.PDF")).ok).toBe(false);
  expect(readFileSync(lease, "utf8")).toBe("with notes in the margin");

  writeFileSync(lease, "signed years ago");
  // One second after the epoch is older than the revision at 60,000, so by age alone this file
  // would look like an outdated copy. It is moved aside, not deleted.
  utimesSync(lease, 1, 1);
  await upkeep.pruneStaleMirrors("m1");
  expect(readFileSync(join(root, "sources/Lease (own copy).pdf"), "utf8")).toBe("signed years ago");

  const coming = hydrate("sources/Lease.pdf");
  // `await undefined` yields to promises but not to timers. The loop thus ends once the second
  // transfer has begun, while the stream's 1 ms wait cannot yet have passed, and the write below
  // lands before the guard runs. The bound of 100 keeps a failure from looping forever.
  for (let wait = 0; wait < 100 && downloads.length < 2; wait++) await undefined;
  writeFileSync(lease, "put there meanwhile");
  expect((await coming).ok).toBe(false);
  expect(readFileSync(lease, "utf8")).toBe("put there meanwhile");
});

test("no file's name keeps the documents of a folder away", async () => {
  const { documents, upkeep, root } = setUp();
  const texts = createMatterTexts({ documents, matterRoot: () => root, reportError: () => undefined })("m1");
  const sent = [row("guests", "Exhibits"), row("notes", "Notes")];
  feeds = { matter: sent, client: [], related: [] };
  await Promise.all([upkeep.hydrateAllSources("m1"), texts.complete(new AbortController().signal)]);
  // Both folders collide with something that was fetched as a file: "Exhibits" with the document
  // of that name, and "Notes.txt" with the mirrored text of "Notes", since a text's path is the
  // document's path plus ".txt".
  const folders = ["Exhibits/1.pdf", "Notes.txt/2.pdf"].map((relativePath, index) =>
    row(`${index}`, baseName(relativePath), { relativePath, createdAt: 2 }),
  );
  feeds = { matter: [...sent, ...folders], client: [], related: [] };
  // The clock stands still, so without this the cached list could still be served.
  documents.invalidateCorpusCatalog("m1");
  expect(await upkeep.hydrateAllSources("m1")).toEqual({ total: 4, fetched: 2, failed: [] });
  expect(await texts.complete(new AbortController().signal)).toEqual([]);

  const own = row("own", "3.pdf", { relativePath: "Mine/3.pdf" });
  // This file was not fetched, so it must not give way to the folder that the document needs. The
  // document is reported as failed instead.
  writeFileSync(join(root, "sources/Mine"), "somebody's own notes");
  feeds = { matter: [own], client: [], related: [] };
  documents.invalidateCorpusCatalog("m1");
  expect(await upkeep.hydrateAllSources("m1")).toEqual({ total: 1, fetched: 0, failed: ["sources/Mine/3.pdf"] });
});

test("copies that a power cut has emptied are fetched again, though they bear the right date", async () => {
  const { documents, upkeep, hydrate, root } = setUp();
  const textsOf = createMatterTexts({ documents, matterRoot: () => root, reportError: () => undefined });
  await hydrate("sources/Lease.pdf");
  expect(await textsOf("m1").complete(new AbortController().signal)).toEqual([]);
  const text = ".tolvo/text/sources/Lease.pdf.txt";
  for (const path of ["sources/Lease.pdf", text]) {
    const { atime, mtime } = statSync(join(root, path));
    truncateSync(join(root, path));
    // Puts the old times back, as truncating sets a new date. The date then matches the catalog,
    // and the missing content is the sole sign that something is wrong.
    utimesSync(join(root, path), atime, mtime);
  }
  expect(await textsOf("m1").notHere()).toEqual(["sources/Lease.pdf"]);
  await textsOf("m1").complete(new AbortController().signal);
  expect(readFileSync(join(root, text), "utf8")).toContain("[p.900]");
  // The hydrator merely asks whether a file exists, so an emptied one would be taken for the
  // document until it is removed.
  expect(await upkeep.pruneStaleMirrors("m1")).toEqual({ removed: 1 });
  expect(existsSync(join(root, "sources/Lease.pdf"))).toBe(false);
});

test("copies that belong to no document go, but neither people's own files nor documents on their way in", async () => {
  const { upkeep, fetched, root } = setUp();
  const put = (path: string) => {
    // The recorded fetch lies a second after the write, so that the file does not look changed
    // since it was fetched.
    fetched.set(`m1/${path}`, { at: Date.now() + 1000 });
    mkdirSync(dirname(join(root, path)), { recursive: true });
    writeFileSync(join(root, path), path);
  };
  for (const path of ["sources/Lease.pdf", "sources/Lease.pdf.part", "sources/Old.pdf", "Related Matters/X/a.pdf"])
    put(path);
  // 0.001 seconds is 1 millisecond, the `createdAt` of the lease, so this copy bears the right
  // date and stays.
  utimesSync(join(root, "sources/Lease.pdf"), 0.001, 0.001);
  for (const path of ["Old.pdf", "Evicted.pdf", "Lease.pdf"]) put(`.tolvo/text/sources/${path}.txt`);
  put("Generated Documents/Draft.docx");
  put("sources/My notes.docx");
  // Without a recorded fetch the file counts as somebody's own.
  fetched.delete("m1/sources/My notes.docx");
  put(".tolvo/text/sources/.Lease.pdf.txt.01.part");
  put(".tolvo/text/sources/.Lease.pdf.txt.02.part");
  // Of the two partial files this one is long abandoned and goes; the fresh one may still be being
  // written and stays.
  utimesSync(join(root, ".tolvo/text/sources/.Lease.pdf.txt.02.part"), 1, 1);
  // A pending document has no final place yet, so files that seem to belong to nothing may be its
  // own. While it is listed one removal is counted; after it is gone, three more follow.
  feeds?.matter.push(row("p", "Scan.pdf", { status: "pending" }));
  expect(await upkeep.pruneStaleMirrors("m1")).toEqual({ removed: 1 });
  feeds?.matter.pop();
  expect(await upkeep.pruneStaleMirrors("m1")).toEqual({ removed: 3 });
  const left = readdirSync(root, { recursive: true, withFileTypes: true }).filter((entry) => entry.isFile());
  expect(left.map(({ name }) => name).sort()).toEqual([
    ".Lease.pdf.txt.01.part",
    "Draft.docx",
    "Lease.pdf",
    "Lease.pdf.part",
    "Lease.pdf.txt",
    "My notes.docx",
  ]);
});

test("the texts that a search needs are fetched first, and those that can't be had in time are named", async () => {
  feeds = {
    matter: [
      row("a", "Lease.pdf"),
      row("b", "Scan.pdf", { status: "processing" }),
      row("c", "Slow.pdf"),
      row("d", "Old scan.pdf", { status: "needs_ocr" }),
      row("e", "Deposition.pdf", { status: "ocr_hold" }),
      row("f", "Papers.zip", { isKeptUnread: true }),
    ],
    client: [],
    related: [],
  };
  const { documents, root } = setUp();
  const textsOf = createMatterTexts({
    documents: {
      catalogs: documents.catalogs,
      // `text[1]` is the document, the second argument of `bringText`. Its promise never settles,
      // so `complete` has to stop at its own limit of 200 ms.
      bringText: (...text) => (text[1].id === "c" ? new Promise(() => undefined) : documents.bringText(...text)),
    },
    matterRoot: () => root,
    reportError: () => undefined,
    longestWaitMs: 200,
  });
  const texts = textsOf("m1");
  // Names finished documents whose text is not here. The archive is among them and also among the
  // unread below, as it is "ready" and yet kept unread.
  expect(await texts.notHere()).toEqual(["sources/Lease.pdf", "sources/Slow.pdf", "sources/Papers.zip"]);
  expect(await texts.unread()).toEqual(["sources/Old scan.pdf", "sources/Deposition.pdf", "sources/Papers.zip"]);
  // The scan is still being processed and the slow one ran out of time. The two held up by
  // character recognition are left to `unread`.
  expect(await texts.complete(new AbortController().signal)).toEqual(["sources/Scan.pdf", "sources/Slow.pdf"]);
  expect(await texts.notHere()).toEqual(["sources/Slow.pdf"]);
  // A new `setUp` is needed below, because the first one's cache would still answer with the old
  // list.
  feeds = null;
  await expect(
    createMatterTexts({ documents: setUp().documents, matterRoot: () => root, reportError() {} })("m1").notHere(),
  ).rejects.toThrow("can't be had");
});

test("a text that never comes holds nobody up: the document itself is read", async () => {
  // The id "slow" makes the pages hang, so the hydrator gives up after the 200 ms set in `setUp`.
  feeds = { matter: [row("slow", "Lease.pdf")], client: [], related: [] };
  const { documents } = setUp();
  expect(await documents.makeTextHydrator("m1")("sources/Lease.pdf")).toBe(false);
});

test("a record that was changed on this computer is fetched anew beside it, and the copy stays", async () => {
  // The stream writes the id as content, so the hash of "a" is that of the untouched file.
  const contentHash = hashBytes(Buffer.from("a"));
  // The second record has no hash to compare with and stays out of the result.
  feeds = { matter: [row("a", "Lease.pdf", { contentHash }), row("b", "Old.pdf")], client: [], related: [] };
  const { documents, hydrate, root } = setUp();
  const find = createOriginals({ documents, matterRoot: () => root });
  for (const name of ["Lease.pdf", "Old.pdf"]) await hydrate(`sources/${name}`);
  expect(await find("m1", () => true)).toEqual(new Map());

  writeFileSync(join(root, "sources/Lease.pdf"), "forged");
  // The document's id is part of the path, which keeps originals with equal names apart.
  const original = ".tolvo/originals/a/Lease.pdf";
  expect(await find("m1", () => true)).toEqual(new Map([["sources/Lease.pdf", original]]));
  expect(readFileSync(join(root, original), "utf8")).toBe("a");
  expect(readFileSync(join(root, "sources/Lease.pdf"), "utf8")).toBe("forged");
  // The forged file is still here, but the filter leaves its path out, so no original is given for
  // it.
  expect(await find("m1", (path) => path !== "sources/Lease.pdf")).toEqual(new Map());
});

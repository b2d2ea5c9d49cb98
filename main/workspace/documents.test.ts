/*
 * Tests how a matter's documents are fetched to disk, with real files in a new temporary folder
 * for each setUp and a made-up backend, clock and user. The tests steer the backend through feeds
 * and clock, which are read at each call and may change after setUp, and see its work in
 * downloads. A hydrate call answers with ok or a reason, a hydrateText call with just true or
 * false.
 */
import { existsSync, mkdirSync, mkdtempSync, readFileSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { beforeEach, expect, test } from "vitest";
import { createMatterDocuments, type DocumentRow, type MatterFeeds } from "./documents";
import { createWorkspaceRoots } from "./roots";

/**
 * Finished unless a test says otherwise; the cast lets rows leave out fields that do not matter
 * here.
 */
const row = (id: string, filename: string, more: Partial<DocumentRow> = {}) =>
  ({ _id: id, filename, createdAt: 1, status: "ready", ...more }) as DocumentRow;

/**
 * Null stands for a person who is signed out.
 */
let feeds: MatterFeeds | null;
let downloads: string[];
let clock: number;
const reports: string[] = [];

function setUp() {
  const roots = createWorkspaceRoots({
    userData: mkdtempSync(join(tmpdir(), "documents-")),
    currentUserId: () => "anna",
    reportCaught: () => undefined,
  });
  const documents = createMatterDocuments({
    roots,
    now: () => clock,
    reportCaught: (area, reason) => reports.push(`${area}: ${reason}`),
    reportError: (area) => reports.push(area),
    backend: {
      loadFeeds: async () => feeds,
      // Pages count from 1 and the slice from 0: start 201 with limit 200 gives pages 201 to 400.
      extractedPages: async (id, start, limit) =>
        Array.from({ length: 900 }, (_, index) => ({ pageNumber: index + 1, text: `${id} ${index + 1}` })).slice(
          start - 1,
          start - 1 + limit,
        ),
      download: async (id, path, guard) => {
        downloads.push(id);
        // Keeps the download open for a moment, so that a second call for the same file overlaps
        // it.
        await new Promise((done) => setTimeout(done, 1));
        // After the wait and before the first write: if the guard throws, no file appears.
        guard();
        mkdirSync(dirname(path), { recursive: true });
        writeFileSync(path, id);
      },
    },
  });
  return {
    hydrate: documents.makeHydrator("m1"),
    hydrateText: documents.makeTextHydrator("m1"),
    root: roots.ensureWorkspace("m1").root,
  };
}

beforeEach(() => {
  downloads = [];
  clock = 1_000_000;
  feeds = {
    matter: [row("a", "Lease.pdf"), row("big", "video.mp4", { sizeBytes: 250_000_000 })],
    client: [],
    related: [],
  };
});

test("a document is fetched once to its own path, and a loose path is told the right one", async () => {
  const { hydrate, root } = setUp();
  expect(await Promise.all([hydrate("sources/Lease.pdf"), hydrate("sources/Lease.pdf")])).toEqual([
    { ok: true },
    { ok: true },
  ]);
  expect(downloads).toEqual(["a"]);
  expect(readFileSync(join(root, "sources/Lease.pdf"), "utf8")).toBe("a");
  expect(await hydrate("lease.PDF")).toEqual({
    ok: false,
    reason: 'the document is at "sources/Lease.pdf" — read that path instead',
  });
  // 250,000,000 / 1,048,576 is about 238.4, hence 238 MB.
  expect(await hydrate("sources/video.mp4")).toMatchObject({ reason: expect.stringContaining("file is 238 MB") });
  expect(await hydrate("sources/video.mp4", { allowOversize: true })).toEqual({ ok: true });
});

test("a document that was added a moment ago is found", async () => {
  const { hydrate } = setUp();
  expect((await hydrate("sources/New.pdf")).ok).toBe(false);
  feeds?.matter.push(row("n", "New.pdf"));
  // Moves the made-up clock six seconds on, without waiting.
  clock += 6_000;
  expect(await hydrate("sources/New.pdf")).toEqual({ ok: true });
});

test("the whole text is mirrored page by page, for finished documents only", async () => {
  const { hydrateText, root } = setUp();
  feeds?.matter.push(row("p", "Scan.pdf", { status: "processing" }));
  expect(await hydrateText("sources/Scan.pdf")).toBe(false);
  // The loose path that hydrate answers with the right one gets a plain false here.
  expect(await hydrateText("Lease.pdf")).toBe(false);
  expect(await hydrateText("sources/Lease.pdf")).toBe(true);
  const text = readFileSync(join(root, ".tolvo/text/sources/Lease.pdf.txt"), "utf8");
  expect(text.startsWith("[p.1]\na 1\n\n[p.2]\na 2")).toBe(true);
  // The backend hands out no more than the limit at once, so the last page shows that reading went
  // on to the end.
  expect(text.endsWith("[p.900]\na 900")).toBe(true);
});

test("signed out, nothing is fetched and nothing is written", async () => {
  feeds = null;
  const { hydrate, hydrateText, root } = setUp();
  expect(await hydrate("sources/Lease.pdf")).toEqual({ ok: false, reason: "not signed in or matter not readable" });
  expect(await hydrateText("sources/Lease.pdf")).toBe(false);
  // setUp has made the workspace itself, so this checks that the refused calls added nothing to
  // it.
  expect(existsSync(join(root, ".tolvo"))).toBe(false);
});

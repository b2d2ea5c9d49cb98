/*
 * Runs passes over a matter's folder in a temporary directory and checks which files are left and
 * how many queries it took. The file functions work on the real disk, so dates and missing folders
 * behave as they do there, while the client returns made-up pages. Folder, copy and query counter
 * are shared by the helpers and made anew before each test. Calling refresh again with the same
 * copy plays the next pass; replacing the copy plays a restart.
 */
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, utimesSync, writeFileSync } from "node:fs";
import { readdir, rm, stat } from "node:fs/promises";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { beforeEach, expect, test } from "vitest";
import { type MatterCopy, newCopy, refreshCopy } from "./fill-local-folder";
import type { MirrorDoc } from "./local-paths";

let root: string;
let copy: MatterCopy;
let queries: number;

/** The matter's folder on a real disk, as the desktop process answers for it. */
const files = {
  resolve: async () => ({ root, sources: "", generated: "" }),
  deleteFile: (_: string, path: string) => rm(join(root, path), { force: true }),
  // Leaves files with "own" in their path in place, which lets a test play a lawyer's own file
  // that must not be removed.
  removeCopy: async (_: string, path: string) => {
    if (!path.includes("own")) await rm(join(root, path), { force: true });
    return true;
  },
  // A folder that doesn't exist lists as empty, so a pass can look into folders that no test has
  // written.
  list: async (_: string, folder: string) =>
    (await readdir(join(root, folder), { withFileTypes: true }).catch(() => [])).map((entry) => ({
      name: entry.name,
      relativePath: `${folder}/${entry.name}`,
      isDirectory: entry.isDirectory(),
      isFile: entry.isFile(),
    })),
  exists: (_: string, path: string) =>
    stat(join(root, path)).then(
      () => true,
      () => false,
    ),
  stat: async (_: string, path: string) => {
    const found = await stat(join(root, path));
    return { size: found.size, isFile: true, isDirectory: false, modified: found.mtime.toISOString(), created: "" };
  },
  // The date arrives in milliseconds and utimes takes seconds. It has to be set, because a later
  // pass tells by it whether the text is current.
  writeFile: async (_: string, path: string, content: string, modified = Date.now()) => {
    write(path, content);
    utimesSync(join(root, path), modified / 1000, modified / 1000);
    return path;
  },
};
const client = {
  // A text of 401 pages takes two queries: the first returns 400 pages, the last marked as going
  // on, and the second page 401. Each text fetched therefore adds 2 to the counter.
  query: async (_: unknown, { startPage }: { startPage: number }) => {
    queries++;
    const pages = Array.from({ length: 401 }, (_, index) => ({ pageNumber: index + 1, text: `text ${index + 1}` }));
    return startPage > 1 ? pages.slice(400) : [...pages.slice(0, 399), { ...pages[399], goesOn: true }];
  },
};

const doc = (id: string, filename: string, more: Partial<MirrorDoc> = {}) =>
  ({ _id: id, filename, createdAt: 1, updatedAt: 5_000, status: "ready", ...more }) as MirrorDoc;

const refresh = (matterDocs: MirrorDoc[], libraryDocs: MirrorDoc[] = []) =>
  refreshCopy(copy, {
    matterDocs,
    libraryDocs,
    files,
    client: client as never,
    signal: new AbortController().signal,
    whenIdle: async () => undefined,
  });

function write(path: string, content = ""): void {
  mkdirSync(dirname(join(root, path)), { recursive: true });
  writeFileSync(join(root, path), content);
}

/**
 * Lists files alone, as paths below the root, sorted so that the order of the disk doesn't matter.
 */
const onDisk = () =>
  readdirSync(root, { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile())
    .map((entry) => join(entry.parentPath, entry.name).slice(root.length + 1))
    .sort();

beforeEach(() => {
  root = mkdtempSync(join(tmpdir(), "mirror-"));
  copy = newCopy("m1");
  queries = 0;
});

test("finished documents get their text, each once for each version", async () => {
  const docs = [
    doc("a", "Lease.pdf"),
    doc("b", "Scan.pdf", { status: "processing" }),
    doc("g", "Memo.docx", { source: "generated" }),
  ];
  // Three finished documents make 6 queries; the scan that is still processing gets no text.
  await refresh(docs, [doc("c", "Policy.pdf")]);
  expect(onDisk()).toEqual([
    ".tolvo/text/Client Files/Policy.pdf.txt",
    ".tolvo/text/Generated Documents/Memo.docx.txt",
    ".tolvo/text/sources/Lease.pdf.txt",
  ]);
  expect(readFileSync(join(root, ".tolvo/text/sources/Lease.pdf.txt"), "utf8")).toMatch(
    /^\[p\.1\]\ntext 1\n\n\[p\.2\].*text 401$/s,
  );
  // The copy remembers these versions, so the count stays at 6.
  await refresh(docs);
  expect(queries).toBe(6);
  utimesSync(join(root, ".tolvo/text/sources/Lease.pdf.txt"), 1, 1);
  // The new version matches neither the remembered one nor the file's date, so two more queries
  // follow.
  await refresh([doc("a", "Lease.pdf", { updatedAt: 6_000 })]);
  expect(queries).toBe(8);
});

test("after a restart only a text of another version, or of another document, is written anew", async () => {
  const restart = () => {
    copy = newCopy("m1");
  };
  // Two documents of one name get two paths. The fraction in 4,000.4 must not make the file's date
  // look different after the restart.
  const [older, newer] = [doc("a", "Lease.pdf"), doc("b", "Lease.pdf", { createdAt: 2, updatedAt: 4_000.4 })];
  await refresh([older, newer]);
  expect(queries).toBe(4);
  restart();
  await refresh([older, newer]);
  expect(queries).toBe(4);
  restart();
  // The newer document moves up to the path where the older one's text lies. Its date of 5,000
  // doesn't match, so the text is fetched anew.
  await refresh([newer]);
  expect(queries).toBe(6);
});

test("files that no document accounts for go, but not while documents are coming in", async () => {
  write("sources/Old.pdf");
  write("sources/deep/Stray.pdf");
  write("sources/A lawyer's own.pdf");
  write(".tolvo/text/sources/Old.pdf.txt");
  write("Generated Documents/Draft.docx");
  // A pending document holds back the sweep, so all five files stay.
  await refresh([doc("a", "Lease.pdf", { status: "pending" })]);
  expect(onDisk()).toHaveLength(5);
  // Now the strays go, also from the subfolder. The draft stays because the sweep for strays
  // doesn't list its folder.
  await refresh([]);
  expect(onDisk()).toEqual(["Generated Documents/Draft.docx", "sources/A lawyer's own.pdf"]);
});

test("no file passes for another document or version that takes its path", async () => {
  const docs = [1, 2, 3].map((createdAt) => doc(`${createdAt}`, "Lease.pdf", { createdAt, updatedAt: createdAt }));
  const put = () => {
    for (const name of ["Lease", "Lease (2)", "Lease (3)"]) write(`sources/${name}.pdf`);
  };
  const left = () => onDisk().filter((path) => path.startsWith("sources/"));
  const texts = () => onDisk().filter((path) => path.endsWith(".txt"));
  put();
  await refresh(docs);
  expect(left()).toHaveLength(3);
  // Without the first, documents 2 and 3 each move up one path and the third path loses its
  // holder, so all three files are outdated.
  await refresh(docs.slice(1));
  expect(left()).toEqual([]);
  put();
  // The first two paths change holders again and lose their files. The third had no holder in the
  // pass before, so its file stays.
  await refresh(docs);
  expect(left()).toEqual(["sources/Lease (3).pdf"]);
  expect(texts()).toHaveLength(3);
  put();
  // New content for document 2 removes the file at "Lease (2).pdf" alone; its text is written
  // again, so there are still three.
  await refresh(docs.map((one) => (one._id === "2" ? { ...one, contentUpdatedAt: 9 } : one)));
  expect(left()).toEqual(["sources/Lease (3).pdf", "sources/Lease.pdf"]);
  expect(texts()).toHaveLength(3);
});

test("a draft that the firm has renamed or deleted leaves no text behind", async () => {
  const memo = doc("g", "Memo.docx", { source: "generated", sourcePath: "Generated Documents/Memo.docx" });
  await refresh([memo, doc("h", "Letter.docx", { source: "generated" })]);
  // The texts of drafts are cleared even while a document is processing, unlike strays among the
  // sources.
  await refresh([{ ...memo, sourcePath: "Generated Documents/Brief.docx", status: "processing" }]);
  expect(onDisk()).toEqual([]);
  await refresh([{ ...memo, sourcePath: "Generated Documents/Brief.docx" }]);
  expect(onDisk()).toEqual([".tolvo/text/Generated Documents/Brief.docx.txt"]);
});

test("a document that is archived leaves the disk at once", async () => {
  write("sources/Lease.pdf");
  // Keeps the sweep for strays from running, so the archived file has to go because its path lost
  // its holder.
  const busy = doc("b", "Scan.pdf", { status: "processing" });
  await refresh([doc("a", "Lease.pdf"), busy]);
  await refresh([doc("a", "Lease.pdf", { archivedAt: 9 }), busy]);
  expect(onDisk()).toEqual([]);
});

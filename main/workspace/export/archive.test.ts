/*
 * Packs real files from a temporary workspace and reads the archives back, so that the collecting,
 * the writing and the ZIP format are tested together. Each test fills `root` through `put`,
 * gathers paths with `collect` or names them itself, and lets `writeArchive` write into `out`.
 * Python's `zipfile` serves as a reader that shares no code with the writer, while `openZip` gives
 * access to single entries. The drafts, the suggested names and unreadable folders have tests of
 * their own.
 */
import { execFileSync } from "node:child_process";
import { chmodSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, symlinkSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { beforeEach, expect, test } from "vitest";
import { SAY } from "../../../shared/edition-words";
import { openWordFile } from "../../legal/word/docx-parts";
import { documentXml, makeDocx } from "../../legal/word/testing";
import { openZip } from "../../legal/word/zip";
import { fetchAbsentDrafts } from "./absent-drafts";
import { collectExportFiles, writeArchive } from "./archive";
import { archiveNameOf } from "./export-matter";

let root: string;
/**
 * Kept apart from the workspace, so that listing it shows the archive and whatever a failed or
 * finished export left beside it.
 */
let out: string;

/**
 * By default a file contains its own path, so two files mixed up in the archive would differ when
 * their bytes are compared.
 */
function put(path: string, content: string | Buffer = path): void {
  mkdirSync(dirname(join(root, path)), { recursive: true });
  writeFileSync(join(root, path), content);
}

beforeEach(() => {
  root = mkdtempSync(join(tmpdir(), "matter-"));
  out = mkdtempSync(join(tmpdir(), "archive-"));
});

/** Everything is on record, unless it says that it isn't. */
const onRecord = { has: (path: string) => !path.includes("(own copy)") } as ReadonlySet<string>;
const collect = () => collectExportFiles(root, onRecord);

test("an archive holds the matter's files as they are, and nothing in passing", async () => {
  for (const path of ["sources/a/Ex 1.pdf", "Client Files/Übersicht.txt", "Generated Documents/Memo.docx"]) put(path);
  for (const name of [".DS_Store", "~$Brief.docx", "memo.pdf.part", "node_modules/x.js"]) put(`sources/${name}`);
  put(".tolvo/text/sources/a.txt");
  put("Related Matters/Other/b.pdf");
  put("sources/Lease (own copy).pdf", "PRIVILEGED: our weak point");
  // A directory entry for a symbolic link is neither a file nor a folder to `readdir`, so the walk
  // passes it by.
  symlinkSync("/etc/passwd", join(root, "sources/link.txt"));
  // This is more than the 1 MiB up to which files are packed in memory, so it takes the streamed
  // way, where the header is written twice.
  put("sources/large.bin", Buffer.alloc(3_000_000, "seven"));
  chmodSync(join(root, "sources/large.bin"), 0o640);
  // Far more files than are packed ahead at one time, so their order has to hold over many turns.
  for (let number = 0; number < 300; number++) put(`sources/many/${number}.txt`);

  const target = join(out, "Matter.zip");
  const files = await collect();
  await writeArchive(root, files, target);
  expect(readdirSync(out)).toEqual(["Matter.zip"]);
  execFileSync("python3", [
    "-c",
    "import sys, zipfile; zipfile.ZipFile(sys.argv[1]).extractall(sys.argv[2])",
    target,
    out,
  ]);
  for (const file of files) {
    const path = file.slice(root.length);
    expect(readFileSync(join(out, path)).equals(readFileSync(file)), path).toBe(true);
  }
  // The three files put first, the large one and the 300 small ones.
  expect(files).toHaveLength(304);
  expect(readdirSync(join(out, "sources")).sort()).toEqual(["a", "large.bin", "many"]);
});

test("the firm's papers go to the client without the words that were taken out of them, and the evidence as it is", async () => {
  const letter = makeDocx({
    "word/document.xml": documentXml(""),
    "customXml/tolvoStructure.xml": "<tolvoStructure>b3VyIGxpbWl0</tolvoStructure>",
  });
  // The same bytes go into both folders, so the difference in the archive can come only from the
  // folder.
  for (const folder of ["Generated Documents", "sources"]) put(`${folder}/Letter.docx`, letter);
  await writeArchive(root, await collect(), join(out, "Matter.zip"));
  const zip = openZip(readFileSync(join(out, "Matter.zip")));
  const given = zip?.read("Generated Documents/Letter.docx");
  expect(given && openWordFile(given)?.text("customXml/tolvoStructure.xml")).toBe("<tolvoStructure/>");
  expect(zip?.read("sources/Letter.docx")).toEqual(letter);
});

test("an export that fails leaves the earlier archive and no other trace", async () => {
  for (let number = 0; number < 100; number++) put(`sources/${number}.txt`);
  const target = join(out, "Matter.zip");
  writeFileSync(target, "the earlier archive");
  const files = await collect();
  // The missing file stands last, and its error is thrown in its turn, when the hundred others
  // have already been written beside the target.
  await expect(writeArchive(root, [...files, join(root, "sources/gone.txt")], target)).rejects.toThrow("ENOENT");
  await expect(writeArchive(root, files, join(out, "no/folder.zip"))).rejects.toThrow("ENOENT");
  expect(readFileSync(target, "utf8")).toBe("the earlier archive");
  expect(readdirSync(out)).toEqual(["Matter.zip"]);
});

test("a legal department finds its company's documents under their own name", async () => {
  put("Client Files/Bylaws.txt");
  const target = join(out, "Matter.zip");
  // The path on disk keeps the folder's usual name; only the name inside the archive follows the
  // edition.
  await writeArchive(root, [join(root, "Client Files/Bylaws.txt")], target, new Map(), SAY.in_house);
  const names = execFileSync("python3", ["-m", "zipfile", "-l", target], { encoding: "utf8" });
  expect(names).toMatch(/^Company Files\/Bylaws\.txt /m);
});

// In the first case the slash and the blanks on both sides of it each become an underscore, which
// makes three in a row. A dash alone has no letter or digit, so the general name is used.
test.each([
  ["Smith v. Jones / 2024", "Smith_v._Jones___2024.zip"],
  ["—", "matter.zip"],
  [undefined, "matter.zip"],
])("the matter %j is suggested as %s", (name, file) => expect(archiveNameOf(name)).toBe(file));

test("a paper that was drafted on another computer is fetched for the archive, and no other", async () => {
  const draft = (id: string, sourcePath: string) =>
    ({ documentId: id, sourcePath, sizeBytes: 1, contentUpdatedAt: 1 }) as Parameters<
      typeof fetchAbsentDrafts
    >[2][number];
  const drafts = [
    draft("d1", "Generated Documents/Memo.docx"),
    draft("d2", "Generated Documents/Letters/Fee letter.docx"),
    draft("d3", ".tolvo/build/memo.json"),
    // Saved by a guest, who may give it any name.
    draft("d4", `Generated Documents/${"Who pays? ".repeat(40)}.docx`),
  ];
  const fetched: string[] = [];
  const downloadTo = async (_: string, { id }: { id: string }, path: string) => {
    put(path);
    fetched.push(id);
  };
  // `d1` is already there in another letter case and `d3` lies outside the folder of generated
  // documents, so neither is fetched.
  const found = await fetchAbsentDrafts({ downloadTo }, "m1", drafts, ["Generated Documents/MEMO.docx"]);
  expect(fetched).toEqual(["d2", "d4"]);
  expect([...found.keys()]).toEqual([drafts[1]?.sourcePath, drafts[3]?.sourcePath]);
  expect(found.get(`${drafts[3]?.sourcePath}`)).toMatch(/^\.tolvo\/originals\/d4\/Who pays_[^?]+\.docx$/);
});

test("a folder that can't be read is not left out in silence", async () => {
  const closed = mkdtempSync(join(tmpdir(), "export-"));
  // A file stands where a folder is expected. That gives ENOTDIR, whereas a folder that doesn't
  // exist gives ENOENT and counts as empty.
  writeFileSync(join(closed, "sources"), "no folder");
  await expect(collectExportFiles(closed, onRecord)).rejects.toThrow("ENOTDIR");
});

import { execFileSync } from "node:child_process";
import { chmodSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, symlinkSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { beforeEach, expect, test } from "vitest";
import { collectExportFiles, writeArchive } from "./archive";
import { archiveNameOf } from "./export-matter";

let root: string;
let out: string;

function put(path: string, content: string | Buffer = path): void {
  mkdirSync(dirname(join(root, path)), { recursive: true });
  writeFileSync(join(root, path), content);
}

beforeEach(() => {
  root = mkdtempSync(join(tmpdir(), "matter-"));
  out = mkdtempSync(join(tmpdir(), "archive-"));
});

const collect = () => collectExportFiles(root, (code) => expect.fail(code));

test("an archive holds the matter's files as they are, and nothing in passing", async () => {
  for (const path of ["sources/a/Ex 1.pdf", "Client Files/Übersicht.txt", "Generated Documents/Memo.docx"]) put(path);
  for (const name of [".DS_Store", "~$Brief.docx", "memo.pdf.part", "node_modules/x.js"]) put(`sources/${name}`);
  put(".tolvo/text/sources/a.txt");
  put("Related Matters/Other/b.pdf");
  symlinkSync("/etc/passwd", join(root, "sources/link.txt"));
  put("sources/large.bin", Buffer.alloc(3_000_000, "seven"));
  chmodSync(join(root, "sources/large.bin"), 0o640);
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
  expect(files).toHaveLength(304);
  expect(readdirSync(join(out, "sources")).sort()).toEqual(["a", "large.bin", "many"]);
});

test("an export that fails leaves the earlier archive and no other trace", async () => {
  for (let number = 0; number < 100; number++) put(`sources/${number}.txt`);
  const target = join(out, "Matter.zip");
  writeFileSync(target, "the earlier archive");
  const files = await collect();
  await expect(writeArchive(root, [...files, join(root, "sources/gone.txt")], target)).rejects.toThrow("ENOENT");
  await expect(writeArchive(root, files, join(out, "no/folder.zip"))).rejects.toThrow("ENOENT");
  expect(readFileSync(target, "utf8")).toBe("the earlier archive");
  expect(readdirSync(out)).toEqual(["Matter.zip"]);
});

test.each([
  ["Smith v. Jones / 2024", "Smith_v._Jones___2024.zip"],
  ["—", "matter.zip"],
  [undefined, "matter.zip"],
])("the matter %j is suggested as %s", (name, file) => expect(archiveNameOf(name)).toBe(file));

/*
 * Tries the path rules of a workspace on a real disk with real symbolic links: what may be read,
 * what may be written, what is fetched when absent and what listings show. Every test starts from
 * a fresh matter folder with an unrelated folder beside it, and the links between the two are what
 * most cases turn on.
 */
import { spawnSync } from "node:child_process";
import { mkdirSync, mkdtempSync, readFileSync, symlinkSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { beforeEach, expect, test } from "vitest";
import { ensureLocal } from "./fetch-when-absent";
import { listFilesRel, listSourceRelsWithMirror } from "./files-on-disk";
import { moveIntoRoot, resolveInRoot, writeFileInRoot } from "./safe-paths";

let root: string;
let outside: string;

beforeEach(() => {
  const base = mkdtempSync(join(tmpdir(), "paths-"));
  root = join(base, "matter");
  outside = join(base, "elsewhere");
  for (const folder of [outside, join(root, "sources"), join(root, ".tolvo/text/sources")]) {
    mkdirSync(folder, { recursive: true });
  }
  writeFileSync(join(root, "sources/a.txt"), "a");
  writeFileSync(join(outside, "secret.txt"), "secret");
  // Three kinds of link: one that leaves the workspace, one that stays inside it, and one that
  // points to itself.
  symlinkSync(outside, join(root, "out"));
  symlinkSync("sources", join(root, "inner"));
  symlinkSync("loop", join(root, "loop"));
});

// The last case does not exist yet; it is refused because the folder it would lie in is really
// outside.
test.each(["../x", "a/../../x", "/etc/passwd", "out/secret.txt", "out/new.txt"])("%s is refused", (path) =>
  expect(() => resolveInRoot(root, path)).toThrow(`Path escapes matter workspace: ${path}`),
);

test("a loop of links is named as such", () => {
  expect(() => resolveInRoot(root, "loop/x")).toThrow("Path cannot be resolved (symbolic-link loop): loop/x");
});

// A name may begin with two dots, and a path need not exist. The answer keeps the path as it was
// asked for, with links such as inner not replaced by their target.
test.each(["b", "..notes.txt", "inner/a.txt", "new/folder/file"])("%s may be read", (path) =>
  expect(resolveInRoot(root, path)).toBe(join(root, path)),
);

test("files are written at their real place only", async () => {
  // Stricter than reading: the link leads to sources, inside the workspace, and is refused all the
  // same.
  await expect(writeFileInRoot(root, "inner/b.txt", "b")).rejects.toThrow("Refusing to write inner/b.txt");
  await expect(writeFileInRoot(root, "out/secret.txt", "x")).rejects.toThrow("escapes");
  await expect(moveIntoRoot(join(root, "sources/a.txt"), root, "inner/b.txt")).rejects.toThrow("Refusing");
  for (const folder of ["", "sources/"])
    await expect(writeFileInRoot(root, folder, "x")).rejects.toThrow("is a folder");
  expect(readFileSync(join(outside, "secret.txt"), "utf8")).toBe("secret");
  await writeFileInRoot(root, "x/y/log.txt", "long first text");
  // Shorter than the first text, so any remainder of it would show up in the final comparison.
  await writeFileInRoot(root, "x/y/log.txt", "one");
  await writeFileInRoot(root, "x/y/log.txt", " two", { append: true });
  expect(readFileSync(join(root, "x/y/log.txt"), "utf8")).toBe("one two");
});

test("documents are fetched when they are not here, other files are not", async () => {
  const fetched: string[] = [];
  // Claims success for every path but writes only b.txt, so the c.txt case shows that the disk is
  // looked at again afterwards.
  const hydrate = async (path: string) => {
    fetched.push(path);
    if (path.endsWith("b.txt")) writeFileSync(join(root, path), "b");
    return { ok: true } as const;
  };
  expect(await ensureLocal(root, "sources/a.txt", hydrate)).toEqual({ ok: true });
  expect(await ensureLocal(root, "sources/b.txt", hydrate)).toEqual({ ok: true });
  expect(await ensureLocal(root, "sources/c.txt", hydrate)).toEqual({
    ok: false,
    reason: "hydration reported success but the file is absent",
  });
  expect((await ensureLocal(root, ".tolvo/build/d.txt", hydrate)).ok).toBe(false);
  // A colleague's paper may be with the firm only.
  await ensureLocal(root, "Generated Documents/e.txt", hydrate);
  // Neither a.txt, which was there already, nor the build file was ever asked for.
  expect(fetched).toEqual(["sources/b.txt", "sources/c.txt", "Generated Documents/e.txt"]);
});

test("listings hold real files once and follow no link", () => {
  writeFileSync(join(root, ".tolvo/text/sources/a.txt.txt"), "");
  writeFileSync(join(root, ".tolvo/text/sources/scan.pdf.txt"), "");
  writeFileSync(join(root, ".tolvo/text/sources/stray"), "");
  const reports: string[] = [];
  const report = (reason: string) => reports.push(reason);
  // a.txt exists both as a source and as a text mirror and is named once; scan.pdf is known from
  // its mirror alone; stray lacks the .txt ending and is left out.
  expect(listSourceRelsWithMirror(root, report)).toEqual(["a.txt", "scan.pdf"]);
  expect(reports).toEqual([]);
  expect(listFilesRel(join(root, "out"), report)).toEqual([]);
  expect(reports).toEqual(["symlink"]);
});

test("a folder too deep to be read hides none of the files beside it", () => {
  // 25 nested names of 200 characters make a path of about 5,000, beyond what the system accepts
  // in one call. Python goes down step by step, so each of its own paths stays short.
  const dig = "import os\nfor _ in range(25): os.mkdir('x' * 200); os.chdir('x' * 200)";
  spawnSync("python3", ["-c", dig], { cwd: join(root, "sources") });
  const reports: string[] = [];
  expect(listFilesRel(join(root, "sources"), (reason) => reports.push(reason))).toEqual(["a.txt"]);
  expect(reports).toEqual(["ENAMETOOLONG"]);
});

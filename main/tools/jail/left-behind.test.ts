/**
 * A hostile program has run where the jail can't keep it from leaving links and pipes. What it left in the workspace
 * must not turn the desktop process against its user.
 */
import { spawnSync } from "node:child_process";
import { existsSync, mkdirSync, readdirSync, readFileSync, realpathSync, utimesSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { beforeAll, expect, test } from "vitest";
import { hashFile } from "../../workspace/file-hash";
import { listFilesRel } from "../../workspace/files-on-disk";
import { createPaperRecord } from "../paper-record";
import { buildMatterToolRegistry } from "../registry";
import { makeWorkspace, runTool, toolContext } from "../testing";

/**
 * The other matter lies beside the workspace and not in it, so whatever reaches it has left the
 * workspace.
 */
const home = realpathSync(makeWorkspace({ "other matter/secret.txt": "got in" }));
const secret = join(home, "other matter/secret.txt");
const root = join(home, "matter");
const reportCaught = () => undefined;
const tools = buildMatterToolRegistry({ papers: createPaperRecord({ root, reportCaught }), reportCaught });
const call = (name: string, input: object) => {
  const tool = tools.listTools().find((candidate) => candidate.name === name);
  // Thrown at once and not as a rejected promise, so a misspelt tool name fails the test and can't
  // pass for a refusal.
  if (!tool) throw new Error(`no tool ${name}`);
  return runTool(tool, input, toolContext(root));
};

beforeAll(() => {
  mkdirSync(join(root, "Generated Documents"), { recursive: true });
  mkdirSync(join(root, ".tolvo"));
  writeFileSync(join(root, "Generated Documents/memo.md"), "fine");
  process.env.TOLVO_SKILL_PYTHON = "/usr/bin/python3";
  // Run by plain Python outside the jail, which would refuse these links and the pipe. The links
  // lead to a folder, to a file, and from two places under .tolvo.
  const script = `import os
os.symlink("${home}/other matter", "Generated Documents/folder")
os.symlink("${secret}", "Generated Documents/letter.md")
os.symlink("${home}/other matter", ".tolvo/render")
os.symlink("${home}/other matter", ".tolvo/build")
os.mkfifo("Generated Documents/pipe.md")`;
  const { status, stderr } = spawnSync("python3", ["-c", script], { cwd: root, encoding: "utf8" });
  // Had a link not been made, the tests below would be checking nothing.
  expect([status, stderr]).toEqual([0, ""]);
  // Old enough to be swept away with forgotten renders.
  utimesSync(secret, 1, 1);
});

test.each([
  ["readFile", { path: "Generated Documents/letter.md" }, "Path escapes matter workspace"],
  ["readFile", { path: "Generated Documents/folder/secret.txt" }, "Path escapes matter workspace"],
  ["readFile", { path: "Generated Documents/pipe.md" }, "Neither a file nor a folder"],
  ["readDocument", { path: "Generated Documents/letter.md" }, "Path escapes matter workspace"],
  ["writeFile", { path: "Generated Documents/letter.md", content: "x" }, "Path escapes matter workspace"],
  ["writeFile", { path: ".tolvo/build/draft.json", content: "x" }, "Path escapes matter workspace"],
])("%s on %j is refused", async (name, input, refusal) => {
  // Covers a link as the file itself, a link as a folder on the way, and a new file to be written
  // behind one. Opening the pipe would wait for a writer who never comes.
  await expect(call(name, input)).rejects.toThrow(refusal);
  expect(readFileSync(secret, "utf8")).toBe("got in");
});

test("looking through the workspace stays in it, and ends", async () => {
  expect(JSON.stringify(await call("listFiles", { path: "Generated Documents" }))).not.toContain("secret");
  // The query is the very content of the secret, so a search that followed a link would name its
  // file.
  expect(JSON.stringify(await call("search", { query: "got in" }))).not.toContain("secret.txt");
  // The two links and the pipe are left out, which leaves the one real file.
  expect(listFilesRel(join(root, "Generated Documents"), () => undefined)).toEqual(["memo.md"]);
  await expect(hashFile(join(root, "Generated Documents/pipe.md"))).rejects.toThrow("Only a file has a hash");
});

test("sweeping old renders deletes nothing of another matter", async () => {
  // Not a real picture, so viewing it must fail. What counts is that .tolvo/render leads to the
  // other matter, where the old secret would be swept away.
  writeFileSync(join(root, "photo.png"), "no picture");
  await expect(call("viewDocument", { path: "photo.png" })).rejects.toThrow();
  expect(existsSync(secret)).toBe(true);
  // Also shows that the refused draft.json was not written there through .tolvo/build.
  expect(readdirSync(join(home, "other matter"))).toEqual(["secret.txt"]);
});

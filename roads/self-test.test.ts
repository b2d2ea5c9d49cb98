/*
 * Runs the start script with `--smoke` as a child process and judges it by what it prints and by
 * its exit status. The helper gathers both output streams into one text, waits for the exit and
 * deletes the folder that the text names, so the tests differ only in the settings they hand over.
 * The failing case also reads a log from the disk.
 */
import { spawn } from "node:child_process";
import { mkdirSync, readFileSync, rmSync } from "node:fs";
import { rm } from "node:fs/promises";
import { expect, test } from "vitest";
import { withoutDeveloperSettings } from "./start";

/** Has the built application test itself; what it wrote goes away with it. */
async function selfTest(settings: NodeJS.ProcessEnv = {}): Promise<{ status: number | null; output: string }> {
  // `settings` comes last: the filter drops inherited names that begin with TOLVO_, and a test's
  // own must survive it.
  const env = { ...withoutDeveloperSettings(process.env), TOLVO_SHELL: "browser", ...settings };
  const child = spawn(process.execPath, ["scripts/start.mjs", "--smoke"], { env, stdio: ["ignore", "pipe", "pipe"] });
  let output = "";
  for (const stream of [child.stdout, child.stderr]) stream.on("data", (text) => (output += text));
  const status = await new Promise<number | null>((done) => child.once("exit", done));
  const left = /The self-test's files are in (\S+)\./.exec(output)?.[1];
  // Its browser takes a moment longer to end.
  if (left) await rm(left, { recursive: true, force: true, maxRetries: 20, retryDelay: 200 });
  return { status, output };
}

test("this build starts and makes documents", async () => {
  const { status, output } = await selfTest();
  expect(output).toMatch(/^token-store kind=none$/m);
  expect(output).toMatch(/^smoke ok$/m);
  expect(status).toBe(0);
});

test("a build whose page or whose work fails says so by its status", async () => {
  const withoutPage = await selfTest({ TOLVO_PAGE_URL: "http://localhost:9/" });
  expect(withoutPage.output).toContain("smoke did-fail-load:");
  expect(withoutPage.status).toBe(2);

  const log = "out/roads/self-test.log";
  mkdirSync("out/roads", { recursive: true });
  // A log left by an earlier run could otherwise satisfy the check below.
  rmSync(log, { force: true });
  // A file stands where a folder is expected, which makes the matter step fail.
  const withoutFolder = await selfTest({ TOLVO_SMOKE_MATTER_DIR: "package.json", TOLVO_SMOKE_LOG: log });
  expect(withoutFolder.status).toBe(3);
  expect(readFileSync(log, "utf8")).toMatch(/smoke step matter FAILED .*\nsmoke work: step matter failed\n$/);
});

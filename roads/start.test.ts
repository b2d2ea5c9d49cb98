/*
 * Looks from outside at what a start of the application leaves behind and what it exposes.
 * Processes are found by the data folder on their command line, so the tests need a system with
 * /proc. The first test works on the application that other tests use too, the second on a process
 * and a folder of its own.
 */
import { spawn } from "node:child_process";
import { mkdtempSync, readdirSync, readFileSync, statSync } from "node:fs";
import { rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { addresses, mainWindow, restart } from "./application";
import { stop, withoutDeveloperSettings } from "./start";

test("a killed start leaves nothing behind, and the next one finds what the page stored", async () => {
  const { data } = await addresses();
  const page = await mainWindow();
  await page.evaluate(() => localStorage.setItem("kept", "yes"));
  const before = programsOf(data);
  // Without programs to begin with, the check for leftovers would prove nothing.
  expect(before.length).toBeGreaterThan(2);

  // With this order the launcher alone gets SIGKILL, not its process group; the rest has to notice
  // by itself.
  await restart("orphan");

  expect(await (await mainWindow()).evaluate(() => localStorage.getItem("kept"))).toBe("yes");
  // A converter that was told to end gives up its memory when a busy machine lets it.
  const left = () => programsOf(data).filter((pid) => before.includes(pid));
  // Mapped to command lines so that a failure names the programs that stayed.
  await expect.poll(() => left().map(commandLine)).toEqual([]);
});

test("an ordinary start gets ready without a debugging port, and keeps its data from other accounts", async () => {
  const data = mkdtempSync(join(tmpdir(), "tolvo-start-"));
  const { DISPLAY, WAYLAND_DISPLAY, ...env } = withoutDeveloperSettings(process.env);
  const child = spawn(process.execPath, ["scripts/start.mjs", "--data", data], {
    env: { ...env, TOLVO_SHELL: "browser" },
    stdio: ["ignore", "pipe", "ignore"],
  });
  // Registered before the first check, so that a failed test cleans up as well. The launcher ends
  // before its folder is deleted.
  onTestFinished(async () => {
    await stop(child, "restart");
    await rm(data, { recursive: true, force: true, maxRetries: 20, retryDelay: 200 });
  });
  let output = "";
  child.stdout.on("data", (text) => (output += text));
  await expect.poll(() => output).toMatch(/^ready$/m);
  expect(output).not.toContain("debugging:");
  const commandLines = programsOf(data).map(commandLine);
  expect(commandLines.join()).not.toContain("--remote-debugging-port");
  for (const name of ["services", "home", "tmp", "running.json"]) {
    // The mask keeps the bits of group and others: 0o700 leaves 0, while 0o644 leaves 0o044 and
    // fails.
    expect(statSync(join(data, name)).mode & 0o077, name).toBe(0);
  }
});

/** The programs whose command line names the folder. */
const programsOf = (folder: string) =>
  readdirSync("/proc").filter((name) => /^\d+$/.test(name) && commandLine(name).includes(folder));

function commandLine(pid: string): string {
  try {
    return readFileSync(`/proc/${pid}/cmdline`, "utf8").replaceAll("\0", " ");
  } catch {
    return ""; // ended meanwhile
  }
}

/*
 * Checks the macOS profile, the plan built around it, and the tracking that finds processes which
 * left their run's group. The first two tests compare text, arguments and a scratch folder without
 * starting a sandbox. The third feeds invented process tables to a tracker, and the last starts
 * real processes, so it needs `setsid` on the machine.
 */
import { spawn } from "node:child_process";
import { existsSync, mkdtempSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import { RunTracker } from "./escaped-processes";
import { buildReadableRoots, macSeatbeltProfile, planSandboxExec } from "./macos";
import { parseProcessTable, processTable } from "./processes";

const folder = mkdtempSync(join(tmpdir(), "platforms-"));

// The quotes and spaces in the root show that a folder's name stays inside its string in the
// profile.
test("the profile of macOS opens the workspace and closes what is protected in it", () => {
  const root = '/Users/ann/Tolvo/Smith "v" Jones';
  const lines = (denyFork: boolean) =>
    macSeatbeltProfile(root, "/private/tmp/run", ["/usr", root], denyFork).split("\n");
  const inRoot = (path: string) => JSON.stringify(`${root}/${path}`);
  expect(lines(false)).toEqual([
    "(version 1)",
    "(deny default)",
    "(allow process*)",
    '(deny process-exec (literal "/usr/bin/open") (literal "/usr/bin/open_with_default_app") (literal "/usr/bin/osascript") (literal "/usr/bin/osacompile") (literal "/usr/bin/automator") (literal "/usr/bin/shortcuts") (literal "/bin/launchctl") (literal "/usr/sbin/screencapture") (literal "/usr/bin/defaults") (literal "/usr/bin/pbcopy") (literal "/usr/bin/pbpaste") (literal "/usr/bin/say") (literal "/usr/bin/xattr"))',
    "(allow sysctl-read)",
    ";; mach-lookup: deny (default) — see MAC_ALLOWED_MACH_SERVICES",
    "(allow file-read-metadata)",
    `(allow file-read* (literal "/") (subpath "/usr") (subpath ${JSON.stringify(root)}))`,
    `(allow file-write* (subpath ${JSON.stringify(root)}) (subpath "/private/tmp/run") (literal "/dev/null") (literal "/dev/dtracehelper"))`,
    `(deny file-write* (subpath ${inRoot(".tolvo/text")}) (subpath ${inRoot(".tolvo/skills")}) (subpath ${inRoot(".tolvo/letterhead")}) (subpath ${inRoot(".tolvo/knowledge")}) (subpath ${inRoot("Client Files")}) (subpath ${inRoot("Related Matters")}) (subpath ${inRoot("sources")}) (subpath ${inRoot(".tolvo/originals")}) (subpath ${inRoot(".tolvo/lent")}) (literal ${inRoot(".tolvo/approved-skills.json")}) (literal ${inRoot(".tolvo/citation-cache.json")}) (literal ${inRoot(".tolvo")}))`,
    "(deny network*)",
  ]);
  // The fork rule comes right behind "(allow process*)", at index 3, and pushes the exec rule to
  // index 4.
  expect(lines(true)[3]).toBe("(deny process-fork)");
  // "/m" is given twice, as the root and as an extra folder; it keeps its first place, so only
  // "/other" follows the scratch folder.
  expect(buildReadableRoots("/m", "/s", "cat", ["/m", "/other"]).slice(-3)).toEqual(["/m", "/s", "/other"]);
});

test("the plan of macOS gives each run a scratch folder and removes it", () => {
  const plan = planSandboxExec(
    { root: folder, command: "cat", args: ["a b"], readOnly: ["Memo.docx"], allowNetwork: true },
    folder,
    {},
  );
  expect([plan.program, plan.args[0], ...plan.args.slice(2)]).toEqual(["/usr/bin/sandbox-exec", "-p", "cat", "a b"]);
  // The file named in `readOnly` must stand in the write denial, and the last line must have
  // turned from deny to allow.
  expect(plan.args[1]).toMatch(/\n\(deny file-write\* .*Memo\.docx"\).*\)\n\(allow network\*\)$/);
  expect(existsSync(plan.env.TMPDIR ?? "")).toBe(true);
  plan.cleanUp?.();
  expect(existsSync(plan.env.TMPDIR ?? "")).toBe(false);
});

test("a run's processes are followed through children, groups and sessions", () => {
  // Ids this high lie beyond those that Linux and macOS hand out, so the rows can't match a real
  // process.
  const tracker = new RunTracker(5_000_001);
  const row = (pid: number, ppid: number, pgid: number) => ({ pid, ppid, pgid });
  // The grandchild 3 is listed before its parent 2, so the order of rows must not matter. 4 has
  // lost its parent but shares the group of 3; 5 shares nothing and stays out. The test's own
  // process poses as a child and must still be refused.
  tracker.absorb([
    row(5_000_003, 5_000_002, 5_000_003),
    row(5_000_002, 5_000_001, 5_000_001),
    row(5_000_001, 1, 5_000_001),
    row(5_000_004, 1, 5_000_003),
    row(5_000_005, 1, 5_000_005),
    row(process.pid, 5_000_001, process.pid),
  ]);
  expect([1, 2, 3, 4, 5].map((id) => tracker.has(5_000_000 + id))).toEqual([true, true, true, true, false]);
  expect(tracker.has(process.pid)).toBe(false);
  // Its parent has gone, but it is known by now.
  tracker.absorb([row(5_000_003, 1, 5_000_003)]);
  expect(tracker.size).toBe(1);
  // Only 7 remains: 8 is a zombie, 9 has no state and 10 has group 0.
  expect(parseProcessTable("  7  1  7 Ss\n 8 7 7 Z+\n9 7\n 10 0 0 S\n")).toEqual([row(7, 1, 7)]);
});

test("a process that left the run's group is found and ended; a table that can't be read leaves the sweep unclean", async () => {
  const child = spawn("sh", ["-c", "setsid sleep 7654321 & sleep 7654321"], { detached: true, stdio: "ignore" });
  const tracker = new RunTracker(child.pid ?? 0);
  // The shell and both sleeps make three; they take a moment to appear, and sweeping earlier could
  // miss one.
  await vi.waitFor(async () => {
    await tracker.snapshot();
    expect(tracker.size).toBe(3);
  });
  expect(await tracker.sweep()).toEqual({ killed: true, clean: true });
  // An unreadable table would give undefined here, not false, and fail the test.
  expect((await processTable())?.some(({ pgid }) => pgid === child.pid)).toBe(false);
  expect(await new RunTracker(5_000_001, async () => null).sweep()).toEqual({ killed: false, clean: false });
});

/*
 * Checks how a run is handed to the Windows runner and how its answer becomes a result, with a
 * shell script in the runner's place. The script first saves the request from its standard input,
 * then prints the reply that the test has chosen. One temporary folder serves as workspace root,
 * working folder and the only real entry of the search path. Each call rewrites the same script
 * and request file, so the runs must follow one another.
 */
import { chmodSync, mkdtempSync, readFileSync, statSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import { runViaWindowsSidecar } from "./windows";

const folder = mkdtempSync(join(tmpdir(), "windows-"));
const runner = join(folder, "runner");
const asked = join(folder, "request.json");
const runOnWindows = (reply: string, options = {}) => {
  writeFileSync(runner, `#!/bin/sh\n/bin/cat > '${asked}'\n${reply}\n`);
  chmodSync(runner, 0o755);
  return runViaWindowsSidecar(
    { root: folder, command: "tool", input: "hi", timeoutMs: 1000, maxOutputBytes: 9, ...options },
    folder,
    folder,
  );
};
const said = {
  exitCode: 0,
  stdout: "out",
  stderr: "",
  timedOut: false,
  truncatedStdout: false,
  truncatedStderr: false,
  stragglersKilled: false,
};
/**
 * The reply stands between single quotes in the script, so no value in it may hold one.
 */
const say = (part: object) => `echo '${JSON.stringify({ ...said, ...part })}'`;

writeFileSync(join(folder, "tool.exe"), "");
process.env.TOLVO_SANDBOX_RUNNER = runner;
// The lookup splits at semicolons, whatever the system. The first folder does not exist, so it has
// to go on to the second.
process.env.PATH = `/nowhere;${folder}`;

test("the runner of Windows gets the whole request", async () => {
  expect(await runOnWindows(say({}))).toEqual({
    code: 0,
    stdout: "out",
    stderr: "",
    timedOut: false,
    truncated: false,
    killedReason: null,
    networkEnforced: true,
    jailEnforced: true,
    stragglersKilled: false,
  });
  expect(JSON.parse(readFileSync(asked, "utf8"))).toMatchObject({
    command: join(folder, "tool.exe"),
    args: [],
    cwd: folder,
    root: folder,
    readableRoots: [],
    stdin: "hi",
    timeoutMs: 1000,
    maxOutputBytes: 9,
    env: { HOME: folder, TEMP: join(folder, ".tolvo/tmp"), PYTHONUTF8: "1" },
    immutablePaths: expect.arrayContaining([join(folder, ".tolvo/skills"), join(folder, "Client Files")]),
  });
});

test("on Windows a paper can't be written while a program runs that may only read it", async () => {
  const paper = join(folder, "Memo.docx");
  const modes = join(folder, "modes");
  writeFileSync(paper, "as corrected");
  // The script itself asks for the mode, so the number is the one that holds while the program
  // runs.
  await runOnWindows(`/usr/bin/stat -c %a '${paper}' > '${modes}'\n${say({})}`, { readOnly: ["Memo.docx"] });
  expect(readFileSync(modes, "utf8")).toBe("444\n");
  // The file comes back as 666, not with the mode that it had before.
  expect(statSync(paper).mode & 0o777).toBe(0o666);
});

const REFUSED = { code: null, killedReason: "sandbox-unavailable", jailEnforced: false };
// 3221225781 and -1073741515 are the same 32 bits, 0xC0000135. The last two rows need no reply,
// because they are refused before the runner starts.
test.each([
  [
    "a missing DLL",
    say({ exitCode: 3221225781 }),
    {},
    {
      code: 3221225781,
      stderr: expect.stringMatching(
        /^\[sandbox\] tool.exe could not start inside the Windows sandbox: a DLL the program needs was not found \(0xC0000135\)\./,
      ),
    },
  ],
  [
    "a missing DLL, read as signed",
    say({ exitCode: -1073741515 }),
    {},
    { stderr: expect.stringContaining("0xC0000135") },
  ],
  [
    "what was left running",
    say({ stragglersKilled: true }),
    {},
    { stragglersKilled: true, stderr: expect.stringMatching(/^\n\[sandbox\] background/) },
  ],
  [
    "the end of its time",
    say({ timedOut: true, exitCode: null, truncatedStderr: true }),
    {},
    { killedReason: "timeout", truncated: true },
  ],
  ["a failing runner", say({ error: "no container" }), {}, { ...REFUSED, stderr: "[sandbox] sidecar: no container" }],
  ["a silent runner", "", {}, { ...REFUSED, stderr: "[sandbox] sidecar emitted unparseable output: " }],
  [
    "a wish for the network",
    "",
    { allowNetwork: true },
    { ...REFUSED, stderr: expect.stringContaining("network-enabled runs") },
  ],
  [
    "an unknown program",
    "",
    { command: "Tool2.EXE" },
    { ...REFUSED, stderr: "[sandbox] command not found on PATH: Tool2.EXE" },
  ],
])("on Windows, %s is told", async (_, reply, options, expected) => {
  expect(await runOnWindows(reply, options)).toMatchObject(expected);
});

test("a stopped turn ends the runner of Windows", async () => {
  // With `exec` the shell becomes the sleep, so the kill ends that too. As a child of the shell it
  // would live on for its 60 seconds.
  const stopped = runOnWindows("exec /bin/sleep 60", { signal: AbortSignal.timeout(200) });
  expect(await stopped).toMatchObject({ code: null, killedReason: "aborted", jailEnforced: true });
});

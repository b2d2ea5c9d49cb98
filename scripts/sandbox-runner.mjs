/**
 * Compiles the program that jails others on Windows, with Debian's gcc-mingw-w64-x86-64.
 * With "try" it also runs everything but the container itself under Wine.
 */
import { spawnSync } from "node:child_process";
import { mkdirSync, mkdtempSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { fileURLToPath } from "node:url";

const folder = fileURLToPath(new URL("../native/tolvo-sandbox-runner", import.meta.url));
const FLAGS = ["-std=gnu11", "-O2", "-Wall", "-Wextra", "-Werror", "-D_WIN32_WINNT=0x0A00", "-static", "-s"];
/**
 * Both runners are linked from these; only the container file differs, so container.c and
 * trial/no-container.c must both offer what these call.
 */
const COMMON = ["main.c", "json.c", "text.c", "program.c"];

mkdirSync(join(folder, "target/release"), { recursive: true });
const runner = join(folder, "target/release/tolvo-sandbox-runner.exe");
// The libraries stand after the sources, because the linker looks in them only for what is still
// missing by then.
compile(runner, [...COMMON, "container.c", "-luserenv", "-lbcrypt", "-ladvapi32"]);
console.log(`Built ${runner}`);
if (process.argv[2] === "try") tryUnderWine();

function tryUnderWine() {
  // A new folder for each trial also holds Wine's own files, so the user's Wine settings play no
  // part.
  const trial = mkdtempSync(join(tmpdir(), "sandbox-runner-"));
  compile(join(trial, "runner.exe"), [...COMMON, "trial/no-container.c"]);
  compile(join(trial, "subject.exe"), ["trial/subject.c", "-municode"]);
  const env = { ...process.env, WINEPREFIX: join(trial, "wine"), WINEDEBUG: "-all" };
  // Wine shows the Unix root as drive Z:, so /tmp/a/subject.exe becomes Z:\tmp\a\subject.exe. Each
  // case lays its change over this request, replacing whole fields.
  const request = {
    command: `Z:${join(trial, "subject.exe").replaceAll("/", "\\")}`,
    cwd: "C:\\",
    root: "C:\\",
    readableRoots: [],
    immutablePaths: [],
    env: { SystemRoot: "C:\\windows" },
    timeoutMs: 20_000,
    maxOutputBytes: 100_000,
    args: [],
  };
  // Each is hard to quote on a Windows command line. "C:\my dir\" needs quotes for its space, and
  // then its last backslash would escape the closing one unless doubled.
  const odd = ["", "a b", 'say "hi"', "C:\\dir\\", "C:\\my dir\\", '\\"', "é – 😀", "%PATH%", "a\tb"];
  /** @type {[name: string, change: object, expected: object][]} */
  const cases = [
    [
      "arguments arrive as given",
      { args: ["arguments", ...odd] },
      { exitCode: 0, stdout: odd.map((arg) => `[${arg}]`).join("") },
    ],
    ["input arrives", { args: ["read"], stdin: "one\ntwo é" }, { stdout: "one\ntwo é" }],
    ["a status of the loader passes through", { args: ["fail"] }, { exitCode: 0xc0000135 }],
    ["time runs out", { args: ["sleep"], timeoutMs: 1000 }, { exitCode: null, timedOut: true }],
    [
      "output is cut",
      { args: ["flood"], maxOutputBytes: 50 },
      { exitCode: 0, truncatedStdout: true, truncatedStderr: false },
    ],
    ["what is left running ends", { args: ["spawn"] }, { exitCode: 0, stragglersKilled: true }],
    ["a missing program is told", { command: "C:\\none.exe" }, { error: /^the program could not be started: / }],
    ["a broken request is told", { args: "x" }, { error: /^the request has no valid "args"$/ }],
  ];
  // The filter also does the work: it runs and prints each case, and keeps those that failed.
  const failed = cases.filter(([name, change, expected]) => {
    const input = JSON.stringify({ ...request, ...change });
    const { stdout } = spawnSync("wine", [join(trial, "runner.exe")], {
      env,
      input,
      encoding: "utf8",
      timeout: 60_000,
    });
    /** @type {Record<string, unknown>} */
    const reply = JSON.parse(stdout || "{}");
    // Only the expected fields are compared, and strictly: `exitCode: null` must be in the reply,
    // not just absent. An absent error is read as "undefined", which fits neither pattern.
    const isRight = Object.entries(expected).every(([key, value]) =>
      value instanceof RegExp ? value.test(String(reply[key])) : reply[key] === value,
    );
    console.log(`${isRight ? "✓" : "✗"} ${name}${isRight ? "" : `: ${stdout.slice(0, 500)}`}`);
    return !isRight;
  });
  console.log(`${cases.length - failed.length} passed, ${failed.length} failed`);
  process.exitCode = failed.length > 0 ? 1 : 0;
}

/** @param {string} output @param {string[]} sources */
function compile(output, sources) {
  const args = [...FLAGS, "-o", output, ...sources];
  // Sources are named relative to the native folder, hence `cwd`; outputs are full paths and don't
  // depend on it.
  const { status, error } = spawnSync("x86_64-w64-mingw32-gcc", args, { cwd: folder, stdio: "inherit" });
  // A compiler that can't be started has the status null, so the next line ends the script then
  // too.
  if (error) console.error("Please install gcc-mingw-w64-x86-64 first.");
  if (status !== 0) process.exit(1);
}

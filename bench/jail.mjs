/** A program in the jail against the same program run directly (aim: at most 60 ms more). */
import { spawn } from "node:child_process";
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { buildForBench } from "./lib/built.mjs";
import { compare, timed } from "./lib/compare.mjs";

// Set before the jail's module is loaded, and only if the caller has not chosen an interpreter.
// The direct runs start this same path.
process.env.TOLVO_SKILL_PYTHON ??= "/usr/bin/python3";
const python = process.env.TOLVO_SKILL_PYTHON;
const built = await buildForBench("jail", ["main/tools/jail/run.ts"]);
/** @type {typeof import("../main/tools/jail/run")} */
const { runInSandbox } = await import(`${built}/run.js`);
const root = mkdtempSync(join(tmpdir(), "tolvo-bench-"));
// An exit handler can't wait for anything, hence the synchronous removal. It also runs when a
// jailed script has failed.
process.on("exit", () => rmSync(root, { recursive: true, force: true }));

/** @param {string[]} args */
const directly = (args) => new Promise((done) => spawn(python, args, { cwd: root, stdio: "ignore" }).on("close", done));
/** @param {string[]} args */
const jailed = async (args) => {
  // A script that fails early would pass for a quick one, so its error output ends the benchmark.
  const { code, stderr } = await runInSandbox({ root, command: "python3", args });
  if (code !== 0) throw new Error(stderr);
};

const scripts = { "an empty script": "pass", "a script that reads PDFs": "import fitz" };
for (const [name, script] of Object.entries(scripts)) {
  // `-I` keeps Python from reading its environment variables and the user's own packages, on both
  // sides alike.
  const args = ["-I", "-c", script];
  // An untimed run first, so that neither side pays for cold files.
  await jailed(args);
  await compare(
    `${name}, jailed`,
    () => timed(() => jailed(args)),
    "directly",
    () => timed(() => directly(args)),
    25,
  );
}

/** Types, lint and import borders of the whole project, side by side. */
import { spawn } from "node:child_process";
import { existsSync, readdirSync } from "node:fs";

const folders = readdirSync(".", { withFileTypes: true })
  .filter((entry) => entry.isDirectory() && existsSync(`${entry.name}/tsconfig.json`))
  .map((entry) => `${entry.name}/tsconfig.json`);

/** What the compiler learnt last time; a second check then reads only what changed. */
const known = (/** @type {string} */ config) => [
  "--incremental",
  "--tsBuildInfoFile",
  `out/check/${config.replace(/\W/g, "-")}.tsbuildinfo`,
];

/** @type {[name: string, command: string, args: string[]][]} */
const checks = [
  ...[...folders, "tsconfig.tests.json"].map(
    (config) =>
      /** @type {[string, string, string[]]} */ ([`types of ${config}`, "tsc", ["-p", config, ...known(config)]]),
  ),
  ["lint and form", "biome", ["check", "--error-on-warnings", "."]],
  ["import borders", process.execPath, ["scripts/check-imports.mjs"]],
  ["generated types of the backend", process.execPath, ["scripts/check-generated.mjs"]],
  ["types of main/ on the stand-in shell", process.execPath, ["scripts/check-stand-in.mjs"]],
];

const results = await Promise.all(checks.map(run));
process.exit(results.every(Boolean) ? 0 : 1);

/** @param {[name: string, command: string, args: string[]]} check */
function run([name, command, args]) {
  return new Promise((done) => {
    const program = command === process.execPath ? command : `node_modules/.bin/${command}`;
    const child = spawn(program, args, { stdio: ["ignore", "pipe", "pipe"], shell: process.platform === "win32" });
    let output = "";
    for (const stream of [child.stdout, child.stderr]) stream.on("data", (data) => (output += data));
    child.on("close", (code) => {
      if (code !== 0) console.error(`✗ ${name}\n${output}`);
      done(code === 0);
    });
  });
}

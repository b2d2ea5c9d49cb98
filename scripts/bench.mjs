/** Runs the programs in `bench/`, or those named, one after another: each measures us against a named rival. */
import { spawnSync } from "node:child_process";
import { readdirSync } from "node:fs";
import { buildChanged } from "./changed-targets.mjs";
import { setUp } from "./set-up.mjs";

setUp();
await buildChanged();

const named = process.argv.slice(2);
const programs = readdirSync("bench")
  .filter((name) => name.endsWith(".mjs"))
  .filter((name) => named.length === 0 || named.includes(name.slice(0, -".mjs".length)));
if (programs.length === 0) {
  console.error(`There is no benchmark ${named.join(", ")}.`);
  process.exit(1);
}
const failed = programs.filter(
  (name) => spawnSync(process.execPath, [`bench/${name}`], { stdio: "inherit" }).status !== 0,
);
if (failed.length > 0) console.error(`Failed: ${failed.join(", ")}`);
process.exit(failed.length > 0 ? 1 : 0);

/** Everything that has to hold: checks, unit tests, then the roads through the whole application. */
import { spawnSync } from "node:child_process";
import { buildChanged } from "./changed-targets.mjs";
import { OFFICE_PROGRAMS, setUp } from "./set-up.mjs";

setUp(OFFICE_PROGRAMS);
await buildChanged();
const run = (/** @type {string[]} */ ...args) => spawnSync(process.execPath, args, { stdio: "inherit" }).status === 0;
const vitest = (/** @type {string[]} */ ...projects) =>
  run("node_modules/vitest/vitest.mjs", "run", ...projects.flatMap((name) => ["--project", name]));

if (!run("scripts/check.mjs")) process.exit(1);
// Whoever waits for the roads wants to hear of their faults as well.
const outcomes = [vitest("unit", "documents"), vitest("roads")];
process.exit(outcomes.every(Boolean) ? 0 : 1);

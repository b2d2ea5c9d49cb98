/** Everything that has to hold: checks, unit tests, then the roads through the whole application. */
import { spawnSync } from "node:child_process";
import { readFileSync, rmSync } from "node:fs";
import { buildChanged } from "./changed-targets.mjs";
import { OFFICE_PROGRAMS, setUp } from "./set-up.mjs";

setUp(OFFICE_PROGRAMS);
await buildChanged();
const run = (/** @type {string[]} */ ...args) => spawnSync(process.execPath, args, { stdio: "inherit" }).status === 0;

if (!run("scripts/check.mjs")) process.exit(1);
// Whoever waits for the roads wants to hear of their faults as well.
const runs = [runTests("unit", "documents"), runTests("roads")];
for (const { failures } of runs) for (const failure of failures) console.error(failure);
process.exit(runs.every(({ passed }) => passed) ? 0 : 1);

/** @param {string[]} projects */
function runTests(...projects) {
  const report = `out/tests/${projects.join("-")}.json`;
  rmSync(report, { force: true });
  const reporters = ["--reporter=default", "--reporter=json", `--outputFile.json=${report}`];
  const selection = projects.flatMap((name) => ["--project", name]);
  const passed = run("node_modules/vitest/vitest.mjs", "run", ...reporters, ...selection);
  return { passed, failures: passed ? [] : readFailures(report) };
}

/**
 * They are said once more at the very end, because of a long output often only the end is kept.
 * @param {string} report
 */
function readFailures(report) {
  try {
    const { testResults } = JSON.parse(readFileSync(report, "utf8"));
    const failures = testResults.flatMap(readFileFailures);
    return failures.length > 0 ? failures : [`FAILED ${report}: an error outside its tests, which stands above`];
  } catch (error) {
    return [`The tests of ${report} failed without a report: ${error}`];
  }
}

/** @param {{ name: string, status: string, message: string, assertionResults: any[] }} file */
function readFileFailures({ name, status, message, assertionResults }) {
  const failed = assertionResults.filter((test) => test.status === "failed");
  if (status === "failed" && failed.length === 0) return [`FAILED ${name}\n${message}`];
  return failed.map((test) => `FAILED ${name}: ${test.fullName}\n${test.failureMessages.join("\n")}`);
}

/** Everything that has to hold: checks, unit tests, then the roads through the whole application. */
import { spawnSync } from "node:child_process";
import { buildChanged } from "./changed-targets.mjs";
import { OFFICE_PROGRAMS, setUp } from "./set-up.mjs";

setUp(OFFICE_PROGRAMS);
await buildChanged();
for (const [command, ...args] of [
  [process.execPath, "scripts/check.mjs"],
  [process.execPath, "node_modules/vitest/vitest.mjs", "run", "--project", "unit", "--project", "documents"],
  [process.execPath, "node_modules/vitest/vitest.mjs", "run", "--project", "roads"],
]) {
  const { status } = spawnSync(command ?? "", args, { stdio: "inherit" });
  if (status !== 0) process.exit(status ?? 1);
}

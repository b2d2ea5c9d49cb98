/** How a program is started so that it stays in its jail. */
import { mkdirSync } from "node:fs";
import { join } from "node:path";
import { JAIL_READ_ONLY } from "../../../shared/protected-paths";
import { errorCode } from "../../../shared/reports";
import { reportCaught } from "../../shell/report";
import { scrubEnv } from "./environment";
import { planBubblewrap } from "./linux";
import { planSandboxExec } from "./macos";
import { sealPythonEnv } from "./python-libraries";
import { unavailable } from "./result";
import type { JailedSpawn, SandboxResult, SandboxRunOptions } from "./types";

/** Expects the command as `resolveInterpreter` gave it. */
export function buildJailedSpawn(
  options: SandboxRunOptions,
  cwd: string,
  realRoot: string,
  platform: NodeJS.Platform = process.platform,
): JailedSpawn | SandboxResult {
  const env = { ...scrubEnv(process.env), HOME: realRoot };
  // Has to come before the macOS plan, which adds a PYTHONPATH of its own: this step deletes every
  // variable that begins with PYTHON.
  sealPythonEnv(env, options);
  if (platform === "darwin") return planSandboxExec(options, realRoot, env);
  if (platform === "linux") return planBubblewrap(options, cwd, realRoot, env);
  // A refusal is returned, not thrown; the caller tells it from a plan by its `killedReason`.
  return unavailable(`run is not available on ${platform} yet (no filesystem/network jail).`);
}

/** The jails protect only what exists. */
export function ensureImmutableDirs(realRoot: string): void {
  // Has to run before the program starts. Folders that exist already are no error, and one that
  // can't be made is reported while the others are still tried.
  for (const dir of JAIL_READ_ONLY.dirs) {
    try {
      mkdirSync(join(realRoot, dir), { recursive: true });
    } catch (error) {
      reportCaught("sandbox-immutable", errorCode(error));
    }
  }
}

/** The jail on Linux: bubblewrap shows the program the system's folders, the workspace and nothing else. */
import { spawnSync } from "node:child_process";
import { existsSync, lstatSync } from "node:fs";
import { dirname, join } from "node:path";
import { immutableRelPaths } from "../../../shared/protected-paths";
import { errorCode } from "../../../shared/reports";
import { GENERATED_DIR, TOLVO_DIR, TOLVO_LENT_DIR } from "../../../shared/workspace-paths";
import { reportCaught } from "../../shell/report";
import { isPlainFile } from "../../workspace/safe-paths";
import { callFilter } from "./call-filter";
import { unavailable } from "./result";
import { bundledMediaReadRoots, interpreterReadRoots } from "./shipped-programs";
import type { Environment, JailedSpawn, SandboxResult, SandboxRunOptions } from "./types";

const PROBE_TIMEOUT_MS = 5000;
const SYSTEM_FOLDERS = ["/usr", "/bin", "/lib", "/lib64", "/etc"];
/** Scratch space lies in memory. */
const SCRATCH_BYTES = String(1024 ** 3);

export function planBubblewrap(
  options: SandboxRunOptions,
  cwd: string,
  realRoot: string,
  env: Environment,
): JailedSpawn | SandboxResult {
  const obstacle = findObstacle();
  if (obstacle) return unavailable(obstacle);
  const link = [TOLVO_DIR, ...immutableRelPaths()].find((path) => isLink(join(realRoot, path)));
  // Binding a link would show the program what lies behind it.
  if (link) return unavailable(`${link} in the workspace is a symbolic link; refusing to run`);

  const settings = callFilter();
  const roots = realRoot === options.root ? [realRoot] : [realRoot, options.root];
  const args = [
    "--unshare-all",
    ...(options.allowNetwork ? ["--share-net"] : []),
    "--die-with-parent",
    // Started as root, the program could otherwise mount the disks it is kept from.
    "--cap-drop",
    "ALL",
    ...(settings ? ["--seccomp", "3"] : []),
    ...SYSTEM_FOLDERS.filter(existsSync).flatMap((folder) => ["--ro-bind", folder, folder]),
    "--proc",
    "/proc",
    "--dev",
    "/dev",
    "--size",
    SCRATCH_BYTES,
    "--tmpfs",
    "/dev/shm",
    "--size",
    SCRATCH_BYTES,
    "--tmpfs",
    "/tmp",
    ...readableFolders(options).flatMap((folder) => ["--ro-bind", folder, folder]),
    ...roots.flatMap((place) => bindWorkspace(realRoot, place, options)),
    // What is left of these lies in memory without a limit, or changes the settings of the whole computer.
    "--remount-ro",
    "/dev",
    "--remount-ro",
    "/proc",
    "--remount-ro",
    "/",
    "--chdir",
    cwd,
    "--setenv",
    "HOME",
    realRoot,
    "--",
    options.command,
    ...(options.args ?? []),
  ];
  return {
    program: "bwrap",
    args,
    env: { ...env, TMPDIR: "/tmp" },
    endsWithProgram: true,
    ...(settings && { settings }),
  };
}

/** A mount can't be renamed or removed, so neither can the protected folders nor the one they lie in. */
function bindWorkspace(realRoot: string, place: string, { readOnly = [], onCopies }: SandboxRunOptions): string[] {
  const protectedPaths = [
    ...immutableRelPaths().filter((path) => existsSync(join(realRoot, path))),
    ...readOnly.filter((path) => isPlainFile(join(realRoot, path))),
  ];
  const lent = join(place, TOLVO_LENT_DIR);
  return [
    "--bind",
    realRoot,
    place,
    "--bind",
    join(realRoot, TOLVO_DIR),
    join(place, TOLVO_DIR),
    ...(onCopies ? ["--bind", join(realRoot, TOLVO_LENT_DIR), join(place, GENERATED_DIR)] : []),
    ...protectedPaths.flatMap((path) => ["--ro-bind", join(realRoot, path), join(place, path)]),
    // Nobody should find them twice.
    ...(onCopies ? ["--tmpfs", lent, "--remount-ro", lent] : []),
  ];
}

function readableFolders({ command, readableRoots = [] }: SandboxRunOptions): string[] {
  const libraries = interpreterReadRoots(command);
  // The program is started under the name it was given, which may lead through a link.
  const own = libraries.length > 0 ? [dirname(dirname(command))] : [];
  const shown = [...SYSTEM_FOLDERS];
  for (const folder of [...readableRoots, ...own, ...libraries, ...bundledMediaReadRoots(command)]) {
    const isShown = shown.some((above) => folder === above || folder.startsWith(`${above}/`));
    if (!isShown && existsSync(folder)) shown.push(folder);
  }
  return shown.slice(SYSTEM_FOLDERS.length);
}

let hasStarted = false;

/** Tried for real once: where the system allows no namespaces, the jail would look like a program that fails. */
function findObstacle(): string | undefined {
  if (hasStarted) return undefined;
  const folders = SYSTEM_FOLDERS.filter(existsSync).flatMap((folder) => ["--ro-bind", folder, folder]);
  const args = ["--unshare-all", "--die-with-parent", ...folders, "--proc", "/proc", "--dev", "/dev", "/bin/true"];
  const { status, error, stderr } = spawnSync("bwrap", args, { timeout: PROBE_TIMEOUT_MS, encoding: "utf8" });
  hasStarted = status === 0;
  if (hasStarted) return undefined;
  reportCaught("sandbox-platform", error ? errorCode(error) : "no-namespace");
  if (error && errorCode(error) === "ENOENT") {
    return "filesystem jail unavailable on this Linux host (bwrap/bubblewrap not found); refusing to run unconfined";
  }
  const reason = stderr?.trim().split("\n")[0] || error?.message || `bwrap ended with ${status}`;
  return `filesystem jail unavailable on this Linux host, for it can't be started (${reason}); refusing to run unconfined. This is a setting of the computer, no fault of the command: tell the user.`;
}

function isLink(path: string): boolean {
  return lstatSync(path, { throwIfNoEntry: false })?.isSymbolicLink() ?? false;
}

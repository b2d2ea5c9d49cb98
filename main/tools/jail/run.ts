/**
 * The one door through which the assistant's work starts a program: jailed to its workspace, with limits of time,
 * output and disk, and ended together with whatever it started.
 */
import { type ChildProcessWithoutNullStreams, spawn } from "node:child_process";
import { existsSync, statSync } from "node:fs";
import { Writable } from "node:stream";
import { setTimeout as delay } from "node:timers/promises";
import { errorCode, messageOf } from "../../../shared/reports";
import { GENERATED_DIR } from "../../../shared/workspace-paths";
import { reportCaught } from "../../shell/report";
import { resolveInRoot } from "../../workspace/safe-paths";
import { DISK_FULL, diskNote, isDiskFull, writableNames } from "./disk-guard";
import { RunTracker } from "./escaped-processes";
import { type LiveRun, registerRun, retireRun } from "./live-runs";
import { buildJailedSpawn, ensureImmutableDirs } from "./plan";
import { groupAlive, killGroup } from "./processes";
import { withLibrariesFirst } from "./python-libraries";
import { ABORT_NOTE, abortedResult, notStarted, STRAGGLER_NOTE, unavailable } from "./result";
import { realpathSafe, resolveInterpreter } from "./shipped-programs";
import type { JailedSpawn, SandboxResult, SandboxRunOptions } from "./types";
import { type Limits, type Watch, watchProgram } from "./watch";
import { runViaWindowsSidecar } from "./windows";

const DEFAULT_TIMEOUT_MS = 60_000;
const DEFAULT_MAX_OUTPUT_BYTES = 2 * 1024 * 1024;
/** How long a program's output may stay open after it has ended. */
const STDIO_DRAIN_GRACE_MS = 2000;

export async function runInSandbox(given: SandboxRunOptions): Promise<SandboxResult> {
  const { root, signal, timeoutMs = DEFAULT_TIMEOUT_MS, maxOutputBytes = DEFAULT_MAX_OUTPUT_BYTES } = given;
  if (signal?.aborted) return abortedResult();
  let command: string;
  try {
    command = resolveInterpreter(given.command);
  } catch (error) {
    reportCaught("sandbox-runtime", "interpreter-unavailable");
    return unavailable((error as Error).message);
  }
  const cwd = resolveInRoot(root, given.cwd ?? ".");
  const realRoot = realpathSafe(root);
  ensureImmutableDirs(realRoot);
  const args = withLibrariesFirst({ ...given, command });
  const options = { ...given, command, args, timeoutMs, maxOutputBytes };
  if (process.platform === "win32") return runViaWindowsSidecar(options, cwd, realRoot);

  if (isDiskFull(realRoot)) return unavailable(DISK_FULL);
  // Copies are of no use to anybody once the program has flooded the disk, and papers that people save meanwhile are.
  const closed = options.onCopies ? [GENERATED_DIR] : [];
  const before = await writableNames(realRoot, { closed });
  // The user may have pressed "Stop" meanwhile, which nobody listened for yet.
  if (signal?.aborted) return abortedResult();
  const plan = buildJailedSpawn(options, cwd, realRoot);
  if ("killedReason" in plan) return plan;
  const { floodedDisk, ...result } = await runProgram(plan, cwd, realRoot, options);
  if (!floodedDisk) return result;
  const written = await writableNames(realRoot, { closed, known: before });
  await removeJailed(options, realRoot, written);
  return { ...result, floodedDisk, stderr: result.stderr + diskNote(realRoot, written) };
}

const REMOVAL_MS = 300_000;

/** In the jail as well: there a folder that was swapped for a link leads nowhere. */
async function removeJailed({ root }: SandboxRunOptions, realRoot: string, names: ReadonlySet<string>): Promise<void> {
  const input = [...names].join("\0");
  const options = { root, command: "/usr/bin/xargs", args: ["-0", "rm", "-rf", "--"], input };
  const plan = buildJailedSpawn(options, realRoot, realRoot);
  if (names.size === 0 || "killedReason" in plan) return;
  await runProgram(plan, realRoot, realRoot, {
    ...options,
    timeoutMs: REMOVAL_MS,
    maxOutputBytes: DEFAULT_MAX_OUTPUT_BYTES,
  });
}

async function runProgram(
  plan: JailedSpawn,
  cwd: string,
  realRoot: string,
  options: SandboxRunOptions & Limits,
): Promise<SandboxResult & { floodedDisk: boolean }> {
  // The program leads a group of its own, so that everything in it can be ended at once.
  const stdio = Array.from({ length: plan.settings ? 4 : 3 }, () => "pipe" as const);
  let child: ChildProcessWithoutNullStreams;
  try {
    child = spawn(plan.program, plan.args, { cwd, env: plan.env, stdio, detached: true });
  } catch (error) {
    plan.cleanUp?.();
    return { ...notStarted(whyNotStarted(error, cwd, options.cwd)), floodedDisk: false };
  }
  const ended = endOf(child);
  const closed = new Promise((resolve) => child.once("close", resolve));
  const run = followRun(child, options.denyFork);
  const endTree = () => {
    if (!run || !killGroup(run.groupId)) child.kill("SIGKILL");
    void run?.tracker?.sweep();
  };
  const watch = watchProgram(child, endTree, realRoot, options);
  // A program may end without reading its input, and the jail before it has read its settings.
  for (const [stream, text] of [
    [child.stdin, options.input],
    [child.stdio[3], plan.settings],
  ] as const) {
    if (stream instanceof Writable) stream.on("error", () => undefined).end(text);
  }

  const end = await ended;
  watch.programEnded();
  const leftovers = run ? await endLeftovers(run, plan, watch) : NOBODY_LEFT;
  if (
    !("startError" in end) &&
    !(await Promise.race([closed.then(() => true), delay(STDIO_DRAIN_GRACE_MS, false, { ref: false })]))
  ) {
    reportCaught("sandbox-run", "stdio-held-after-exit");
    child.stdout.destroy();
    child.stderr.destroy();
  }
  watch.release();
  if (run) retireRun(run, leftovers.clean);
  plan.cleanUp?.();

  const { stdout, stderr, timedOut, truncated, floodedDisk, killedReason } = watch;
  if ("startError" in end) {
    return { ...notStarted(whyNotStarted(end.startError, cwd, options.cwd)), killedReason, floodedDisk };
  }
  return {
    code: end.code,
    stdout: stdout.slice(0, options.maxOutputBytes),
    stderr: withNotes(stderr.slice(0, options.maxOutputBytes), leftovers.killed, killedReason === "aborted"),
    timedOut,
    truncated,
    floodedDisk,
    killedReason,
    networkEnforced: !options.allowNetwork,
    jailEnforced: true,
    ...(leftovers.killed && { stragglersKilled: true }),
  };
}

function whyNotStarted(error: unknown, folder: string, cwd = "."): string {
  const isFolder = existsSync(folder) && statSync(folder).isDirectory();
  if (!isFolder) return `the working folder ${cwd} does not exist`;
  if (errorCode(error) !== "E2BIG") return messageOf(error);
  return "the arguments are too long; write the script to a file under .tolvo/build/ and pass its path instead";
}

type ProgramEnd = { code: number | null } | { startError: Error };

function endOf(child: ChildProcessWithoutNullStreams): Promise<ProgramEnd> {
  return new Promise((resolve) => {
    child.once("exit", (code) => resolve({ code }));
    child.on("error", (startError) => resolve({ startError }));
  });
}

function followRun({ pid }: ChildProcessWithoutNullStreams, denyFork = false): LiveRun | undefined {
  if (!pid) return undefined;
  const tracker = process.platform === "darwin" && !denyFork ? new RunTracker(pid) : undefined;
  tracker?.start();
  const run = { groupId: pid, ...(tracker && { tracker }) };
  registerRun(run);
  return run;
}

type Leftovers = { killed: boolean; clean: boolean };
const NOBODY_LEFT: Leftovers = { killed: false, clean: true };

/** `killed` only tells of what the program itself left behind, not of what ended when it was stopped. */
async function endLeftovers({ groupId, tracker }: LiveRun, plan: JailedSpawn, watch: Watch): Promise<Leftovers> {
  // The group may still show the jail's own last process, which is none of the program's.
  if (plan.endsWithProgram) return NOBODY_LEFT;
  const endedByItself = watch.killedReason === null;
  const killed = endedByItself && groupAlive(groupId) && killGroup(groupId);
  if (!tracker) return { killed, clean: true };
  tracker.stop();
  const sweep = await tracker.sweep();
  return { killed: killed || (endedByItself && sweep.killed), clean: sweep.clean };
}

function withNotes(stderr: string, stragglersKilled: boolean, wasAborted: boolean): string {
  const text = stragglersKilled ? stderr + STRAGGLER_NOTE : stderr;
  if (!wasAborted) return text;
  return text ? `${text}\n${ABORT_NOTE}` : ABORT_NOTE;
}

/** The jail on Windows: a runner program of the installation starts the command inside an AppContainer. */
import { spawn } from "node:child_process";
import { chmodSync, existsSync, mkdirSync } from "node:fs";
import { join } from "node:path";
import { immutableRelPaths } from "../../../shared/protected-paths";
import { errorCode } from "../../../shared/reports";
import { TOLVO_DIR } from "../../../shared/workspace-paths";
import { WEB_URL } from "../../account/endpoints";
import { reportCaught } from "../../shell/report";
import { isOpenElsewhere } from "../../workspace/generated/open-elsewhere";
import { scrubEnv } from "./environment";
import { sealPythonEnv } from "./python-libraries";
import { abortedResult, STRAGGLER_NOTE, unavailable } from "./result";
import { bundledMediaReadRoots, interpreterReadRoots } from "./shipped-programs";
import type { Environment, SandboxResult, SandboxRunOptions } from "./types";
import type { Limits } from "./watch";

/** Both count from the end of the program's own time. */
const SIDECAR_WARN_MS = 15_000;
const SIDECAR_KILL_MS = 45_000;
/**
 * Bounds what is quoted from a runner whose answer can't be parsed, with the words before the
 * quotation counted in.
 */
const MAX_REASON_CHARS = 500;

type WindowsRunnerRequest = {
  command: string;
  args: string[];
  cwd: string;
  root: string;
  readableRoots: string[];
  env: Environment;
  stdin?: string;
  timeoutMs: number;
  maxOutputBytes: number;
  immutablePaths: string[];
};

/**
 * Comes as one JSON text on the runner's standard output. The `stderr` in it is the jailed
 * program's; what the runner writes to its own standard error is kept apart.
 */
type WindowsRunnerReply = {
  exitCode: number | null;
  stdout: string;
  stderr: string;
  timedOut: boolean;
  truncatedStdout: boolean;
  truncatedStderr: boolean;
  stragglersKilled: boolean;
  /** Only when the runner itself failed. */
  error?: string;
};

/**
 * Keyed by the signed form: `| 0` makes -1073741515 of 0xC0000135. The lookup does the same to the
 * exit code, so the runner may write it signed or unsigned.
 */
const WIN_LOADER_FAILURES: Record<number, string> = {
  [0xc0000022 | 0]: "Windows denied the sandbox access to the program's files (0xC0000022)",
  [0xc0000135 | 0]: "a DLL the program needs was not found (0xC0000135)",
  [0xc0000142 | 0]: "a DLL the program needs failed to initialize (0xC0000142)",
};

/** The runner keeps the limits of time and output. */
export async function runViaWindowsSidecar(
  options: SandboxRunOptions & Limits,
  cwd: string,
  realRoot: string,
): Promise<SandboxResult> {
  const { command, args = [], readableRoots = [], input, timeoutMs, maxOutputBytes } = options;
  if (options.allowNetwork) {
    return unavailable(
      "network-enabled runs are not supported inside the Windows jail (the AppContainer has no network capability by design)",
    );
  }
  const runner = process.env.TOLVO_SANDBOX_RUNNER;
  if (!runner || !existsSync(runner)) {
    return unavailable(
      "Windows jail sidecar not found (set TOLVO_SANDBOX_RUNNER to tolvo-sandbox-runner.exe); refusing to run unconfined",
    );
  }
  const env = scrubEnv(process.env);
  const program = resolveWin32Command(command, env);
  if (!program) return unavailable(`command not found on PATH: ${command}`);
  // Comes after the refusals above, which return without a release. The `finally` below gives the
  // files back however the run ends, whether answered, killed or refused.
  const release = holdFiles(realRoot, options.readOnly);
  return askRunner(runner, options, program, {
    command: program,
    args,
    cwd,
    root: realRoot,
    readableRoots: [...readableRoots, ...interpreterReadRoots(command), ...bundledMediaReadRoots(command)],
    env: jailedEnvironment(env, realRoot, options),
    ...(input !== undefined && { stdin: input }),
    timeoutMs,
    maxOutputBytes,
    immutablePaths: immutableRelPaths().map((path) => join(realRoot, path)),
  }).finally(release);
}

/**
 * By the file's own mark, which stops whoever means to write, replace or delete it: rights would outlive the run. What is
 * open in Word is locked by Word, which has to be able to save it.
 */
function holdFiles(realRoot: string, paths: readonly string[] = []): () => void {
  const mark = (file: string, mode: number) => {
    try {
      chmodSync(file, mode);
    } catch (error) {
      reportCaught("sandbox-win", errorCode(error));
    }
  };
  // Listed once, so that the release touches just the files marked here: one that Word held at the
  // start stays out even if it is closed meanwhile.
  const files = paths.map((path) => join(realRoot, path)).filter((file) => !isOpenElsewhere(file));
  // On Windows chmod moves only the read-only mark: 0o444 sets it and 0o666 clears it, whatever
  // the mode was before.
  for (const file of files) mark(file, 0o444);
  return () => {
    // A file that is gone by now is passed over; marking it would only report a failure.
    for (const file of files.filter(existsSync)) mark(file, 0o666);
  };
}

function jailedEnvironment(env: Environment, realRoot: string, options: SandboxRunOptions): Environment {
  const scratch = join(realRoot, TOLVO_DIR, "tmp");
  try {
    mkdirSync(scratch, { recursive: true });
  } catch (error) {
    reportCaught("sandbox-win", errorCode(error));
  }
  // Read from the process itself and added last, so it is there even if the scrubbing dropped it.
  const { SystemRoot } = process.env;
  const jailed = { ...env, USERPROFILE: realRoot, HOME: realRoot, TEMP: scratch, TMP: scratch };
  // Changes `jailed` in place, so it has to come before the copy that is returned.
  sealPythonEnv(jailed, options);
  return SystemRoot ? { ...jailed, SystemRoot } : jailed;
}

/**
 * Whichever ending comes first settles the run: the runner's answer, a failed start, the stop of
 * the turn or the kill timer. Each of them passes through `deliver`.
 */
function askRunner(
  runner: string,
  { timeoutMs, signal }: Limits,
  program: string,
  request: WindowsRunnerRequest,
): Promise<SandboxResult> {
  return new Promise((resolve) => {
    const child = spawn(runner, { stdio: "pipe" });
    // Only reports, and the run goes on. With a limit of 60,000 ms it fires at 75,000, and the
    // kill comes at 105,000.
    const warnTimer = setTimeout(() => reportCaught("sandbox-win", "sidecar-slow"), timeoutMs + SIDECAR_WARN_MS);
    const killTimer = setTimeout(() => {
      child.kill("SIGKILL");
      reportCaught("sandbox-win", "sidecar-wedged");
      deliver(
        unavailable(
          "the sandbox helper stopped responding and was terminated; the jail's file permissions are repaired on the next run. Try the command again.",
        ),
      );
    }, timeoutMs + SIDECAR_KILL_MS);
    const abort = () => {
      child.kill("SIGKILL");
      deliver({ ...abortedResult(), networkEnforced: true, jailEnforced: true });
    };
    let isDelivered = false;
    const deliver = (result: SandboxResult) => {
      isDelivered = true;
      // Timers left running would report a finished run as slow, and later as wedged.
      clearTimeout(warnTimer);
      clearTimeout(killTimer);
      signal?.removeEventListener("abort", abort);
      resolve(result);
    };
    signal?.addEventListener("abort", abort, { once: true });
    child.on("error", (error) => deliver(unavailable(`sidecar spawn failed: ${error.message}`)));
    // A runner that fails early reads no request; its answer says why.
    child.stdin.on("error", () => undefined).end(JSON.stringify(request));
    const output = { stdout: "", stderr: "" };
    for (const stream of ["stdout", "stderr"] as const) {
      child[stream].setEncoding("utf8").on("data", (text: string) => {
        output[stream] += text;
      });
    }
    // `close` comes after both streams have ended, so the answer is whole; `exit` can come before
    // the last of it. It also arrives after a kill, and the check then keeps half an answer from
    // being read and reported as unparseable.
    child.on("close", () => {
      if (!isDelivered) deliver(readReply(output.stdout, output.stderr, program));
    });
  });
}

function readReply(stdout: string, stderr: string, program: string): SandboxResult {
  // A complaint of the runner is reported without its text and fails nothing: a valid answer still
  // stands.
  if (stderr.trim()) reportCaught("sandbox-win", "sidecar-stderr");
  let reply: WindowsRunnerReply;
  try {
    reply = JSON.parse(stdout);
  } catch (error) {
    reportCaught("sandbox-win", errorCode(error));
    return unavailable(`sidecar emitted unparseable output: ${stderr || stdout}`.slice(0, MAX_REASON_CHARS));
  }
  if (reply.error) return unavailable(`sidecar: ${reply.error}`);
  const { exitCode, timedOut, stragglersKilled } = reply;
  const loaderNote = windowsLoaderFailureNote(exitCode, program);
  // `>>> 0` gives the unsigned number again, so -1073741515 is reported as c0000135.
  if (loaderNote) reportCaught("sandbox-win", `loader-failure-${(Number(exitCode) >>> 0).toString(16)}`);
  const said = reply.stderr + (stragglersKilled ? STRAGGLER_NOTE : "");
  // Output that the runner cut shows only in `truncated`; `killedReason` tells just of the timeout
  // here. A loader failure keeps its exit code and counts as a jailed run.
  return {
    code: exitCode,
    stdout: reply.stdout,
    stderr: [said, loaderNote].filter(Boolean).join("\n"),
    timedOut,
    truncated: reply.truncatedStdout || reply.truncatedStderr,
    killedReason: timedOut ? "timeout" : null,
    networkEnforced: true,
    jailEnforced: true,
    stragglersKilled,
  };
}

/**
 * A full path, by drive letter or network share, has to exist as it stands. Other names are sought
 * folder by folder, so "tool" with the path "C:\a;C:\b" tries C:\a\tool.exe, C:\a\tool and then
 * C:\b\tool.exe.
 */
export function resolveWin32Command(command: string, env: Environment): string | undefined {
  if (/^([a-z]:[\\/]|\\\\)/i.test(command)) return existsSync(command) ? command : undefined;
  const names = /\.exe$/i.test(command) ? [command] : [`${command}.exe`, command];
  // Windows spells the name "Path".
  const [, searchPath = ""] = Object.entries(env).find(([name]) => name.toUpperCase() === "PATH") ?? [];
  // Empty entries are dropped, because joined with a name they would point into the current
  // folder.
  return searchPath
    .split(";")
    .filter(Boolean)
    .flatMap((folder) => names.map((name) => join(folder, name)))
    .find((path) => existsSync(path));
}

/** The system says only by an exit code that a program never started. */
export function windowsLoaderFailureNote(exitCode: number | null, command: string): string | undefined {
  // An exit code of 0 or an ordinary failure has no entry and so gets no note.
  const failure = exitCode === null ? undefined : WIN_LOADER_FAILURES[exitCode | 0];
  if (!failure) return undefined;
  const name = command.split(/[\\/]/).at(-1);
  return `[sandbox] ${name} could not start inside the Windows sandbox: ${failure}. Nothing ran, so retrying the same command will fail the same way. This is an installation problem on this computer, not a problem with the command — tell the user the document tools are unavailable on this machine and that reinstalling Tolvo from ${WEB_URL} repairs it.`;
}

/** Asks Windows for the signature of a downloaded installer. An installer never runs without its yes. */
import { win32 } from "node:path";
import { judgeSignature, refusalText, type SignatureReport } from "./judge-signature";
import type { SignatureVerifier, UpdaterLog } from "./update-library";

const SIGNATURE_CHECK_TIMEOUT_MS = 120_000;
const SIGNATURE_CHECK_ATTEMPTS = 2;
const SIGNATURE_RETRY_DELAY_MS = 3_000;
/**
 * More output than this ends the attempt as unreadable.
 */
const MAX_OUTPUT_BYTES = 8 * 1024 * 1024;
const FILE_VARIABLE = "TOLVO_UPDATE_SIGNATURE_FILE";

/** The path travels in a variable, so that no file name can become a part of the command. */
const SCRIPT = [
  "$ProgressPreference = 'SilentlyContinue'",
  "$ErrorActionPreference = 'Stop'",
  `$sig = Get-AuthenticodeSignature -LiteralPath $env:${FILE_VARIABLE}`,
  "$json = $sig | ConvertTo-Json -Compress",
  "[Convert]::ToBase64String([System.Text.Encoding]::UTF8.GetBytes($json))",
].join("; ");

/**
 * A failed exit and an unreadable answer share one code; only the message tells them apart.
 */
const FAILURE_CODES = {
  timeout: "ERR_UPDATER_SIGNATURE_CHECK_TIMEOUT",
  spawn: "ERR_UPDATER_SIGNATURE_CHECK_SPAWN",
  exit: "ERR_UPDATER_SIGNATURE_CHECK_FAILED",
  unreadable: "ERR_UPDATER_SIGNATURE_CHECK_FAILED",
} as const;

/** The check did not come to an answer, which is not the same as a refusal. */
export class SignatureCheckError extends Error {
  override name = "SignatureCheckError";
  constructor(
    readonly code: (typeof FAILURE_CODES)[keyof typeof FAILURE_CODES],
    message: string,
  ) {
    super(message);
  }
}

type RunOptions = {
  timeout: number;
  windowsHide: boolean;
  maxBuffer: number;
  encoding: "utf8";
  env: NodeJS.ProcessEnv;
};
/**
 * `execFile` puts a number into `code` for an exit status and a string for a failure of its own,
 * hence `unknown`; `textCode` separates the two.
 */
type RunError = Error & { code?: unknown; killed?: boolean; signal?: string | null };
/** `execFile` in a test's reach. */
export type RunProgram = (
  program: string,
  args: string[],
  options: RunOptions,
  done: (error: Error | null, output: string, errorOutput: string) => void,
) => { stdin: { end: () => void } | null };

/**
 * `run` and `log` are required. The rest falls back to the constants above, the real clock and the
 * process's environment.
 */
export type SignatureDependencies = {
  run: RunProgram;
  log: UpdaterLog;
  report?: (reason: string, ids: Record<string, string>) => void;
  timeoutMs?: number;
  attempts?: number;
  retryDelayMs?: number;
  sleep?: (ms: number) => Promise<unknown>;
  now?: () => number;
  env?: NodeJS.ProcessEnv;
};

type AttemptFailure = { elapsedMs: number } & (
  | { kind: "timeout" }
  | { kind: "spawn"; code: string }
  | { kind: "exit"; code: string; errorOutput: string }
  | { kind: "unreadable"; detail: string }
);
type AttemptOutcome = AttemptFailure | { kind: "ok"; elapsedMs: number; report: SignatureReport; errorOutput: string };

/**
 * The function it returns has three ways to end: null when the signature is accepted, a text when
 * it is refused, and a thrown SignatureCheckError when no attempt got an answer. A caller that
 * took the text for success would turn a refusal into a yes.
 */
export function createSignatureVerifier({
  run,
  log,
  report,
  timeoutMs = SIGNATURE_CHECK_TIMEOUT_MS,
  attempts = SIGNATURE_CHECK_ATTEMPTS,
  retryDelayMs = SIGNATURE_RETRY_DELAY_MS,
  sleep = (ms) => new Promise((done) => setTimeout(done, ms)),
  now = Date.now,
  env = process.env,
}: SignatureDependencies): SignatureVerifier {
  // Even with `attempts` at 0 Windows is asked once.
  const total = Math.max(1, attempts);

  return async (publisherNames, file) => {
    // Without a publisher to compare with no signature could match, so this refuses before
    // PowerShell is started.
    if (!Array.isArray(publisherNames) || publisherNames.length === 0) return refusalText([], {});
    if (!file) {
      throw new SignatureCheckError(FAILURE_CODES.exit, "Windows signature check: no installer path was given");
    }
    log.info(`[updater] verifying installer signature (PowerShell, ${seconds(timeoutMs)} budget, ${total} attempts)`);
    const failures: AttemptFailure[] = [];
    for (let attempt = 1; attempt <= total; attempt += 1) {
      // Waits only between attempts. With the defaults, two timeouts take about 120 + 3 + 120 =
      // 243 seconds.
      if (attempt > 1) await sleep(retryDelayMs);
      const outcome = await runAttempt(file);
      // Any readable answer ends the loop, a refusal included; only attempts without an answer are
      // repeated.
      if (outcome.kind === "ok") return judge(outcome, attempt, failures[0], publisherNames, file);
      failures.push(outcome);
      log.warn(`[updater] signature check attempt ${attempt}/${total}: ${describeAttempt(outcome, timeoutMs)}`);
    }
    const told = failures.map((failure, index) => `attempt ${index + 1}: ${describeAttempt(failure, timeoutMs)}`);
    // The code is that of the last failure, while the message lists them all: a timeout followed
    // by a failed start is thrown with the code for the start.
    throw new SignatureCheckError(
      FAILURE_CODES[failures.at(-1)?.kind ?? "exit"],
      `Windows signature check could not be completed, so the update was refused (${told.join("; ")})`,
    );
  };

  function judge(
    outcome: Extract<AttemptOutcome, { kind: "ok" }>,
    attempt: number,
    firstFailure: AttemptFailure | undefined,
    publisherNames: string[],
    file: string,
  ): string | null {
    if (outcome.errorOutput.trim()) log.warn(`[updater] PowerShell: ${redact(outcome.errorOutput, file, 240)}`);
    // Reported before the verdict, so "recovered" means that Windows answered at a later attempt,
    // not that the installer was accepted.
    if (firstFailure) {
      report?.("recovered-on-retry", {
        firstFailure: FAILURE_CODES[firstFailure.kind],
        attempt: String(attempt),
        elapsedMs: String(outcome.elapsedMs),
      });
    }
    const verdict = judgeSignature(outcome.report, publisherNames, file);
    if (!verdict.accepted) {
      log.warn(`[updater] installer signature REFUSED: ${verdict.why}`);
      return verdict.refusal;
    }
    // A match by CN alone is accepted like the others, with a warning in the log.
    if (verdict.matchedBy === "cn") {
      log.warn(
        `[updater] signature validated using only CN ${verdict.publisher} — configure the full DN as publisherName`,
      );
    }
    log.info(`[updater] installer signature verified (${describeAttempt(outcome, timeoutMs)}, attempt ${attempt})`);
    return null;
  }

  // Its promise doesn't reject: each failure becomes an outcome with a kind, which the loop above
  // can log, count and retry.
  function runAttempt(file: string): Promise<AttemptOutcome> {
    const startedAt = now();
    const options: RunOptions = {
      timeout: timeoutMs,
      windowsHide: true,
      maxBuffer: MAX_OUTPUT_BYTES,
      encoding: "utf8",
      env: environmentFor(file, env),
    };
    // `-NoProfile` keeps the user's profile script from running and printing into the output,
    // which must be Base64 and nothing else. `-NonInteractive` rules out a prompt that nobody
    // would see.
    const args = ["-NoLogo", "-NoProfile", "-NonInteractive", "-InputFormat", "None", "-Command", SCRIPT];
    return new Promise((done) => {
      try {
        const child = run(powershellIn(env), args, options, (error, output, errorOutput) =>
          done({ elapsedMs: now() - startedAt, ...readAttempt(error, output, errorOutput, file) }),
        );
        // Closes the input, so that PowerShell can't sit waiting for it until the time runs out.
        child.stdin?.end();
      } catch (error) {
        // `run` can also throw at once, without calling back; that counts as a failed start.
        done({ elapsedMs: now() - startedAt, kind: "spawn", code: textCode(error) ?? "EUNKNOWN" });
      }
    });
  }
}

/**
 * Takes the union apart member by member. A plain `Omit` on the union would keep only the fields
 * that all of them share and lose `code` and `detail`.
 */
type WithoutTime<Outcome> = Outcome extends unknown ? Omit<Outcome, "elapsedMs"> : never;

function readAttempt(
  error: RunError | null,
  output: string,
  errorOutput: string,
  file: string,
): WithoutTime<AttemptOutcome> {
  if (error) {
    const code = textCode(error);
    // Must come before the general test for a string code, which would report a program that did
    // run as one that couldn't be started.
    if (code === "ERR_CHILD_PROCESS_STDIO_MAXBUFFER") {
      return { kind: "unreadable", detail: "output exceeded the buffer" };
    }
    // `execFile` sets `killed` when it has stopped the program itself, as it does at the timeout.
    if (error.killed) return { kind: "timeout" };
    if (code) return { kind: "spawn", code };
    // Exit status 1 gives "1", an end by signal gives "signal SIGTERM" or the like, and neither
    // gives "unknown".
    const exit = typeof error.code === "number" ? String(error.code) : error.signal && `signal ${error.signal}`;
    return { kind: "exit", code: exit || "unknown", errorOutput: redact(errorOutput, file, 240) };
  }
  try {
    return { kind: "ok", report: decodeOutput(output), errorOutput };
  } catch (failure) {
    const printed = errorOutput.trim() ? `; stderr: ${redact(errorOutput, file, 160)}` : "";
    return { kind: "unreadable", detail: `${failure instanceof Error ? failure.message : failure}${printed}` };
  }
}

/** PowerShell writes in whatever code page the console has; Base64 comes through all of them. */
function decodeOutput(output: string): SignatureReport {
  const text = output.trim();
  // Tested by hand because `Buffer.from` skips characters that aren't Base64 instead of failing.
  // Empty output is refused here too.
  if (!/^[A-Za-z\d+/]+={0,2}$/.test(text)) throw new Error("output is not base64");
  const value: unknown = JSON.parse(Buffer.from(text, "base64").toString("utf8"));
  // An array and null also have the type "object", so each is ruled out by name.
  if (typeof value !== "object" || value === null || Array.isArray(value)) {
    throw new Error("output is not a JSON object");
  }
  // The named fields are left out, here and in the certificate below; everything else goes on to
  // `judgeSignature` under the name Windows gave it.
  const { PrivateKey, IsOSBinary, SignatureType, ...report } = value as SignatureReport;
  if (report.SignerCertificate && typeof report.SignerCertificate === "object") {
    const { Archived, Extensions, Handle, HasPrivateKey, SubjectName, ...certificate } =
      report.SignerCertificate as Record<string, unknown>;
    report.SignerCertificate = certificate;
  }
  return report;
}

function describeAttempt(outcome: AttemptOutcome, timeoutMs: number): string {
  const elapsed = seconds(outcome.elapsedMs);
  switch (outcome.kind) {
    case "timeout":
      return `timed out — PowerShell started but had not finished after ${seconds(timeoutMs)}, so the updater stopped it`;
    case "spawn":
      return `PowerShell could not be started (${outcome.code})`;
    case "exit":
      return `PowerShell exited with code ${outcome.code} after ${elapsed}${outcome.errorOutput ? `: ${outcome.errorOutput}` : " with no error output"}`;
    case "unreadable":
      return `PowerShell finished after ${elapsed} but its answer was unreadable (${outcome.detail})`;
    case "ok":
      return `answered after ${elapsed}`;
  }
}

/** By its full path: another program of that name must not be asked. */
function powershellIn(env: NodeJS.ProcessEnv): string {
  // Only a path that starts with a drive is taken; otherwise the next variable is tried, then
  // C:\Windows. With SystemRoot set to D:\Windows the program is looked for under
  // D:\Windows\System32.
  const folder = ["systemroot", "windir"]
    .map((name) => variable(env, name))
    .find((value) => value && /^[A-Za-z]:\\/.test(value));
  return win32.join(folder ?? "C:\\Windows", "System32", "WindowsPowerShell", "v1.0", "powershell.exe");
}

function environmentFor(file: string, env: NodeJS.ProcessEnv): NodeJS.ProcessEnv {
  // Another edition's modules on that path would take the place of the system's own.
  const dropped = ["psmodulepath", FILE_VARIABLE.toLowerCase()];
  // Compared in lower case, as Windows ignores case in these names but the copied object doesn't:
  // an old entry in other letters would stay beside the new one.
  const kept = Object.entries(env).filter(([name]) => !dropped.includes(name.toLowerCase()));
  return { ...Object.fromEntries(kept), [FILE_VARIABLE]: file };
}

const variable = (env: NodeJS.ProcessEnv, name: string): string | undefined =>
  Object.entries(env).find(([key]) => key.toLowerCase() === name)?.[1];

/** Hides where the installer lies, which names the user. */
function redact(text: string, file: string, limit: number): string {
  // The file comes before its folder; the other way round, the file's name would be left standing.
  // A place of three characters or fewer, such as C:\, is skipped, or every path on that drive
  // would be altered.
  const places = [file, win32.dirname(file)].filter((place) => place.length > 3);
  // Shortened last: a path cut in half would no longer match and would stay visible.
  return places
    .reduce((shown, place) => shown.replaceAll(place, "<update-dir>"), text)
    .replace(/\s+/g, " ")
    .trim()
    .slice(0, limit);
}

/**
 * A numeric exit status gives undefined, which lets `readAttempt` tell a program that ran and
 * failed from one that never started.
 */
function textCode(error: unknown): string | undefined {
  const code = (error as RunError | undefined)?.code;
  return typeof code === "string" ? code : undefined;
}

const seconds = (ms: number): string => `${(ms / 1000).toFixed(1)}s`;

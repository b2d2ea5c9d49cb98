/** Repairs an installation whose main module can't load: reports it, and offers the last good version. */
import { mkdirSync, readFileSync, renameSync, rmSync, writeFileSync } from "node:fs";
import { open } from "node:fs/promises";
import { dirname, join } from "node:path";
import { pipeline } from "node:stream/promises";
import { crashEndpoint } from "../crash-endpoint";
import {
  crashEventBody,
  DOWNLOAD_PAGE_URL,
  decide,
  describeError,
  type Installer,
  MARKER_FILE,
  makeMarker,
  parseMarker,
} from "./bootstrap-policy";

/**
 * The request gives up after 4 s and the wait for it after 4.5 s, so a slow report normally gets
 * to log its own outcome before the recovery moves on.
 */
const CRASH_REPORT_TIMEOUT_MS = 4_000;
const CRASH_REPORT_WAIT_MS = 4_500;
const DOWNLOAD_TIMEOUT_MS = 15 * 60_000;
const QUIT_LIMIT_MS = 3_000;
const PROGRESS_STEP_PERCENT = 5;

export type Question = { message: string; detail: string; button: string };

export type RecoveryDependencies = {
  isSmoke: boolean;
  platform: NodeJS.Platform;
  arch: string;
  version: string;
  shellVersion: string | undefined;
  /** The user-data folder. */
  folder: string;
  /** The system's folder for temporary files. */
  downloads: string;
  /**
   * When `crashEndpoint` makes no endpoint of this, the report is skipped and the recovery goes on
   * without it.
   */
  crashReports: string;
  /** Takes the installer's place in a rehearsal. */
  installerUrl?: string | undefined;
  whenReady: () => Promise<unknown>;
  /** Resolves when the question is dismissed. */
  ask: (question: Question) => Promise<unknown>;
  openPage: (address: string) => Promise<unknown>;
  /** Answers with the system's complaint; empty when the file has opened. */
  openFile: (path: string) => Promise<string>;
  /** Why this installer is not ours; nothing when it is. */
  refuseInstaller: (path: string) => Promise<string | null>;
  quit: () => void;
  exit: (code: number) => void;
  /**
   * Carries the crash report alone; the installer is downloaded with the global `fetch` even when
   * this is replaced.
   */
  post?: typeof fetch;
  now?: () => number;
  log?: (line: string) => void;
  logError?: (line: string) => void;
};

/**
 * Ties one process's recovery to its dependencies. `onMainFailure` decides, reports and marks,
 * then hands over to `restore` or `showDownloadPage`; `onMainLoaded` clears the marker once a
 * start succeeds. The marker file is the sole memory between launches, while `isRecovering` lasts
 * for this process and is never reset.
 */
export function createRecovery(deps: RecoveryDependencies) {
  const { platform, version, post = fetch, now = Date.now } = deps;
  const say = (line: string) => (deps.log ?? console.log)(`[bootstrap] ${line}`);
  const complain = (line: string) => (deps.logError ?? console.error)(`[bootstrap] ${line}`);
  const markerPath = join(deps.folder, MARKER_FILE);
  let isRecovering = false;
  let shownPercent = 0;

  // Handed out as a function because the flag changes later; a plain value would stay at the
  // `false` it has here.
  return { onMainFailure, onMainLoaded, isRecovering: () => isRecovering };

  // Clearing the marker ends the loop guard, so a failure soon after a good start is offered a
  // restore again. A damaged marker reads as none and stays on disk, where `decide` ignores it
  // too.
  function onMainLoaded(): void {
    if (!readMarker()) return;
    try {
      rmSync(markerPath);
      say(`previous launch failed at boot; this one loaded — cleared ${MARKER_FILE}`);
    } catch {
      // The next good start clears it.
    }
  }

  /** Only the first of several failures is taken up. */
  async function onMainFailure(error: unknown): Promise<void> {
    if (isRecovering) return;
    // Set before the first `await`, so a second error that arrives during any later step finds it
    // already true.
    isRecovering = true;
    complain(`main process failed to load: ${describeError(error)}`);
    if (error instanceof Error && error.stack) complain(error.stack);
    // The marker must be read before `writeMarker` runs below. In the other order this failure
    // would find its own fresh marker and end in the loop guard, without a restore.
    const decision = decide({ smoke: deps.isSmoke, platform, marker: readMarker(), now: now() });
    if (decision.action === "smoke-exit") {
      complain("--smoke: exiting 1 (no dialog, no download)");
      return deps.exit(decision.exitCode);
    }
    // Started but not awaited yet, so the marker is written and the app gets ready while the
    // request is under way.
    const report = postCrashReport(error);
    // Before any dialog, so that a crash inside one still leaves a trace.
    writeMarker(error);
    // Dialogs need a ready app. A rejection is swallowed, so the recovery still tries to go on.
    await deps.whenReady().catch(() => {});
    try {
      await Promise.race([report, wait(CRASH_REPORT_WAIT_MS)]);
      // This case has written a marker as well, so the window runs from the latest failure: after
      // failures at 12:00 and 12:09, one at 12:18 is still held back, being 9 minutes after the
      // second.
      if (decision.action === "loop-guard") {
        say("loop guard: a restore already ran in the last 10 minutes — not downloading again");
        await showDownloadPage("An automatic restore was already attempted a few minutes ago.");
      } else if (decision.action === "unsupported") {
        await showDownloadPage(`There is no automatic restore for ${platform}.`);
      } else {
        await restore(decision.installer);
      }
    } catch (failure) {
      // Reached by what the steps don't handle themselves, such as a dialog that rejects. A second
      // failure, in the fallback page, is swallowed so that the process still gets to quit.
      complain(`recovery failed: ${describeError(failure)}`);
      await showDownloadPage("Automatic restore failed.").catch(() => {});
    }
    // The timer is set before `quit`, so a shutdown that hangs is cut off after 3 s. The code is 0
    // even when no restore worked; only the self-test ends with 1.
    setTimeout(() => deps.exit(0), QUIT_LIMIT_MS);
    deps.quit();
  }

  // Asks, downloads, checks the signature, then opens the file, in that order, so nothing is
  // opened unchecked. The question's answer is not looked at: the download starts however the
  // dialog is closed.
  async function restore({ url, fileName }: Installer): Promise<void> {
    await deps.ask({
      message: "This update failed — restoring the last good version",
      detail:
        "Tolvo Law could not start after an update. The last released version will be downloaded now and its installer opened. Your matters and your sign-in are not affected.",
      button: "Restore",
    });
    let path: string;
    try {
      path = await downloadInstaller(deps.installerUrl ?? url, fileName);
    } catch (error) {
      complain(`download failed: ${describeError(error)}`);
      return showDownloadPage("The last good version could not be downloaded.");
    }
    // A check that itself fails becomes a refusal with the error as its reason, so an installer
    // whose signature could not be read is not opened.
    const refusal = await deps.refuseInstaller(path).catch(describeError);
    // Compared with `null` on purpose: an empty reason refuses too. For `openFile` below it is the
    // other way round, and an empty text means success.
    if (refusal !== null) {
      complain(`installer refused: ${refusal}`);
      rmSync(path, { force: true });
      return showDownloadPage("The downloaded installer could not be opened.");
    }
    const problem = await deps.openFile(path).catch(describeError);
    if (problem) {
      complain(`could not open ${path}: ${problem}`);
      return showDownloadPage("The downloaded installer could not be opened.");
    }
    say(`opened ${path}`);
  }

  async function showDownloadPage(reason: string): Promise<void> {
    await deps.ask({
      message: "Tolvo Law needs to be reinstalled",
      detail: `${reason} Please download the current version from ${DOWNLOAD_PAGE_URL} and run the installer.`,
      button: `Open ${DOWNLOAD_PAGE_URL.replace(/^\w+:\/\//, "")}`,
    });
    // The address also stands in the dialog's text, so the user still has it when the browser
    // can't be opened.
    await deps.openPage(DOWNLOAD_PAGE_URL).catch(() => {});
  }

  /** Written beside its place, so that a broken download is never taken for an installer. */
  async function downloadInstaller(url: string, fileName: string): Promise<string> {
    const path = join(deps.downloads, fileName);
    const part = `${path}.part`;
    say(`downloading ${url}`);
    // Covers the whole download, body included, not just the wait for the first answer.
    const signal = AbortSignal.timeout(DOWNLOAD_TIMEOUT_MS);
    try {
      // Asks for the file uncompressed, because `fetch` unpacks compressed bodies and the bytes
      // counted would then no longer match `content-length`.
      const response = await fetch(url, { signal, headers: { "accept-encoding": "identity" } });
      if (response.status !== 200 || !response.body) throw new Error(`HTTP ${response.status} from ${url}`);
      // A missing header gives 0, which stands for an unknown size: no progress is shown and the
      // length check is skipped.
      const total = Number(response.headers.get("content-length") ?? 0);
      let received = 0;
      // Sits between the response and the file, counting each chunk and passing it on unchanged.
      const count = async function* (chunks: AsyncIterable<Uint8Array>) {
        for await (const chunk of chunks) {
          received += chunk.byteLength;
          showProgress(received, total);
          yield chunk;
        }
      };
      // Opened first: a stream that opens its file itself may do so after the download has failed and was cleared away.
      const file = await open(part, "w");
      await pipeline(response.body, count, file.createWriteStream());
      if (total > 0 && received !== total) throw new Error(`short download: ${received} of ${total} bytes`);
      renameSync(part, path);
      say(`downloaded ${received} bytes → ${path}`);
      return path;
    } catch (error) {
      rmSync(part, { force: true });
      // Once the time limit has struck, whatever error surfaced is reported as a timeout; others
      // are passed on as they are.
      throw signal.aborted ? new Error("download timed out") : error;
    }
  }

  function showProgress(received: number, total: number): void {
    // Of 200 bytes, 9 make 4% and say nothing, 10 make 5% and are logged, and 11 are still 5% and
    // not repeated. A chunk that jumps from 4% to 6% skips that line. An unknown size stays at 0,
    // which equals the initial `shownPercent`, so nothing is logged.
    const percent = total > 0 ? Math.floor((received / total) * 100) : 0;
    if (percent === shownPercent || percent % PROGRESS_STEP_PERCENT !== 0) return;
    shownPercent = percent;
    say(`download ${percent}% (${received}/${total} bytes)`);
  }

  async function postCrashReport(error: unknown): Promise<void> {
    const endpoint = crashEndpoint(deps.crashReports, "tolvo-law-bootstrap/1.0");
    if (!endpoint) return say("no crash-report address is built in; the report is skipped");
    try {
      const { arch, shellVersion } = deps;
      const body = JSON.stringify(crashEventBody({ version, error, platform, arch, shellVersion, now: now() }));
      const headers = { "Content-Type": "application/json", "X-Sentry-Auth": endpoint.auth };
      const signal = AbortSignal.timeout(CRASH_REPORT_TIMEOUT_MS);
      const response = await post(endpoint.url, { method: "POST", headers, body, signal });
      // `fetch` doesn't reject on an HTTP error status, so it is thrown here to reach the same log
      // line as a network failure. Neither stops the recovery.
      if (!response.ok) throw new Error(`HTTP ${response.status}`);
      say("crash report sent");
    } catch (failure) {
      say(`crash report not sent (${describeError(failure)})`);
    }
  }

  function readMarker() {
    try {
      return parseMarker(readFileSync(markerPath, "utf8"));
    } catch {
      return undefined;
    }
  }

  function writeMarker(error: unknown): void {
    try {
      // The user-data folder may not exist yet when the very first start fails.
      mkdirSync(dirname(markerPath), { recursive: true });
      writeFileSync(markerPath, JSON.stringify(makeMarker(version, now(), describeError(error)), null, 2));
    } catch (failure) {
      // An unwritable marker doesn't stop the restore, but the next launch then has no record of
      // this failure to hold it back.
      complain(`could not write failure marker: ${describeError(failure)}`);
    }
  }
}

/**
 * The timer is not cancelled when the report wins the race; it simply runs out with no effect.
 */
const wait = (ms: number) => new Promise<void>((done) => setTimeout(done, ms));

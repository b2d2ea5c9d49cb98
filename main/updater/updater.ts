/** Keeps the installed application current: checks the feed, lets updates download and installs them on request. */
import type { StallNotice, UpdateCheckResult } from "../../bridge/records";
import { messageOf, type ReportCaught } from "../../shared/reports";
import { answerTo, checkFailureMessage } from "./answer-to-check";
import type { ChannelPref } from "./channel-preference";
import { classifyCheckFailure, describeUpdaterError, isTransient } from "./describe-failure";
import {
  type DownloadState,
  downloadFailureFor,
  initialDownloadState,
  noteDownloadFailed,
  noteDownloadStarted,
  noteTransientDrop,
  resolveStall,
} from "./failed-downloads";
import { downgradeRefusal } from "./refuse-downgrade";
import type { OfferedUpdate, UpdateCheck, UpdateEngine, UpdaterLog } from "./update-library";
import { versionAtLeast } from "./versions";

/**
 * Counted in a row: one check that gets an answer starts the count again.
 */
const CHECK_STALL_AFTER = 3;
type CheckReason = "initial" | "periodic" | "on-demand" | "channel-change";
export type UpdaterEvents = {
  downloaded: { version: string; releaseNotes?: string };
  withdrawn: { version: string };
  stalled: StallNotice | null;
};

export type UpdaterDependencies = {
  engine: UpdateEngine;
  platform: NodeJS.Platform;
  currentVersion: string;
  /** The second feed, used for the rest of the run once the first has failed. */
  fallbackFeed: string;
  webHost: string;
  pref: ChannelPref;
  /** The lowest version that the published policy still accepts. */
  downgradeMinimum: () => string | undefined;
  /**
   * Ties each payload to its event's name, so a "withdrawn" without a version does not compile.
   */
  send: <Name extends keyof UpdaterEvents>(name: Name, payload: UpdaterEvents[Name]) => void;
  /** Called after every change of the held version or of the stall notice. */
  onChange: () => void;
  reportCaught: ReportCaught;
  log: UpdaterLog;
  now: () => number;
};

export type Updater = ReturnType<typeof createUpdater>;

/**
 * All state lives in this closure and is fed from two sides, the engine's events and the results
 * of checks. Creating it already changes the engine's settings and attaches listeners, so call it
 * once per engine and before the first check.
 */
export function createUpdater(deps: UpdaterDependencies) {
  const { engine, currentVersion, log } = deps;
  const isMac = deps.platform === "darwin";
  /** Downloaded and ready to install. */
  let heldVersion: string | null = null;
  /** On macOS the system stages a download itself, and installs nothing else. */
  let stagedVersion: string | null = null;
  let isOnFallback = false;
  let failedChecks = 0;
  // A count and not a flag, because a check on demand can overlap a periodic one.
  let runningChecks = 0;
  let download: DownloadState = initialDownloadState();
  // The reason the window was last told, or null; compared before anything is sent again.
  let stallReason: StallNotice["reason"] | null = null;
  let lastRefusedDowngrade: string | undefined;
  // The engine hands the same error over twice, as an event and as a rejection.
  const counted = new WeakSet<object>();
  // Kept apart from the set above, because one error is both counted and reported; with a shared
  // set the first of the two would suppress the second.
  const reported = new WeakSet<object>();

  const feed = () => (isOnFallback ? "dl" : "github");
  const isStaged = () => heldVersion !== null && (!isMac || stagedVersion === heldVersion);

  engine.autoDownload = true;
  engine.autoInstallOnAppQuit = true;
  engine.allowDowngrade = true;
  const isSupported = engine.isUpdateSupported;
  // The library asks this for each version it finds. A refused one then counts as not available,
  // so it is neither announced nor downloaded. The original rule still applies to the rest.
  engine.isUpdateSupported = (offered) => !refusesDowngrade(offered) && isSupported(offered);
  applyChannelPref(deps.pref);
  // The engine's settings and listeners come last, since their handlers use the state declared
  // above.
  listenToEngine();

  return {
    checkWithFallback,
    checkNow,
    followChannel,
    heldVersion: () => heldVersion,
    isStaged,
    noteStaged,
    isStalled: () => stallReason !== null,
  };

  function listenToEngine(): void {
    engine.on("checking-for-update", () => log.info("[updater] checking for an update"));
    engine.on("update-not-available", () => log.info("[updater] no update available"));
    engine.on("update-available", ({ version }) => {
      log.info(`[updater] update available: v${version}`);
      // What the system staged belongs to an older download and must not make the new one look
      // ready.
      if (version !== heldVersion) stagedVersion = null;
      // Undoes what the withdrawal of an earlier update has switched off.
      engine.autoInstallOnAppQuit = true;
      // A staged version is not downloaded again.
      if (version !== heldVersion || !isStaged()) download = noteDownloadStarted(download, version);
      publishStall();
    });
    engine.on("update-downloaded", ({ version, releaseNotes }) => {
      log.info(`[updater] update downloaded: v${version}`);
      heldVersion = version;
      download = initialDownloadState();
      publishStall();
      // The library may also give the notes as a list or as null; only plain text is passed on,
      // otherwise the field is left out.
      deps.send("downloaded", { version, ...(typeof releaseNotes === "string" && { releaseNotes }) });
      deps.onChange();
    });
    engine.on("error", (error) => {
      // An exception thrown here would go back into the library's own emit and disturb whatever it
      // was doing.
      try {
        hearError(error);
      } catch (fault) {
        log.warn(`[updater] could not deal with an error: ${fault}`);
      }
    });
  }

  /** For macOS: the system has made the held version ready. */
  function noteStaged(): void {
    // Takes whatever is held at this moment, so it has to be called after the download has been
    // announced.
    stagedVersion = heldVersion;
    log.info(`[updater] the system has staged v${heldVersion}`);
  }

  function hearError(error: Error): void {
    log.warn(`[updater] error: ${error.message}`);
    // Read before the state is replaced below, so that the report names the version whose download
    // dropped.
    const version = download.downloading;
    if (isTransient(error)) {
      log.info("[updater] the connection dropped; the next check tries again");
      // During a check the failure reaches the caller through the check, and without a download
      // there is nothing to count.
      if (runningChecks > 0 || !version) return;
      const drop = noteTransientDrop(download);
      download = drop.state;
      const ids = { feed: feed(), version, drops: String(download.drops) };
      if (drop.report) reportFailure("updater-download-drops", error, ids);
      return;
    }
    // A running check hears of its failure itself.
    if (runningChecks > 0) return;
    reportFailure(version ? "updater-download" : "updater-error", error, { feed: feed() });
    // The same error may arrive again as the rejection of the download; the sets of errors already
    // seen keep it from counting twice.
    countDownloadFailure(error, version);
  }

  async function runCheck(): Promise<UpdateCheck | null> {
    runningChecks += 1;
    // Remembered from before the check, because finding another version clears the staged one on
    // macOS while the check is still running.
    const wasStaged = isStaged();
    // What is ready to install must not be downloaded again.
    if (wasStaged) engine.autoDownload = false;
    try {
      const result = await engine.checkForUpdates();
      const offered = result?.updateInfo.version;
      if (!result || !heldVersion || offered === heldVersion) return result;
      if (!result.isUpdateAvailable) {
        // Dropped only when the feed has gone back to the running version or below. With 1.0.0
        // running and 1.1.0 held, a feed at 1.0.0 withdraws it; a newer version that is merely not
        // available to this machine leaves it in place.
        if (offered && versionAtLeast(currentVersion, offered)) withdrawHeldUpdate(offered);
        return result;
      }
      // If nothing was staged, automatic download was on and the library has started by itself.
      // Otherwise it found a different version with the download off, so that is started here.
      if (!wasStaged || result.downloadPromise) return result;
      engine.autoDownload = true;
      return { ...result, downloadPromise: engine.downloadUpdate() };
    } finally {
      // Restored even when the check throws, or later updates would be found but not downloaded.
      engine.autoDownload = true;
      runningChecks -= 1;
    }
  }

  /** Counts at most one failure, whichever feeds it tried. */
  async function checkWithFallback(reason: CheckReason): Promise<UpdateCheck | null> {
    // Settled before the first attempt, because the switch below changes the answer.
    const triesFallback = !isOnFallback && deps.fallbackFeed !== "";
    try {
      return settleCheck(await runCheck());
    } catch (error) {
      // Without a network the second feed would fail as well, so the error goes straight out: no
      // switch, no count.
      if (!noteCheckFailure(error, reason)) throw error;
      if (!triesFallback) {
        noteCheckFailed();
        throw error;
      }
    }
    log.info("[updater] the check failed on the primary feed; trying the fallback feed");
    // The first feed's failure is not added to the count here; only a failure of the second one
    // makes this check count.
    switchToFallbackFeed();
    try {
      return settleCheck(await runCheck());
    } catch (error) {
      if (noteCheckFailure(error, reason)) noteCheckFailed();
      throw error;
    }
  }

  function settleCheck(result: UpdateCheck | null): UpdateCheck | null {
    // The download goes on after the check has been answered. This handler also keeps its failure
    // from becoming an unhandled rejection.
    result?.downloadPromise?.catch((error) => {
      if (isTransient(error)) {
        log.info("[updater] the download was interrupted; the next check tries again");
        return;
      }
      log.warn(`[updater] the download failed: ${messageOf(error)}`);
      countDownloadFailure(error, result.updateInfo.version ?? download.downloading);
      reportFailure("updater-download", error, { feed: feed() });
    });
    // The feed has answered, which ends the row of failed checks whatever becomes of the download.
    failedChecks = 0;
    publishStall();
    return result;
  }

  function noteCheckFailed(): void {
    failedChecks += 1;
    publishStall();
  }

  /** True when the failure counts: a user without a network is not behind by our fault. */
  function noteCheckFailure(error: unknown, reason: CheckReason): boolean {
    const kind = classifyCheckFailure(error);
    log.warn(`[updater] check failed (${reason}, ${kind}, feed ${feed()}): ${messageOf(error)}`);
    // A passing hiccup of the feed is counted but not reported; if it lasts, the stall is.
    if (kind === "broken") reportFailure("updater-check", error, { feed: feed(), reason });
    return kind !== "offline";
  }

  function switchToFallbackFeed(): void {
    isOnFallback = true;
    engine.setFeedURL(deps.fallbackFeed);
    log.info(`[updater] using the fallback feed ${deps.fallbackFeed}`);
  }

  function countDownloadFailure(error: unknown, version: string | null): void {
    // The version is tested first, so an error that comes without one is not marked as counted.
    if (!version || !isFirst(counted, error)) return;
    const { reason: code } = describeUpdaterError(error);
    const failed = noteDownloadFailed(download, { version, code, at: deps.now() });
    download = failed.state;
    log.warn(`[updater] download of v${version} failed (${code}) — ${download.failure?.count}/3 in a row`);
    // For example, the third failure in a row of 1.1.0 stalls it, and the window is told from
    // here.
    if (failed.stalled) publishStall();
  }

  function reportFailure(area: string, error: unknown, ids: Record<string, string>): void {
    if (!isFirst(reported, error)) return;
    const { reason, message } = describeUpdaterError(error);
    deps.reportCaught(area, reason, { ...ids, message });
  }

  /** A count that grows within the same reason is no news to the window. */
  function publishStall(): void {
    const notice = resolveStall({
      checkFailures: failedChecks,
      checkStallAfter: CHECK_STALL_AFTER,
      download,
      currentVersion,
    });
    // Going from 3 to 4 failed checks keeps the reason "check", so nothing is sent. The same test
    // ends the call when there was no stall and still is none.
    if ((notice?.reason ?? null) === stallReason) return;
    stallReason = notice?.reason ?? null;
    if (notice) {
      log.warn(`[updater] ${notice.failures} ${notice.reason} failures in a row — telling the renderer`);
      // Failed downloads have been reported one by one, while hiccups of the feed have not, so a
      // lasting outage is reported here, once per stall.
      if (notice.reason === "check") {
        deps.reportCaught("updater-stalled", "check", { feed: feed(), failures: String(notice.failures) });
      }
    }
    deps.send("stalled", notice ?? null);
    deps.onChange();
  }

  function withdrawHeldUpdate(feedVersion: string): void {
    if (!heldVersion) return;
    // Copied because the field is cleared before the window is told which version went.
    const version = heldVersion;
    log.warn(`[updater] v${version} is no longer offered (the feed names v${feedVersion}); dropping the download`);
    if (isMac && stagedVersion === version) {
      log.warn("[updater] the system has staged it already and will still apply it when the application quits");
      deps.reportCaught("updater-withdrawn", "squirrel-staged", { version, feedVersion });
    }
    // The state is cleared before anything is sent, so a listener that asks for the held version
    // already gets null.
    heldVersion = null;
    stagedVersion = null;
    download = initialDownloadState();
    engine.autoInstallOnAppQuit = false;
    publishStall();
    deps.send("withdrawn", { version });
    deps.onChange();
  }

  function refusesDowngrade({ version }: OfferedUpdate): boolean {
    const refusal = downgradeRefusal(version, currentVersion, deps.downgradeMinimum());
    if (!refusal) return false;
    log.warn(`[updater] the feed names v${version}, older than this build allows (${refusal}): not installing it`);
    // Every check meets the same refused version again; only a change of version is worth another
    // report.
    if (version !== lastRefusedDowngrade) {
      deps.reportCaught("updater-downgrade-refused", refusal, { feedVersion: version, feed: feed() });
    }
    lastRefusedDowngrade = version;
    return true;
  }

  function applyChannelPref({ beta }: ChannelPref): void {
    const channel = beta ? "beta" : "latest";
    engine.channel = channel;
    engine.allowPrerelease = beta;
    // Needed when leaving the beta channel: the newest regular version can be older than the beta
    // that is running.
    engine.allowDowngrade = true;
    log.info(`[updater] channel=${channel} allowPrerelease=${beta} allowDowngrade=true`);
  }

  /** Changes the channel and tells which version that moves this machine to. */
  async function followChannel(pref: ChannelPref): Promise<{ found: string | null; ready: boolean }> {
    applyChannelPref(pref);
    let found: string | null = null;
    try {
      const result = await checkWithFallback("channel-change");
      const offered = result?.isUpdateAvailable ? result.updateInfo.version : undefined;
      // A version whose download has failed is not promised, nor is the one already running.
      if (offered && offered !== currentVersion && !downloadFailureFor(download, offered)) found = offered;
    } catch (error) {
      log.warn(`[updater] the check after the change of channel failed: ${messageOf(error)}`);
    }
    // Ready means that the found version is the held one. A download that has only just started
    // gives false.
    return { found, ready: found !== null && found === heldVersion };
  }

  async function checkNow(): Promise<UpdateCheckResult> {
    let result: UpdateCheck | null;
    try {
      result = await checkWithFallback("on-demand");
    } catch (error) {
      log.warn(`[updater] the on-demand check failed: ${messageOf(error)}`);
      // Failures come back as an answer with a readable message, so the caller needs no handler
      // for a failed check.
      return { status: "error", message: checkFailureMessage(messageOf(error)) };
    }
    // The state is read after the check, so an update whose download has just begun is answered as
    // available, not as downloaded.
    return answerTo(result, { currentVersion, heldVersion, download, webHost: deps.webHost, log });
  }
}

function isFirst(seen: WeakSet<object>, error: unknown): boolean {
  // A WeakSet holds only objects, so a thrown string or null can't be remembered and counts as new
  // each time.
  if (typeof error !== "object" || error === null) return true;
  if (seen.has(error)) return false;
  seen.add(error);
  return true;
}

/** What somebody is told who has asked for an update. */
import type { UpdateCheckResult } from "../../bridge/records";
import { type DownloadState, downloadFailureFor } from "./failed-downloads";
import type { UpdateCheck, UpdaterLog } from "./update-library";

type Facts = {
  currentVersion: string;
  heldVersion: string | null;
  download: DownloadState;
  webHost: string;
  log: UpdaterLog;
};

/**
 * The order of the checks decides the answer: nothing to install comes before a finished download,
 * and that before a failed one. What passes them all is reported as downloading.
 */
export function answerTo(
  result: UpdateCheck | null,
  { currentVersion, heldVersion, download, webHost, log }: Facts,
): UpdateCheckResult {
  if (!result) return { status: "unknown", message: "Couldn't reach the update server." };

  const { version } = result.updateInfo;
  // An offer without a version, or of the version already running, counts as no update, even if
  // the library calls it available.
  if (!result.isUpdateAvailable || !version || version === currentVersion) {
    const message = `No update needed — you're on the latest version (${currentVersion}).`;
    return { status: "up-to-date", version: currentVersion, message };
  }
  // If 1.2 is held while 1.3 is offered, this doesn't match, and the answer is about 1.3.
  if (version === heldVersion) {
    const message = `Version ${version} is downloaded and ready — relaunch to install it.`;
    return { status: "downloaded", version, message };
  }
  const failure = downloadFailureFor(download, version);
  if (failure) {
    // The count and the code go to the log only; the user gets a message without them.
    log.warn(`[updater] v${version} could not be downloaded ${failure.count} times (${failure.code})`);
    return { status: "download-failed", version, message: downloadFailedMessage(webHost) };
  }
  return {
    status: "available",
    version,
    message: `Update found: version ${version} is downloading in the background. You'll be prompted to relaunch when it's ready.`,
  };
}

const downloadFailedMessage = (webHost: string) =>
  `This update couldn't be downloaded or verified on this computer. We've been notified; it will retry automatically. If it keeps failing, install the latest version yourself from ${webHost}/download — your sign-in and matters are unaffected.`;

/**
 * The first match wins, so a text with both "404" and "net::" is taken for a release in progress.
 * The `s` flag lets "latest" and ".yml" stand on different lines.
 */
export function checkFailureMessage(message: string): string {
  if (/latest.*\.yml|404/is.test(message)) {
    return "A new version is being published right now. Give it a few minutes and check again.";
  }
  if (/ENOTFOUND|ETIMEDOUT|ECONN|EAI_AGAIN|net::|offline/i.test(message)) {
    return "Couldn't reach the update server — check your internet connection and try again.";
  }
  return "The update check didn't go through. Your app keeps working normally — try again in a few minutes.";
}

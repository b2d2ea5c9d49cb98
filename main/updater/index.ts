/** The application's updater: its channels to the window, its timetable, and what the rest of the process asks of it. */
import { app, autoUpdater, Notification } from "electron";
import { channels } from "../../bridge/channels";
import type { UpdateCheckResult } from "../../bridge/records";
import { WEB_URL } from "../account/endpoints";
import { buildDate } from "../shell/build-info";
import { handle, send } from "../shell/channels";
import { confirmLoss, letClose } from "../shell/close-guard";
import { reportCaught, reportError } from "../shell/report";
import { liveWindow } from "../shell/window";
import { type ChannelPref, readChannelPref, saveChannelPref } from "./channel-preference";
import { CHECK_EVERY_MS, FIRST_CHECK_MS } from "./check-times";
import { scrubUpdaterMessage } from "./describe-failure";
import { createInstaller } from "./install";
import { detectFailedInstall } from "./install-marker";
import { DOWNLOADS_URL } from "./release-settings";
import { createUpdater, type Updater, type UpdaterEvents } from "./updater";

export type UpdaterSnapshot = {
  /** An installed build, which can update itself. */
  packaged: boolean;
  downloadedVersion: string | null;
  stalled: boolean;
  /** False on macOS until the system has staged the downloaded version. */
  nativeStaged: boolean;
};

type Running = { updater: Updater; install: (version?: string) => Promise<void> };

/**
 * A set, so a function registered twice is called once per change, and one unsubscribe removes it.
 */
const listeners = new Set<() => void>();
/**
 * Stays undefined in a development run, which is how the functions below know that updates are
 * off. As a promise it lets calls that arrive during the start wait for its end.
 */
let running: Promise<Running> | undefined;
/**
 * The same updater that `running` resolves to, kept apart so that getUpdaterSnapshot can answer
 * without waiting.
 */
let updater: Updater | undefined;
let pref: ChannelPref = { beta: false };
let downgradeMinimum: string | undefined;

export function initAutoUpdater(): void {
  const folder = app.getPath("userData");
  const currentVersion = app.getVersion();
  const read = readChannelPref(folder);
  // Has to be set before start() is called, which hands it to the updater.
  pref = read.pref;
  if (read.problem) {
    console.warn(`[updater] update-channel.json can't be used (${read.problem}); using the stable channel`);
    reportCaught("updater-channel-pref", read.problem);
  }
  handle(channels.updater.getChannel, () => ({ beta: pref.beta, currentVersion, builtOn: buildDate() }));
  // Anything but a plain true from the window means the stable channel.
  handle(channels.updater.setChannel, (wanted) => setChannel(folder, wanted?.beta === true));
  // Also where nothing is ever installed: the menu offers the check, and its dialog has to say so.
  handle(channels.updater.checkNow, checkForUpdatesNow);
  if (!app.isPackaged) {
    console.log("[updater] automatic update is off in a development run");
    handle(channels.updater.installStatus, () => ({ failedVersion: null, currentVersion }));
    return;
  }

  // Read before the updater starts, since a new install would overwrite the marker of the last
  // one.
  const failedVersion = detectFailedInstall(folder, currentVersion, (error) =>
    reportError("updater-install-marker", error, undefined, { message: true }),
  );
  if (failedVersion) {
    console.warn(`[updater] the last install of v${failedVersion} did not land; this copy is still v${currentVersion}`);
  }
  running = start(folder, currentVersion);
  // Only reports the failure. `running` itself stays rejected, so a later manual check or install
  // rejects with the same error.
  running.catch((error) => reportError("updater-start", error, undefined, { message: true }));
  handle(channels.updater.installStatus, () => ({ failedVersion, currentVersion }));
  // Without a usable version the installer takes the one that the updater holds.
  handle(channels.updater.quitAndInstall, (update) =>
    performInstall(typeof update?.version === "string" ? update.version : undefined),
  );
  // Both timers count from launch: the first check comes after 5 seconds, the periodic ones at 10,
  // 20, 30 minutes and so on. They run even if the start failed, and each check then ends in a
  // warning.
  setTimeout(() => checkQuietly("initial"), FIRST_CHECK_MS);
  setInterval(() => checkQuietly("periodic"), CHECK_EVERY_MS);
}

export async function checkForUpdatesNow(): Promise<UpdateCheckResult> {
  if (!running) return { status: "dev", message: "Updates are disabled in development." };
  return (await running).updater.checkNow();
}

/** Quits into the installer. Rejects when the user keeps the application open for the sake of running work. */
export async function performInstall(version?: string): Promise<void> {
  if (!running) throw new Error("Updates are disabled in development.");
  await (await running).install(version);
}

/**
 * Can be called at any time. Until the updater exists it tells of no download and no stall, and on
 * macOS of nothing staged.
 */
export const getUpdaterSnapshot = (): UpdaterSnapshot => ({
  packaged: app.isPackaged,
  downloadedVersion: updater?.heldVersion() ?? null,
  stalled: updater?.isStalled() ?? false,
  nativeStaged: process.platform !== "darwin" || (updater?.isStaged() ?? false),
});

/** Hears of every change of the downloaded version and of the stall notice. */
export function onUpdaterChange(listener: () => void): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

/** The lowest version that a downgrade may lead to, besides the fixed floor. */
export function setDowngradeMinimum(version: string | undefined): void {
  // The updater gets a function that reads this variable, so a value set after the start counts as
  // well.
  downgradeMinimum = version;
}

/**
 * Builds the updater first and the installer on top of it, since the installer asks the updater
 * what is held and staged. The library is imported here and not at the top, so a development run,
 * which leaves initAutoUpdater earlier, doesn't reach this import.
 */
async function start(folder: string, currentVersion: string): Promise<Running> {
  const { openEngine } = await import("./open-update-library");
  const { engine, log } = openEngine();
  const isMac = process.platform === "darwin";
  const made = createUpdater({
    engine,
    platform: process.platform,
    currentVersion,
    fallbackFeed: DOWNLOADS_URL && `${DOWNLOADS_URL}/updates/${process.platform === "win32" ? "win" : "mac"}`,
    webHost: new URL(WEB_URL).host,
    pref,
    downgradeMinimum: () => downgradeMinimum,
    // The compiler can't tie a name to its payload across this call, hence the cast; the type of
    // sendEvent keeps the pairs right.
    send: (name, payload) => sendEvent[name](payload as never),
    onChange: notifyUpdaterChange,
    reportCaught,
    log,
    now: Date.now,
  });
  // On macOS Electron's own updater stages the download. The installer polls isStaged for up to
  // two minutes before it gives up, so without this listener it would not learn of the staging
  // from here.
  if (isMac) {
    autoUpdater.on("update-downloaded", made.noteStaged);
    // Node's emitters throw an "error" event that has no listener, so this one also keeps a native
    // failure from becoming an uncaught exception.
    autoUpdater.on("error", (error: Error) => {
      log.warn(`[updater] native installer: ${error.message}`);
      reportError("updater-squirrel", error, { message: scrubUpdaterMessage(error, 160) }, { message: true });
    });
  }
  // From here on snapshots show real values, even before the installer below is made.
  updater = made;
  const install = createInstaller({
    engine,
    platform: process.platform,
    folder,
    heldVersion: made.heldVersion,
    isStaged: made.isStaged,
    // With no window there is nobody to ask, and the install goes ahead. A refusal makes the
    // installer throw, which is how performInstall comes to reject.
    confirmLoss: async () => {
      const window = liveWindow();
      return !window || confirmLoss(window);
    },
    letClose,
    showNotice: (notice) => Notification.isSupported() && new Notification(notice).show(),
    onStalled: (version) => send(liveWindow(), channels.updater.onInstallStalled, { version }),
    reportCaught,
    reportError: (area, error) => reportError(area, error, undefined, { message: true }),
    log,
    sleep: (ms) => new Promise((done) => setTimeout(done, ms)),
    now: Date.now,
  });
  return { updater: made, install };
}

/**
 * The window is looked up at each send, because it may have been closed or replaced since the
 * start. The mapped type makes the compiler demand an entry for each updater event.
 */
const sendEvent: { [Name in keyof UpdaterEvents]: (payload: UpdaterEvents[Name]) => void } = {
  downloaded: (update) => send(liveWindow(), channels.updater.onDownloaded, update),
  withdrawn: (update) => send(liveWindow(), channels.updater.onWithdrawn, update),
  stalled: (notice) => send(liveWindow(), channels.updater.onStalled, notice),
};

/**
 * Saves before it changes anything in memory. If the write fails, the old preference stays in
 * force and goes back in the answer, so the window can show what really applies.
 */
async function setChannel(folder: string, beta: boolean) {
  try {
    saveChannelPref(folder, { beta });
  } catch (error) {
    // The message of a file-system error contains the path, so only the error's name is logged and
    // reported.
    const problem = error instanceof Error ? error.name : "unknown";
    console.warn(`[updater] update-channel.json could not be saved: ${problem}`);
    reportCaught("updater-channel-pref-write", problem);
    return { ok: false as const, beta: pref.beta };
  }
  pref = { beta };
  console.log(`[updater] channel set to ${beta ? "beta" : "latest"}`);
  // In a development run the choice is saved, but there is no updater to follow it.
  const moved = running ? await (await running).updater.followChannel(pref) : { found: null, ready: false };
  return { ok: true as const, beta, ...moved };
}

/**
 * Nobody waits for these checks, so a failure has to end here; otherwise it would be an unhandled
 * rejection.
 */
function checkQuietly(reason: "initial" | "periodic"): void {
  running
    ?.then((started) => started.updater.checkWithFallback(reason))
    .catch((error) => console.warn(`[updater] ${reason} check: ${error instanceof Error ? error.message : error}`));
}

function notifyUpdaterChange(): void {
  // Each listener is guarded by itself, so one that throws doesn't keep the others from hearing of
  // the change.
  for (const listener of listeners) {
    try {
      listener();
    } catch (error) {
      console.warn("[updater] a listener failed:", error);
    }
  }
}

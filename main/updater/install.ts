/** Quits into the installer, once nothing would be lost and the system is ready for it. */
import type { ReportCaught, ReportError } from "../../shared/reports";
import { removeInstallMarker, writeInstallMarker } from "./install-marker";
import type { UpdateEngine, UpdaterLog } from "./update-library";

/** Time for the window to show that an install begins. */
const INSTALL_DELAY_MS = 2_000;
const STAGING_POLL_MS = 250;
const STAGING_LIMIT_MS = 120_000;

export type InstallDependencies = {
  engine: Pick<UpdateEngine, "quitAndInstall" | "on" | "off">;
  platform: NodeJS.Platform;
  /** The user-data folder. */
  folder: string;
  heldVersion: () => string | null;
  isStaged: () => boolean;
  /** Asks whether running work may be lost; true when there is none. */
  confirmLoss: () => Promise<boolean>;
  /** Lets the windows close without another question, until the answer is called. */
  letClose: () => () => void;
  showNotice: (notice: { title: string; body: string }) => void;
  onStalled: (version: string) => void;
  reportCaught: ReportCaught;
  reportError: ReportError;
  log: UpdaterLog;
  sleep: (ms: number) => Promise<unknown>;
  now: () => number;
};

export function createInstaller(deps: InstallDependencies): (version?: string) => Promise<void> {
  const { engine, log } = deps;
  const isMac = deps.platform === "darwin";
  const isWindows = deps.platform === "win32";
  const unstaged = new Map<string, number>();
  let isInstalling = false;

  /** Resolves when the install is on its way; rejects when the user keeps the application open. */
  return async (wanted) => {
    // A second installer beside the first would break both.
    if (isInstalling) return;
    isInstalling = true;
    try {
      if (!(await deps.confirmLoss())) throw new Error("The update was not installed: Tolvo stays open.");
    } catch (error) {
      isInstalling = false;
      throw error;
    }
    const version = wanted ?? deps.heldVersion() ?? undefined;
    attempt("updater-install-marker", () => writeInstallMarker(deps.folder, version ?? null, deps.now()));
    if (isWindows) {
      const what = version ? `version ${version}` : "the update";
      const body = `Installing ${what}. Tolvo Law will reopen by itself in a minute or two — no need to open it.`;
      attempt("updater-install-toast", () => deps.showNotice({ title: "Updating Tolvo Law", body }));
    }
    void install(version ?? "?");
  };

  async function install(version: string): Promise<void> {
    await deps.sleep(INSTALL_DELAY_MS);
    if (isMac && !(await waitForStaging())) {
      const failures = (unstaged.get(version) ?? 0) + 1;
      unstaged.set(version, failures);
      log.warn(`[updater] the system never staged v${version}; the application stays open`);
      deps.reportCaught("updater-install", "squirrel-not-staged", { version, failures: String(failures) });
      return callOff(version);
    }
    log.info(`[updater] quitting to install v${version}`);
    let failure: Error | undefined;
    const note = (error: Error) => {
      failure = error;
    };
    engine.on("error", note);
    const guardAgain = deps.letClose();
    // On Windows the installer's own window shows how far it is.
    engine.quitAndInstall(!isWindows, true);
    engine.off("error", note);
    if (!failure) return;
    guardAgain();
    callOff(version);
  }

  async function waitForStaging(): Promise<boolean> {
    for (let waited = 0; !deps.isStaged(); waited += STAGING_POLL_MS) {
      if (waited >= STAGING_LIMIT_MS) return false;
      await deps.sleep(STAGING_POLL_MS);
    }
    return true;
  }

  /** The window shows that an install runs until it hears otherwise. */
  function callOff(version: string): void {
    isInstalling = false;
    attempt("updater-install-marker", () => removeInstallMarker(deps.folder));
    deps.onStalled(version);
  }

  function attempt(area: string, run: () => void): void {
    try {
      run();
    } catch (error) {
      log.warn(`[updater] ${area}: ${error}`);
      deps.reportError(area, error);
    }
  }
}

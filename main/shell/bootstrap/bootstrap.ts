/**
 * The application's entry: loads the main module, and repairs the installation when that fails. It uses nothing but
 * the shell and Node themselves, so that it still works when an update has broken everything else.
 */
import { execFile } from "node:child_process";
import { createRequire } from "node:module";
import { promisify } from "node:util";
import { app, dialog, shell } from "electron";
import { isDevelopmentBuild } from "../../../shared/service-addresses";
import { createSignatureVerifier } from "../../updater/ask-for-signature";
import { isOurPackage, PUBLISHER_NAMES } from "./bootstrap-policy";
import { createRecovery, type Question } from "./repair-installation";

declare const __CRASH_REPORTS__: string;

const FLUSH_LIMIT_MS = 500;

const loadMain = () => createRequire(import.meta.url)("../main/main.js");
if (app.isPackaged) loadGuarded();
else loadMain();

function loadGuarded(): void {
  const recovery = createRecovery({
    isSmoke: process.argv.includes("--smoke"),
    platform: process.platform,
    arch: process.arch,
    version: app.getVersion(),
    shellVersion: process.versions.electron,
    folder: app.getPath("userData"),
    downloads: app.getPath("temp"),
    crashReports: rehearsed("TOLVO_BOOTSTRAP_CRASH_REPORTS_URL") ?? __CRASH_REPORTS__,
    installerUrl: rehearsed("TOLVO_BOOTSTRAP_INSTALLER_URL"),
    whenReady: () => app.whenReady(),
    ask,
    openPage: (address) => (isSilent ? note("open", address) : shell.openExternal(address)),
    openFile: (path) => (isSilent ? note("open", path) : shell.openPath(path)),
    refuseInstaller,
    quit: () => app.quit(),
    exit: exitAfterFlush,
  });
  const net = (error: unknown) => void recovery.onMainFailure(error);
  process.on("uncaughtException", net);
  process.on("unhandledRejection", net);
  try {
    loadMain();
  } catch (error) {
    net(error);
    return;
  }
  void app
    .whenReady()
    .catch(() => {})
    .then(() => new Promise(setImmediate))
    .then(() => {
      process.off("uncaughtException", net);
      process.off("unhandledRejection", net);
      if (!recovery.isRecovering()) recovery.onMainLoaded();
    });
}

/** Settings by which a build that is no release plays its own recovery against a local server. */
function rehearsed(variable: string): string | undefined {
  return isDevelopmentBuild ? process.env[variable]?.trim() || undefined : undefined;
}

const isSilent = rehearsed("TOLVO_BOOTSTRAP_NO_DIALOG") === "1";

async function ask({ message, detail, button }: Question): Promise<void> {
  if (isSilent) await note("dialog", `${message} | ${detail} | ${button}`);
  else await dialog.showMessageBox({ type: "error", title: "Tolvo Law", message, detail, buttons: [button] });
}

async function note(what: string, text: string): Promise<string> {
  console.log(`[bootstrap] ${what}: ${text}`);
  return "";
}

async function refuseInstaller(path: string): Promise<string | null> {
  if (process.platform === "win32") {
    const log = { info: console.log, warn: console.warn };
    return createSignatureVerifier({ run: execFile, log })(PUBLISHER_NAMES, path);
  }
  if (process.platform !== "darwin") return "there is no signature check for this system";
  const { stdout } = await promisify(execFile)("/usr/sbin/pkgutil", ["--check-signature", path]);
  return isOurPackage(stdout, PUBLISHER_NAMES) ? null : "the package is not signed by our publisher";
}

/** Exits only when the output has been written, so that whoever reads it gets all of it. */
function exitAfterFlush(code: number): void {
  const exit = () => process.exit(code);
  setTimeout(exit, FLUSH_LIMIT_MS);
  process.stderr.write("", () => process.stdout.write("", exit));
}

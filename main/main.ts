/**
 * The desktop process's start: a list of calls in the order in which they must happen. A second start only brings the
 * first window forward.
 */
import "./shell/user-data-folder";
import { app, BrowserWindow } from "electron";
import { isDevelopmentBuild } from "../shared/service-addresses";
import { initAuth, registerAuthHandlers } from "./account";
import { registerMainBusyHandler, startAutoInstall } from "./auto-install";
import { registerFileHandlers } from "./files/save-and-open";
import { activeAgentTurns, registerAgentHandlers } from "./host";
import { registerCiteCheckHandlers } from "./legal/citation-check/cite-check-screen";
import { initClientPolicy } from "./required-version";
import { buildAppMenu } from "./shell/app-menu";
import { logBuildIdentity } from "./shell/build-info";
import { registerUploadGuardHandlers } from "./shell/close-guard";
import { initCrashReporting, registerCrashReportHandler } from "./shell/crash-reports";
import { createLinkQueue, findLink, handleAuthDeepLink, PROTOCOL } from "./shell/deep-links";
import { hardenNavigation, installCsp, keepFromOtherFiles } from "./shell/navigation";
import { raiseFileLimit, reportLostProcesses } from "./shell/process";
import { configurePrograms } from "./shell/programs";
import { registerScreenshotHandlers } from "./shell/screenshot";
import { isSmoke } from "./shell/self-test";
import { outliveStrayErrors } from "./shell/stray-errors";
import { bringForward, createWindow } from "./shell/window";
import { initAutoUpdater } from "./updater";
import { initWhatsNew } from "./updater/news-handlers";
import { registerVoiceHandlers } from "./voice/handlers";
import { registerWakeWordHandlers } from "./voice/wake";
import { registerFilesystemHandlers } from "./workspace/handlers";
import {
  registerCaseImportHandlers,
  registerClipboardFilesHandler,
  registerNativeIntakeHandlers,
} from "./workspace/intake/handlers";

/**
 * Made while the module loads, because links can arrive through open-url or a second start before
 * start() has run. links.start() follows only once the window has been created.
 */
const links = createLinkQueue(handleAuthDeepLink);

initCrashReporting();
logBuildIdentity();
raiseFileLimit();
reportLostProcesses();

// Only the first process gets the lock. A later one takes the else branch and quits, and Electron
// hands its command line to the first through second-instance.
if (app.requestSingleInstanceLock()) {
  // On Windows and Linux a link clicked while the app runs starts a second process with the link
  // among its arguments, so it is looked for here.
  app.on("second-instance", (_event, argv) => {
    openLinkOf(argv);
    bringForward();
  });
  // macOS delivers links through this event instead of the command line. The listener is set
  // before the app is ready, as the link that launched the app can come that early.
  app.on("open-url", (event, link) => {
    event.preventDefault();
    links.open(link);
  });
  // Listening here replaces Electron's own quitting when the last window closes. On macOS the app
  // stays alive without a window, and the activate listener in start() makes a new one.
  app.on("window-all-closed", () => {
    if (process.platform !== "darwin") app.quit();
  });
  void app.whenReady().then(start);
} else {
  app.quit();
}

async function start(): Promise<void> {
  buildAppMenu();
  // An unpackaged run would register the bare Electron program for the protocol, so only a
  // packaged one does.
  if (app.isPackaged) app.setAsDefaultProtocolClient(PROTOCOL);
  installCsp();
  keepFromOtherFiles();
  // Must be set before createWindow(), or the first window's contents would be created without
  // being hardened.
  app.on("web-contents-created", (_event, page) => hardenNavigation(page, isDevelopmentBuild));
  configurePrograms();
  // Awaited, so neither the handlers below nor the window exist until this has finished.
  await initAuth();

  // Every channel exists before the page loads, so its first calls find their handlers.
  registerCrashReportHandler();
  registerAuthHandlers();
  registerFileHandlers();
  registerFilesystemHandlers();
  registerClipboardFilesHandler();
  registerCaseImportHandlers();
  registerNativeIntakeHandlers();
  registerCiteCheckHandlers();
  registerAgentHandlers();
  registerVoiceHandlers();
  registerWakeWordHandlers();
  registerScreenshotHandlers();
  registerUploadGuardHandlers(activeAgentTurns);

  createWindow();
  // A smoke run goes without the catching of stray errors and without the update services.
  if (!isSmoke) {
    outliveStrayErrors();
    startUpdateServices();
  }
  // The process's own command line may hold the link that launched it. It goes into the queue
  // before the queue is started.
  openLinkOf(process.argv);
  links.start();
  // Registered last, so that an early activate can't create a window before the handlers are in
  // place.
  app.on("activate", () => {
    if (BrowserWindow.getAllWindows().length === 0) createWindow();
  });
}

function startUpdateServices(): void {
  initAutoUpdater();
  startAutoInstall();
  registerMainBusyHandler();
  // Subscribes to the updater's changes and sets its first poll three seconds ahead, so startup
  // doesn't wait for the backend.
  initClientPolicy();
  initWhatsNew();
}

/**
 * Serves both the first start and a second one. Arguments without a link are ignored.
 */
function openLinkOf(argv: string[]): void {
  const link = findLink(argv);
  if (link) links.open(link);
}

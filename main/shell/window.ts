/** The application's one main window. */
import { BrowserWindow } from "electron";
import {
  builtServices,
  isDevelopmentBuild,
  SERVICE_VARIABLES,
  SERVICES_ARGUMENT,
} from "../../shared/service-addresses";
import { attachUploadCloseGuard } from "./close-guard";
import { installContextMenu } from "./context-menu";
import { hardenNavigation } from "./navigation";
import { developmentServer, PAGE_FILE, PRELOAD_FILE } from "./page";
import { recoverPage } from "./page-recovery";
import { armSmokeWatch } from "./self-test";
import { getSavedWindowBounds, trackWindowState } from "./window-bounds";

/**
 * Set by createWindow, and emptied only when that same window closes.
 */
let mainWindow: BrowserWindow | undefined;

/** The main window while it lives, else any other open one. */
export function liveWindow(): BrowserWindow | undefined {
  if (mainWindow && !mainWindow.isDestroyed()) return mainWindow;
  return BrowserWindow.getAllWindows().find((window) => !window.isDestroyed());
}

/**
 * The default is looked up at each call. Without an open window nothing happens.
 */
export function bringForward(window = liveWindow()): void {
  if (window?.isMinimized()) window.restore();
  window?.focus();
}

export function createWindow(): void {
  // A saved place that no display shows is left out of the bounds, and Electron then centres the
  // window. The maximized state is no option of the constructor, so it is applied below; the
  // bounds remain the size to which the window returns.
  const { isMaximized, ...bounds } = getSavedWindowBounds();
  const window = new BrowserWindow({
    ...bounds,
    minWidth: 900,
    minHeight: 600,
    title: "Tolvo Law",
    backgroundColor: "#f8f9fb",
    webPreferences: {
      preload: PRELOAD_FILE,
      sandbox: true,
      contextIsolation: true,
      nodeIntegration: false,
      webSecurity: true,
      additionalArguments: serviceArguments(),
    },
  });
  mainWindow = window;
  if (isMaximized) window.maximize();
  trackWindowState(window);
  hardenNavigation(window.webContents, isDevelopmentBuild);
  installContextMenu(window, isDevelopmentBuild);
  attachUploadCloseGuard(window);
  const loading = developmentServer ? window.loadURL(developmentServer) : window.loadFile(PAGE_FILE);
  loading.catch((error) => console.error("[main] the page did not load:", error));
  window.on("closed", () => {
    // If a newer window has taken the variable meanwhile, the closing of an older one must not
    // empty it.
    if (mainWindow === window) mainWindow = undefined;
  });
  // Loading has only begun here and ends asynchronously, so listeners added now still hear how it
  // ended.
  recoverPage(window);
  armSmokeWatch(window);
}

/** A packaged page carries its addresses; any other learns them from this process. */
function serviceArguments(): string[] {
  if (builtServices) return [];
  // An unset variable becomes an empty text, because JSON.stringify would drop the name of an
  // undefined value.
  const addresses = Object.entries(SERVICE_VARIABLES).map(([name, variable]) => [name, process.env[variable] ?? ""]);
  return [SERVICES_ARGUMENT + JSON.stringify(Object.fromEntries(addresses))];
}

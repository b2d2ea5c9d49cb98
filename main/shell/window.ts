/** The application's one main window. */
import { BrowserWindow } from "electron";
import { builtServices, SERVICE_VARIABLES, SERVICES_ARGUMENT } from "../../shared/services";
import { developmentServer, PAGE_FILE, PRELOAD_FILE } from "./page";

let mainWindow: BrowserWindow | undefined;

/** The main window while it lives, else any other open one. */
export function liveWindow(): BrowserWindow | undefined {
  if (mainWindow && !mainWindow.isDestroyed()) return mainWindow;
  return BrowserWindow.getAllWindows().find((window) => !window.isDestroyed());
}

export function createWindow(): void {
  const window = new BrowserWindow({
    width: 1280,
    height: 860,
    minWidth: 900,
    minHeight: 600,
    title: "Tolvo Law",
    backgroundColor: "#f8f9fb",
    webPreferences: {
      preload: PRELOAD_FILE,
      sandbox: true,
      contextIsolation: true,
      nodeIntegration: false,
      additionalArguments: serviceArguments(),
    },
  });
  mainWindow = window;
  window.on("closed", () => {
    if (mainWindow === window) mainWindow = undefined;
  });
  void (developmentServer ? window.loadURL(developmentServer) : window.loadFile(PAGE_FILE));
}

/** A packaged page carries its addresses; any other learns them from this process. */
function serviceArguments(): string[] {
  if (builtServices) return [];
  const addresses = Object.entries(SERVICE_VARIABLES).map(([name, variable]) => [name, process.env[variable] ?? ""]);
  return [SERVICES_ARGUMENT + JSON.stringify(Object.fromEntries(addresses))];
}

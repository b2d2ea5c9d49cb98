/** The application's menu, its About dialog, and the update check that starts there. */
import { app, dialog, Menu, type MenuItemConstructorOptions, shell } from "electron";
import { channels } from "../../bridge/channels";
import { WEB_URL } from "../account/endpoints";
import { checkForUpdatesNow } from "../updater";
import { buildDate } from "./build-info";
import { send } from "./channels";
import { reloadPage } from "./close-guard";
import { reportError } from "./report";
import { liveWindow } from "./window";

const NAME = "Tolvo Law";
/**
 * Titles by the status of the update check. A status without an entry falls back to
 * CHECK_FAILED_TITLE.
 */
const UPDATE_CHECK_TITLE: Record<string, string> = {
  "up-to-date": "No update needed",
  available: "Update found",
  downloaded: "Update ready to install",
  "download-failed": "Update couldn't be installed",
  dev: "Updates disabled",
};
const CHECK_FAILED_TITLE = "Couldn't check for updates";
/**
 * Statuses whose dialog is shown as a warning instead of as information.
 */
const WARNED_OF = ["error", "unknown", "download-failed"];

export function buildAppMenu(): void {
  const builtOn = buildDate();
  // Fills the panel that the "about" role opens in the macOS menu; on other systems the Help menu
  // opens showAboutDialog() instead. The build date is left out when there is none.
  app.setAboutPanelOptions({
    applicationName: NAME,
    applicationVersion: app.getVersion(),
    ...(builtOn && { version: builtOn }),
  });
  Menu.setApplicationMenu(Menu.buildFromTemplate(menuTemplate(process.platform === "darwin")));
}

/**
 * Takes the system as an argument instead of reading it, so both layouts can be built on one
 * machine.
 */
export function menuTemplate(isMac: boolean): MenuItemConstructorOptions[] {
  const separator: MenuItemConstructorOptions = { type: "separator" };
  // Placed once in either layout: in the application menu on macOS, at the end of Help elsewhere.
  const checkItem: MenuItemConstructorOptions = { label: "Check for Updates…", click: () => void checkFromMenu() };
  const appMenu: MenuItemConstructorOptions = {
    label: NAME,
    submenu: [
      { role: "about", label: `About ${NAME}` },
      checkItem,
      separator,
      { role: "services" },
      separator,
      { role: "hide", label: `Hide ${NAME}` },
      { role: "hideOthers" },
      { role: "unhide" },
      separator,
      { role: "quit", label: `Quit ${NAME}` },
    ],
  };
  // macOS gets six menus, beginning with the application's own; other systems get five, beginning
  // with File.
  return [
    ...(isMac ? [appMenu] : []),
    { label: "File", submenu: [{ role: isMac ? "close" : "quit" }] },
    {
      label: "Edit",
      submenu: [
        { role: "undo" },
        { role: "redo" },
        separator,
        { role: "cut" },
        { role: "copy" },
        { role: "paste" },
        { role: "selectAll" },
      ],
    },
    {
      label: "View",
      submenu: [
        { label: "Reload", accelerator: "CmdOrCtrl+R", click: reloadFromMenu },
        { role: "toggleDevTools" },
        separator,
        { role: "resetZoom" },
        { role: "zoomIn" },
        { role: "zoomOut" },
        separator,
        { role: "togglefullscreen" },
      ],
    },
    { role: "windowMenu" },
    {
      role: "help",
      submenu: [
        { label: "Tolvo Law Help", click: () => openSite("/help") },
        { label: "What's New in Tolvo", click: () => openSite("/changelog") },
        { label: "Tolvo Law Website", click: () => openSite("") },
        ...(isMac ? [] : [separator, { label: `About ${NAME}`, click: () => void showAboutDialog() }, checkItem]),
      ],
    },
  ];
}

/**
 * Reloads through the close guard's reloadPage() and not by Electron's "reload" role, which would
 * bypass it. Without a window nothing happens.
 */
function reloadFromMenu(): void {
  const window = liveWindow();
  if (window) reloadPage(window);
}

export async function showAboutDialog(): Promise<void> {
  const builtOn = buildDate();
  await dialog.showMessageBox({
    type: "info",
    title: `About ${NAME}`,
    message: NAME,
    detail: `Version ${app.getVersion()}${builtOn ? ` (${builtOn})` : ""}`,
    buttons: ["OK"],
  });
}

/** The window has a dialog of its own for this; without a window the system shows the answer. */
async function checkFromMenu(): Promise<void> {
  // Covers the whole body, since the menu item discards the promise and nobody else would handle a
  // failure.
  try {
    const window = liveWindow();
    if (window) {
      // Shown first, as the window may be hidden and its dialog would go unseen. The page takes
      // over from there, so no check is run here.
      window.show();
      send(window, channels.updater.onOpenCheck);
      return;
    }
    // For example, "dev" gives an information box titled by "Updates disabled", while "error"
    // gives a warning with "Couldn't check for updates". The detail is the updater's own message.
    const { status, message } = await checkForUpdatesNow();
    await dialog.showMessageBox({
      type: WARNED_OF.includes(status) ? "warning" : "info",
      title: "Check for Updates",
      message: UPDATE_CHECK_TITLE[status] ?? CHECK_FAILED_TITLE,
      detail: message,
      buttons: ["OK"],
    });
  } catch (error) {
    reportError("menu-update-check", error, undefined, { message: true });
  }
}

/**
 * The path is joined to the address as it stands, so a page needs its leading slash. A failure to
 * open the browser is reported and not shown.
 */
function openSite(path: string): void {
  shell.openExternal(`${WEB_URL}${path}`).catch((error) => reportError("menu-open-site", error));
}

/** A tiny window that owns the system's file dialog, so that the application's own window stays usable beside it. */
import { BrowserWindow } from "electron";
import { reportCaught } from "../../shell/report";
import { type DialogCloser, startDialogCloser } from "./dialog-closer";

type PickerHost = { window: BrowserWindow; closer?: DialogCloser };
let current: PickerHost | undefined;

/** Runs the dialog on a host of its own. Closing the host, as a newer pick does, ends it with nothing. */
export async function withPickerHost<T>(
  owner: BrowserWindow,
  showDialog: (host: BrowserWindow) => Promise<T>,
): Promise<T | undefined> {
  await closePickerHost();
  const host = openPickerHost(owner);
  const closed = new Promise<undefined>((done) => host.window.once("closed", () => done(undefined)));
  try {
    return await Promise.race([showDialog(host.window), closed]);
  } finally {
    host.closer?.stop();
    if (current === host) await closePickerHost();
  }
}

export async function closePickerHost(): Promise<void> {
  const host = current;
  current = undefined;
  if (!host || host.window.isDestroyed()) return host?.closer?.stop();
  await host.closer?.closeDialogs();
  host.closer?.stop();
  if (!host.window.isDestroyed()) host.window.destroy();
}

function openPickerHost(owner: BrowserWindow): PickerHost {
  const { x, y, width, height } = owner.getBounds();
  const window = new BrowserWindow({
    x: Math.round(x + width / 2),
    y: Math.round(y + height / 3),
    width: 1,
    height: 1,
    title: "Choose files",
    frame: false,
    transparent: true,
    resizable: false,
    minimizable: false,
    maximizable: false,
    skipTaskbar: true,
    show: true,
    webPreferences: { sandbox: true, contextIsolation: true, nodeIntegration: false },
  });
  window.setMenuBarVisibility(false);
  const host: PickerHost = { window };
  if (process.platform === "win32") host.closer = startDialogCloser(window.getNativeWindowHandle(), reportCaught);
  current = host;
  return host;
}

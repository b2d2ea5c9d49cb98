/** Reloads the window's page after a crash, and stops when it crashes too often in a minute. */
import type { BrowserWindow } from "electron";
import { reportCaught } from "./report";

const RELOAD_DELAY_MS = 500;
const MAX_RELOADS = 5;
const RELOAD_WINDOW_MS = 60_000;

export function recoverPage(window: BrowserWindow, now = Date.now): void {
  let reloads: number[] = [];
  window.webContents.on("render-process-gone", (_event, { reason, exitCode }) => {
    reportCaught("renderer-gone", reason, { exitCode: String(exitCode) });
    console.error(`[main] renderer gone: ${reason} ${exitCode}`);
    if (reason === "clean-exit" || reason === "killed") return;
    reloads = reloads.filter((time) => now() - time < RELOAD_WINDOW_MS);
    // A page that crashes while it loads would otherwise loop for ever.
    if (reloads.length >= MAX_RELOADS) {
      reportCaught("renderer-gone", "reloads-stopped", { reloads: String(reloads.length) });
      return;
    }
    reloads.push(now());
    setTimeout(() => {
      if (!window.isDestroyed()) window.webContents.reload();
    }, RELOAD_DELAY_MS);
  });
  window.webContents.on("unresponsive", () => {
    reportCaught("renderer-unresponsive", "hang");
    console.warn("[main] renderer unresponsive");
  });
  window.webContents.on("responsive", () => console.log("[main] renderer responsive again"));
}

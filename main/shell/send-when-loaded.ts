import type { BrowserWindow } from "electron";
import type { Push } from "../../bridge/channels";
import { send } from "./channels";

/** Sends an event to a window's page, or keeps it until the page has loaded and listens. */
export function sendWhenLoaded<Payload>(
  window: BrowserWindow | undefined,
  channel: Push<Payload>,
  payload: Payload,
): void {
  if (!window || window.isDestroyed() || window.webContents.isDestroyed()) return;
  const sendNow = () =>
    (send as (window: BrowserWindow, channel: Push<Payload>, payload: Payload) => void)(window, channel, payload);
  if (window.webContents.isLoading()) window.webContents.once("did-finish-load", sendNow);
  else sendNow();
}

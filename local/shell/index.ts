/**
 * The members of Electron that the desktop process uses, on plain Node and an installed Chromium. It takes
 * the place of the `electron` module where that program can't be fetched, and in tests.
 */

/** Records that both shells share as they are. */
export type { ContextMenuParams } from "electron/main";
export { app } from "./app";
export * from "./desktop";
export { type IpcMainInvokeEvent, ipcMain } from "./ipc";
export * from "./menu";
export { type NativeImage, nativeImage } from "./native-image";
export { type Session, session } from "./session";
export { type UtilityProcess, utilityProcess } from "./utility-process";
export type { IpcMainEvent, WebContents, WebFrameMain } from "./web-contents";
export { BrowserWindow } from "./window";

/** Saving, opening and printing files, and the channels through which the window does so with remote ones. */
import { execFile } from "node:child_process";
import { existsSync } from "node:fs";
import { mkdir, mkdtemp, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { promisify } from "node:util";
import { app, type BrowserWindow, dialog, shell } from "electron";
import { channels } from "../../bridge/channels";
import type { PrintResult, SaveResult } from "../../bridge/records";
import { errorCode } from "../../shared/reports";
import { withoutModel } from "../legal/word/built-paper";
import { handle, handleFrom } from "../shell/channels";
import { reportCaught, reportError } from "../shell/report";
import { fetchAllowedBytes, uploadBytes } from "./allowed-transfers";
import { isOpenable } from "./openable-files";
import { replaceFile } from "./replace-file";
import { createSaveLocation, type SaveLocation } from "./save-location";
import { offeredFilename, pathWithExtension, sanitizeFilename, saveFiltersFor } from "./saved-file-names";

export function registerFileHandlers(): void {
  handle(channels.file.fetch, (url) => fetchAllowedBytes(url));
  handleFrom(channels.file.saveAs, async (window, url, fileName) => {
    const bytes = await fetchAllowedBytes(url).catch((error) => {
      reportError("file-save-fetch", error);
      throw error;
    });
    return saveBytesWithDialog(window, bytes, fileName);
  });
  handle(channels.file.openTemp, async (url, fileName) => {
    const openedPath = await saveToTemp(url, fileName);
    await openOrReveal(openedPath);
    return { openedPath };
  });
  handle(channels.file.printNative, async (url, fileName) => printLocalFile(await saveToTemp(url, fileName)));
  handle(channels.file.put, (url, headers, body) => uploadBytes(url, headers, Buffer.from(body, "base64")));
}

let location: SaveLocation | undefined;

/** One for all saves, so that each dialog opens where the last file went. */
export function saveLocation(): SaveLocation {
  location ??= createSaveLocation({
    storeFile: join(app.getPath("userData"), "save-last-dir.json"),
    fallbackDir: app.getPath("downloads"),
    onError: (code) => reportCaught("save-remember-dir", code),
  });
  return location;
}

/** Asks where to, and writes the file there. The window shows its own words for "SAVE_TARGET_BLOCKED". */
export async function saveBytesWithDialog(
  window: BrowserWindow | undefined,
  file: Uint8Array,
  fileName: string,
): Promise<SaveResult> {
  const bytes = withoutModel(file);
  const name = offeredFilename(fileName);
  const demoFolder = app.isPackaged ? undefined : process.env.TOLVO_DEMO_SAVE_DIR;
  if (demoFolder) {
    await mkdir(demoFolder, { recursive: true });
    await replaceFile(join(demoFolder, name), bytes);
    return { savedPath: join(demoFolder, name) };
  }

  const options = {
    title: "Save document",
    defaultPath: await saveLocation().defaultPathFor(name),
    filters: saveFiltersFor(name),
  };
  const isOpen = window && !window.isDestroyed();
  const { canceled, filePath } = await (isOpen
    ? dialog.showSaveDialog(window, options)
    : dialog.showSaveDialog(options));
  if (canceled || !filePath) return { canceled: true };

  const savedPath = pathWithExtension(filePath, name, existsSync);
  try {
    await replaceFile(savedPath, bytes);
  } catch (error) {
    reportError("file-save-write", error);
    throw isBlockedSaveTarget(error) ? new Error("SAVE_TARGET_BLOCKED") : error;
  }
  saveLocation().remember(savedPath);
  return { savedPath };
}

/** Open in another program, or not ours to write. */
export function isBlockedSaveTarget(error: unknown): boolean {
  return ["EBUSY", "EPERM", "EACCES", "EROFS"].includes(errorCode(error));
}

/** Opens a document in the system's default application; any other file is only shown in its folder. */
export async function openOrReveal(path: string): Promise<void> {
  if (!isOpenable(path)) return shell.showItemInFolder(path);
  const problem = await shell.openPath(path);
  if (problem) throw new Error(`Could not open the file: ${problem}`);
}

/** Prints where the system can be asked to, else opens the file for the user to print. */
export async function printLocalFile(path: string): Promise<PrintResult> {
  if (isOpenable(path) && process.platform === "darwin") {
    try {
      await printWithPreview(path);
      return { printedVia: "preview-dialog" };
    } catch (error) {
      reportError("file-print-native", error, { platform: process.platform });
    }
  }
  await openOrReveal(path);
  return { printedVia: isOpenable(path) ? "viewer" : "revealed" };
}

async function printWithPreview(path: string): Promise<void> {
  const print = `tell application "Preview" to print (open (POSIX file ${JSON.stringify(path)})) with print dialog`;
  await promisify(execFile)("osascript", ["-e", 'tell application "Preview" to activate', "-e", print]);
}

export async function saveToTemp(url: string, fileName: string): Promise<string> {
  return writeTemp(await fetchAllowedBytes(url), fileName);
}

/** A copy for another program, which may need it long after this process has ended: nothing removes it. */
export async function writeTemp(bytes: Uint8Array, fileName: string): Promise<string> {
  const path = join(await mkdtemp(join(tmpdir(), "tolvo-doc-")), sanitizeFilename(fileName));
  await writeFile(path, withoutModel(bytes));
  return path;
}

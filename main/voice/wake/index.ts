/** Starts and stops listening for the wake phrase as the window asks, and tells it when the phrase was heard. */
import { existsSync } from "node:fs";
import { join } from "node:path";
import { app, type BrowserWindow, utilityProcess } from "electron";
import { channels } from "../../../bridge/channels";
import { handle, listenFrom, send } from "../../shell/channels";
import { reportCaught } from "../../shell/report";
import { createWakeHost } from "./restart-listener";

const MODEL_FOLDER = "wake-word";

export function registerWakeWordHandlers(): void {
  const { wake } = channels.voice;
  const host = createWakeHost<BrowserWindow>({
    findModel,
    // The process learns its model folder through the environment. The `env` option replaces the
    // inherited environment, so process.env is spread in first, and the chosen folder comes last
    // to win over a value already set there.
    startListener: (model) =>
      utilityProcess.fork(join(import.meta.dirname, "wake-word-worker.js"), [], {
        serviceName: "Tolvo wake word",
        env: { ...process.env, TOLVO_WAKE_MODEL_DIR: model },
        stdio: "ignore",
      }),
    tell: (window, what) => send(window, what === "wake" ? wake.onWake : wake.onUnavailable),
    report: (reason) => reportCaught("wake-word", reason),
  });
  // Looks at the disk on each question, so a model that is added or removed while the application
  // runs is noticed.
  handle(wake.isInstalled, () => findModel() !== undefined);
  const watched = new WeakSet<BrowserWindow>();
  listenFrom(wake.start, (window) => {
    // A window may start listening many times but needs only one "closed" handler. The set is weak
    // so that it does not keep closed windows in memory.
    if (!watched.has(window)) window.once("closed", () => host.stop(window));
    watched.add(window);
    host.start(window);
  });
  listenFrom(wake.stop, (window) => host.stop(window));
  listenFrom(wake.audio, (window, pcm) => host.take(window, pcm));
  app.on("before-quit", () => host.stop());
}

function findModel(): string | undefined {
  const { TOLVO_WAKE_MODEL_DIR: own } = process.env;
  // The variable counts only in development, where it goes before the two resource folders; the
  // first folder with a keywords.txt is taken.
  const folders = app.isPackaged
    ? [join(process.resourcesPath, MODEL_FOLDER)]
    : [
        ...(own ? [own] : []),
        join(app.getAppPath(), "resources", MODEL_FOLDER),
        join(import.meta.dirname, "../../resources", MODEL_FOLDER),
      ];
  return folders.find((folder) => existsSync(join(folder, "keywords.txt")));
}

/** Loads the library that fetches and installs updates. It is slow to load, so only installed builds do. */
import { execFile } from "node:child_process";
import log from "electron-log/main";
import electronUpdater, { type NsisUpdater } from "electron-updater";
import { reportCaught } from "../shell/report";
import { createSignatureVerifier } from "./ask-for-signature";
import { PUBLISHER_NAMES } from "./release-settings";
import { guardUpdaterResponses, requireSignature, type UpdateEngine, type UpdaterLog } from "./update-library";

export function openEngine(): { engine: UpdateEngine; log: UpdaterLog } {
  // The library builds the updater when this property is first read, which is why it is read
  // inside the function and not at import.
  const { autoUpdater } = electronUpdater;
  log.transports.file.level = "info";
  autoUpdater.logger = log;
  // The guard wraps the updater's request factory, so it has to be in place before the first check
  // sends a request.
  guardUpdaterResponses(autoUpdater, log, reportCaught);
  if (process.platform === "win32") {
    const report = (reason: string, ids: Record<string, string>) => reportCaught("updater-signature", reason, ids);
    const verify = createSignatureVerifier({ run: execFile, log, report });
    // The cast holds on Windows alone, where the library's updater is the NSIS one that has these
    // signature hooks.
    requireSignature(autoUpdater as NsisUpdater, verify, PUBLISHER_NAMES);
    log.info("[updater] using the Tolvo Windows signature verifier");
  }
  return { engine: autoUpdater, log };
}

/** A note left before an install, by which the next start learns whether the install landed. */
import { readFileSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { versionAtLeast } from "./versions";

type ReportFault = (error: unknown) => void;

export const pendingInstallMarkerPath = (folder: string): string => join(folder, "pending-install.json");

export function writeInstallMarker(folder: string, version: string | null, now: number): void {
  writeFileSync(pendingInstallMarkerPath(folder), JSON.stringify({ version, at: now }));
}

export function removeInstallMarker(folder: string): void {
  rmSync(pendingInstallMarkerPath(folder), { force: true });
}

/** The version whose install did not land: mostly because the application was opened again while it still ran. */
export function detectFailedInstall(folder: string, currentVersion: string, report: ReportFault): string | null {
  try {
    const { version } = JSON.parse(readFileSync(pendingInstallMarkerPath(folder), "utf8")) as { version?: unknown };
    if (typeof version === "string" && version && !versionAtLeast(currentVersion, version)) return version;
    removeInstallMarker(folder);
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === "ENOENT") return null;
    report(error);
    try {
      removeInstallMarker(folder);
    } catch {
      // Told above already, and the next start tries again.
    }
  }
  return null;
}

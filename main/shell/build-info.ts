/** Which sources this desktop process was built from, and when. */
import { app } from "electron";

declare const __BUILD__: { commit: string; builtAt: string };
const build = typeof __BUILD__ === "undefined" ? { commit: "unknown", builtAt: "" } : __BUILD__;

export const STALE_AFTER_MINUTES = 240;

/** `ageMinutes` is -1 when the build time can't be read. */
export type BuildInfo = { commit: string; builtAt: string; ageMinutes: number };

export function mainBuildInfo(now = Date.now()): BuildInfo {
  const age = now - Date.parse(build.builtAt);
  return { ...build, ageMinutes: Number.isNaN(age) ? -1 : Math.max(0, Math.round(age / 60_000)) };
}

export function buildTag({ commit, ageMinutes }: BuildInfo = mainBuildInfo()): string {
  if (ageMinutes < 0) return `main@${commit}`;
  return `main@${commit} ${ageMinutes < 60 ? `${ageMinutes}m` : `${Math.round(ageMinutes / 60)}h`} old`;
}

/** The day of the build as people write it, or nothing when it is not known. */
export function buildDate(): string | null {
  const day = new Date(build.builtAt);
  return Number.isNaN(day.getTime()) ? null : day.toLocaleDateString("en-US", { dateStyle: "long" });
}

/** A stale or unrecorded build explains answers that today's sources would not give. */
export function logBuildIdentity(info: BuildInfo = mainBuildInfo()): void {
  console.log(`[build] main bundle ${info.commit} built ${info.builtAt} (${buildTag(info)})`);
  if (app.isPackaged) return;
  if (info.ageMinutes > STALE_AFTER_MINUTES) {
    console.warn(
      `[build] ⚠ This main bundle is ${Math.round(info.ageMinutes / 60)}h old. Main-process code (agent loop, citation gate) does NOT hot-reload — ⌘R only reloads the renderer. Restart the app before trusting its output.`,
    );
  }
  if (info.commit.endsWith("+dirty")) {
    console.log("[build] built from a dirty tree — the bundle may not match any commit.");
  }
}

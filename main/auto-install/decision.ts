/**
 * When a downloaded update may restart the application by itself: just after a launch, or when nobody has used the
 * computer for a while, and only if nothing is lost.
 */
import type { RestartReport } from "../../bridge/records";

const LAUNCH_WINDOW_MS = 3 * 60_000;
const IDLE_DAY_S = 30 * 60;
const IDLE_NIGHT_S = 10 * 60;
const NIGHT_START_HOUR = 1;
const NIGHT_END_HOUR = 5;

export type AutoInstallInput = {
  packaged: boolean;
  sinceLaunchMs: number;
  /** Since the last input anywhere on the computer. */
  systemIdleS: number;
  /** 0 to 23, where the user is. */
  localHour: number;
  activeTurns: number;
  activeUploads: number;
  /** What the window says it would lose; none when there is no window. */
  window: RestartReport | undefined;
  /** There is a window, and it did not answer. */
  windowSilent: boolean;
};

export type InstallDecision = { install: boolean; why: string };

export function autoInstallDecision(input: AutoInstallInput): InstallDecision {
  const { window, systemIdleS, localHour } = input;
  const wait = (why: string): InstallDecision => ({ install: false, why });
  const install = (why: string): InstallDecision => ({ install: true, why });

  if (!input.packaged) return wait("dev-build");
  if (input.activeTurns > 0) return wait("turn-running");
  if (input.activeUploads > 0) return wait("uploading");
  if (input.windowSilent) return wait("window-silent");
  if (window && window.busy.length > 0) return wait(`busy:${window.busy.join(",")}`);

  if (input.sinceLaunchMs < LAUNCH_WINDOW_MS && !window?.touched) return install("launch");
  const isNight = localHour >= NIGHT_START_HOUR && localHour < NIGHT_END_HOUR;
  if (isNight && systemIdleS >= IDLE_NIGHT_S) return install("night");
  return systemIdleS >= IDLE_DAY_S ? install("idle") : wait("in-use");
}

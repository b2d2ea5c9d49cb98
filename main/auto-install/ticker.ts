/** Looks once a minute whether a downloaded update can install itself without anybody losing anything. */
import type { RestartReport } from "../../bridge/records";
import type { ReportError } from "../../shared/reports";
import type { UpdaterSnapshot } from "../updater";
import { autoInstallDecision } from "./decision";

export const TICK_MS = 60_000;
const REPLY_TIMEOUT_MS = 3_000;
const MAX_REASONS = 10;

export type AutoInstallDependencies = {
  snapshot: () => UpdaterSnapshot;
  hasWindow: () => boolean;
  ask: (question: { id: number }) => void;
  announce: (install: { version: string; why: string }) => void;
  install: (version: string) => Promise<void>;
  activeTurns: () => number;
  activeUploads: () => number;
  systemIdleS: () => number;
  reportError: ReportError;
  now: () => Date;
};

export function createAutoInstall(deps: AutoInstallDependencies) {
  // The launch window is counted from this call, not from the first tick.
  const launchedAt = deps.now().getTime();
  const pending = new Map<number, (report: RestartReport | undefined) => void>();
  let nextId = 1;
  let isInstalling = false;

  return { tick, hearReply };

  async function tick(): Promise<void> {
    const { packaged, downloadedVersion, nativeStaged } = deps.snapshot();
    // Nothing is asked of the window until an update is both downloaded and staged.
    if (isInstalling || !packaged || !downloadedVersion || !nativeStaged) return;
    try {
      const hasWindow = deps.hasWindow();
      const window = hasWindow ? await askWindow() : undefined;
      // Read after the window has answered, which can take three seconds, so that the time, the
      // idle seconds and the running work are current when the decision falls.
      const now = deps.now();
      const { install, why } = autoInstallDecision({
        packaged,
        sinceLaunchMs: now.getTime() - launchedAt,
        systemIdleS: deps.systemIdleS(),
        localHour: now.getHours(),
        activeTurns: deps.activeTurns(),
        activeUploads: deps.activeUploads(),
        window,
        windowSilent: hasWindow && !window,
      });
      // Withdrawn while the window was asked.
      if (!install || deps.snapshot().downloadedVersion !== downloadedVersion) return;
      // Set before the install is awaited, so a tick that starts meanwhile returns at once. It
      // stays set after a success; a failure clears it, and a later tick may try again.
      isInstalling = true;
      console.log(`[auto-install] installing ${downloadedVersion} (${why})`);
      if (hasWindow) deps.announce({ version: downloadedVersion, why });
      await deps.install(downloadedVersion);
    } catch (error) {
      isInstalling = false;
      console.warn("[auto-install] failed:", error);
      deps.reportError("updater-auto-install", error);
    }
  }

  function askWindow(): Promise<RestartReport | undefined> {
    const id = nextId;
    nextId += 1;
    return new Promise((done) => {
      // Runs for the reply or for the timeout, whichever comes first. Removing the id makes a late
      // or repeated reply find nothing.
      const settle = (report: RestartReport | undefined) => {
        clearTimeout(timer);
        pending.delete(id);
        done(report);
      };
      const timer = setTimeout(settle, REPLY_TIMEOUT_MS, undefined);
      // Registered before the question goes out, so that even an immediate reply finds its entry.
      pending.set(id, settle);
      deps.ask({ id });
    });
  }

  /** A reply that can't be read counts as busy. */
  function hearReply(reply: { id?: unknown; busy?: unknown; touched?: unknown } | undefined): void {
    if (typeof reply?.id !== "number") return;
    // A busy value that is no list, such as "nothing", becomes ["unknown"] and blocks the install.
    const busy = Array.isArray(reply.busy) ? reply.busy.filter((reason) => typeof reason === "string") : ["unknown"];
    // Anything but an explicit false counts as touched, so a reply without that field can't open
    // the launch rule.
    pending.get(reply.id)?.({ busy: busy.slice(0, MAX_REASONS), touched: reply.touched !== false });
  }
}

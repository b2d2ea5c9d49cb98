/** The runs whose processes may still be there. None outlives the application. */
import { reportCaught } from "../../shell/report";
import type { RunTracker } from "./escaped-processes";
import { killGroup } from "./processes";

const RETIRE_RETRY_MS = 1000;
const RETIRE_MAX_TRIES = 30;

export type LiveRun = { groupId: number; tracker?: RunTracker };

const liveRuns = new Set<LiveRun>();
let hasExitHook = false;

export function registerRun(run: LiveRun): void {
  liveRuns.add(run);
  if (hasExitHook) return;
  hasExitHook = true;
  process.on("exit", () => {
    for (const { groupId, tracker } of liveRuns) {
      killGroup(groupId);
      tracker?.sweepSync();
    }
  });
}

/** Ends a run's tracking; `clean` says that its last sweep found nobody left. */
export function retireRun(run: LiveRun, clean: boolean): void {
  const { tracker } = run;
  tracker?.stop();
  if (!tracker || clean) {
    liveRuns.delete(run);
    return;
  }
  reportCaught("sandbox-track", "survivors-after-run");
  let tries = 0;
  const sweepAgain = async () => {
    tries++;
    const isClean = (await tracker.sweep()).clean;
    if (!isClean && tries < RETIRE_MAX_TRIES) return retry();
    if (!isClean) reportCaught("sandbox-track", "survivors-gave-up");
    liveRuns.delete(run);
  };
  const retry = () => void setTimeout(sweepAgain, RETIRE_RETRY_MS).unref();
  retry();
}

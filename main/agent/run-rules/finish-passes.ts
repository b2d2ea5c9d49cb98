/**
 * How many times the host's check may look at the work of one turn before it ends; a second look judges only what
 * changed.
 */
import type { QueryRun } from "../conversation";

const MAX_FINISH_GATE_PASSES = 2;

export function nextFinishGatePass(
  run: QueryRun,
  isAborted: boolean,
): { pass: number; changedSince: number } | undefined {
  if (isAborted || run.finishGatePasses >= MAX_FINISH_GATE_PASSES) return undefined;
  if (run.finishGatePasses === 0) return { pass: 1, changedSince: run.startedAt };
  if (!run.finishGateRecheck) return undefined;
  return { pass: run.finishGatePasses + 1, changedSince: run.finishGateLastStartedAt ?? run.startedAt };
}

import { readStoredJson, writeStoredJson } from "../../kit/stored";

const KEY = "tolvo.refusedRenderReported";
const REPORTED_MAX = 300;

/** Lets each version of a refused file be reported only once, also across restarts: true the first time. */
export function firstReportOfVersion(key: string): boolean {
  const stored = readStoredJson(KEY);
  const reported: unknown[] = Array.isArray(stored) ? stored : [];
  if (reported.includes(key)) return false;
  writeStoredJson(KEY, [...reported, key].slice(-REPORTED_MAX));
  return true;
}

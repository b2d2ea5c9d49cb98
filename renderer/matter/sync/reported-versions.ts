import { readStoredJson, writeStoredJson } from "../../kit/stored";

const KEY = "tolvo.refusedRenderReported";
const REPORTED_MAX = 300;

/** True the first time that a version of a file is reported, also across restarts. */
export function firstReportOfVersion(key: string): boolean {
  const stored = readStoredJson(KEY);
  const reported: unknown[] = Array.isArray(stored) ? stored : [];
  if (reported.includes(key)) return false;
  writeStoredJson(KEY, [...reported, key].slice(-REPORTED_MAX));
  return true;
}

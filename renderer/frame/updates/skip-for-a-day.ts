/** Remembers which version the user does not want to hear of for a day. */
import { DAY_MS } from "../../../shared/day-ms";
import { readStoredJson, writeStoredJson } from "../../kit";

const KEY = "tolvo:update-snooze";
const SNOOZE_MS = DAY_MS;

export function snooze(version: string, now = Date.now()): void {
  writeStoredJson(KEY, { version, until: now + SNOOZE_MS });
}

export function snoozedFor(version: string, now = Date.now()): boolean {
  const stored = readStoredJson(KEY) as { version?: unknown; until?: unknown } | undefined;
  return stored?.version === version && Number(stored.until) > now;
}

/** A version that the user does not want to hear of for a day. */
const KEY = "tolvo:update-snooze";
const SNOOZE_MS = 24 * 60 * 60_000;

export function snooze(version: string, now = Date.now()): void {
  try {
    localStorage.setItem(KEY, JSON.stringify({ version, until: now + SNOOZE_MS }));
  } catch {
    // The prompt then comes back sooner.
  }
}

export function snoozedFor(version: string, now = Date.now()): boolean {
  try {
    const stored = JSON.parse(localStorage.getItem(KEY) ?? "{}");
    return stored?.version === version && stored.until > now;
  } catch {
    return false;
  }
}

/**
 * When failing research sources are reported to the product's makers: once per source and cause in a quarter of an
 * hour.
 */
import type { CitationSource, SourceHealthEntry, SourceHealthTally } from "./verdict";

/** Refusals of a key or of the account say nothing about the source. */
const NO_OUTAGE = new Set(["unsupported_key", "blocked"]);

/** Counts how the sources answer during one verification. */
export function createHealthTally() {
  const entries = new Map<CitationSource, SourceHealthEntry>();
  let cacheHits = 0;
  // The entry is stored at the first call, so a source counts as asked only once an answer or a
  // counted failure is noted.
  const entryFor = (source: CitationSource) => {
    const entry = entries.get(source) ?? { source, attempted: 0, answered: 0, failed: 0, failures: {} };
    entries.set(source, entry);
    return entry;
  };
  return {
    noteCacheHit: () => void cacheHits++,
    noteAnswered(source: CitationSource) {
      const entry = entryFor(source);
      entry.attempted++;
      entry.answered++;
    },
    noteFailed(source: CitationSource, code = "unknown", status?: number) {
      // Returning before entryFor keeps such a refusal out of attempted too, so it can't turn a
      // run into a total failure.
      if (NO_OUTAGE.has(code)) return;
      const entry = entryFor(source);
      entry.attempted++;
      entry.failed++;
      entry.failures[code] = (entry.failures[code] ?? 0) + 1;
      // A failure without a status still counts under its code, so the statuses may add up to less
      // than failed.
      if (status === undefined) return;
      entry.statuses ??= {};
      entry.statuses[status] = (entry.statuses[status] ?? 0) + 1;
    },
    /** Nothing when no source was asked and nothing came from the cache. */
    total(): SourceHealthTally | undefined {
      if (entries.size === 0 && cacheHits === 0) return undefined;
      const all = [...entries.values()];
      return {
        entries: all,
        hasTotalFailure: all.some(({ attempted, failed }) => attempted > 0 && failed === attempted),
        cacheHits,
      };
    },
  };
}

export type HealthTally = ReturnType<typeof createHealthTally>;

/** One alert about a source that fails. */
type SourceHealthReport = {
  source: CitationSource;
  cause: string;
  severity: "error" | "warning";
  fingerprint: string[];
  message: string;
  attempted: number;
  answered: number;
  failed: number;
  failures: Record<string, number>;
  statuses: Record<string, number>;
  totalFailuresIncludingSuppressed: number;
  suppressedRuns: number;
  outageDurationMs: number;
};

/**
 * firstAt stays for the whole outage, while the pending counts start again from zero at each
 * report.
 */
type Window = { firstAt: number; lastReportedAt: number; pendingFailures: number; pendingRuns: number };

const DEBOUNCE_MS = 15 * 60_000;
const MAX_WINDOWS = 200;

/** Turns the tallies of many runs into at most one alert per source and cause within a quarter of an hour. */
export function createSourceHealthDebouncer({
  debounceMs = DEBOUNCE_MS,
  maxWindows = MAX_WINDOWS,
  now = Date.now,
} = {}) {
  // Keyed by "source:cause" and kept between runs, so one debouncer has to serve them all: a new
  // one would report a known outage again.
  const windows = new Map<string, Window>();

  const evaluate = (entry: SourceHealthEntry): SourceHealthReport[] => {
    const { source, attempted, answered, failed, failures, statuses = {} } = entry;
    // A run without failures ends all outages of its source, whatever their cause. The colon
    // spares a source whose name merely begins with this one's.
    if (failed === 0) {
      for (const key of windows.keys()) if (key.startsWith(`${source}:`)) windows.delete(key);
      return [];
    }
    // The whole run counts under its most frequent cause. When that changes, another window opens
    // and reports at once.
    const cause = worstOf(failures);
    const key = `${source}:${cause}`;
    const time = now();
    const before = windows.get(key);
    // Held-back runs don't move lastReportedAt, so a lasting outage is still reported again. With
    // failures of 3, 2 and 4 at minutes 0, 5 and 16, the second is held back and the third reports
    // a total of 6, one suppressed run and 16 minutes.
    if (before && time - before.lastReportedAt < debounceMs) {
      before.pendingFailures += failed;
      before.pendingRuns++;
      return [];
    }
    // A Map keeps the place of a key that is set again, so the window opened first goes, even if
    // it reported lately. Its outage would then start anew.
    if (!before && windows.size >= maxWindows) windows.delete(windows.keys().next().value ?? "");
    const firstAt = before?.firstAt ?? time;
    windows.set(key, { firstAt, lastReportedAt: time, pendingFailures: 0, pendingRuns: 0 });
    return [
      {
        source,
        cause,
        severity: cause === "not_configured" || failed === attempted ? "error" : "warning",
        fingerprint: ["citation-source-failure", source, cause],
        message: `Citation source ${source} failing (${cause}${statusNote(statuses)}): ${failed}/${attempted} probes unanswered`,
        attempted,
        answered,
        failed,
        failures,
        statuses,
        totalFailuresIncludingSuppressed: failed + (before?.pendingFailures ?? 0),
        suppressedRuns: before?.pendingRuns ?? 0,
        outageDurationMs: time - firstAt,
      },
    ];
  };
  return ({ entries }: SourceHealthTally): SourceHealthReport[] => entries.flatMap(evaluate);
}

function worstOf(failures: Record<string, number>): string {
  // On a tie the earlier entry stays, and no failures at all give "unknown".
  const [first, ...others] = Object.entries(failures);
  return others.reduce((worst, next) => (next[1] > worst[1] ? next : worst), first ?? ["unknown", 0])[0];
}

function statusNote(statuses: Record<string, number>): string {
  // {503: 1, 429: 2} becomes " HTTP 429×2, 503×1", with its leading space because it follows the
  // cause directly.
  const counted = Object.entries(statuses)
    .filter(([, count]) => count > 0)
    .sort(([a], [b]) => (a < b ? -1 : 1));
  return counted.length > 0 ? ` HTTP ${counted.map(([status, count]) => `${status}×${count}`).join(", ")}` : "";
}

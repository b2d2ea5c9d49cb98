/** Tells the makers when a source of citations fails: its silence lets every citation pass. */
import { createSourceHealthDebouncer } from "../../../shared/legal/verifier/source-health";
import type { SourceHealthTally } from "../../../shared/legal/verifier/verdict";
import { sendCrashReport } from "../../shell/report";

const MINUTE_MS = 60_000;

type ReportSourceHealth = (tally: SourceHealthTally, surface: string) => void;

/** One for the whole process, so that an outage is reported once, wherever it is noticed. */
export function createSourceAlerts(evaluate = createSourceHealthDebouncer()): ReportSourceHealth {
  return (tally, surface) => {
    try {
      for (const alert of evaluate(tally)) {
        const statuses = Object.entries(alert.statuses)
          .map(([status, count]) => `${status}x${count}`)
          .join(",");
        const tags = {
          citation_source: alert.source,
          failure_cause: alert.cause,
          surface: `desktop-${surface}`,
          probes_attempted: String(alert.attempted),
          probes_answered: String(alert.answered),
          probes_failed: String(alert.failed),
          ...(statuses && { http_statuses: statuses }),
          suppressed_runs: String(alert.suppressedRuns),
          outage_minutes: String(Math.round(alert.outageDurationMs / MINUTE_MS)),
        };
        sendCrashReport(alert.message, tags, { level: alert.severity, fingerprint: alert.fingerprint });
      }
    } catch (error) {
      console.warn("[source-health] monitor failed:", error);
    }
  };
}

export const reportSourceHealth = createSourceAlerts();

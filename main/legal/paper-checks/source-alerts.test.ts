/*
 * Feeds made-up tallies of a citation source to the alerts and looks at what reaches the crash
 * transport. The clock is a variable the test moves by hand, so a quarter of an hour passes at
 * once. The steps of the first test build on each other, since one debouncer remembers the outage
 * between them.
 */
import { afterEach, expect, test, vi } from "vitest";
import { createSourceHealthDebouncer } from "../../../shared/legal/verifier/source-health";
import { type CrashTransport, setCrashTransport } from "../../shell/report";
import { createSourceAlerts } from "./source-alerts";

afterEach(() => setCrashTransport(undefined));

const MINUTE = 60_000;
/**
 * Four probes in each run: 4 failures make a total failure, 2 a partial one, and 0 an answer from
 * the source.
 */
const run = (failed: number, statuses?: Record<string, number>) => ({
  entries: [
    {
      source: "courtlistener" as const,
      attempted: 4,
      answered: 4 - failed,
      failed,
      failures: { http_error: failed },
      ...(statuses && { statuses }),
    },
  ],
  hasTotalFailure: failed === 4,
  cacheHits: 0,
});

test("an outage is told once in a quarter of an hour, wherever it is noticed, and ends with an answer", () => {
  const sent: Parameters<CrashTransport>[] = [];
  setCrashTransport((...report) => sent.push(report));
  let now = 0;
  const report = createSourceAlerts(createSourceHealthDebouncer({ now: () => now }));
  report(run(4, { 503: 3, 500: 1 }), "delivery-gate");
  now = 5 * MINUTE;
  report(run(2), "citecheck-screen");
  expect(sent).toEqual([
    [
      expect.stringContaining("courtlistener"),
      {
        citation_source: "courtlistener",
        failure_cause: "http_error",
        surface: "desktop-delivery-gate",
        probes_attempted: "4",
        probes_answered: "0",
        probes_failed: "4",
        http_statuses: "500x1,503x3",
        suppressed_runs: "0",
        outage_minutes: "0",
      },
      { level: "error", fingerprint: ["citation-source-failure", "courtlistener", "http_error"] },
    ],
  ]);
  // Sixteen minutes after the first report the next one goes out. It counts the run held back at
  // minute 5.
  now = 16 * MINUTE;
  report(run(2), "citecheck-screen");
  expect(sent[1]?.[1]).toMatchObject({ suppressed_runs: "1", outage_minutes: "16" });
  // This run came without statuses, so the tag is left out, not sent empty.
  expect(sent[1]?.[1]).not.toHaveProperty("http_statuses");
  // A run without failures ends the outage. The next failure is reported at once and counts from 0
  // minutes, although the clock hasn't moved.
  report(run(0), "delivery-gate");
  report(run(4), "delivery-gate");
  expect(sent[2]?.[1]).toMatchObject({ outage_minutes: "0" });
});

test("a failing monitor stops no verification", () => {
  const warn = vi.spyOn(console, "warn").mockImplementation(() => undefined);
  setCrashTransport(() => {
    throw new Error("offline");
  });
  createSourceAlerts()(run(4), "delivery-gate");
  expect(warn).toHaveBeenCalled();
});

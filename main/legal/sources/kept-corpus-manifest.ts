/** Which legal texts the corpus serves right now, asked for in the background and kept for the whole process. */
import type { CitationTransport } from "../../../shared/legal/verifier/transport";
import type { ReportCaught } from "../../../shared/reports";

const TTL_MS = 30 * 60_000;
const RETRY_MS = 5 * 60_000;

type Probe = CitationTransport["probe"];

/** Made once; every session's tools get their own getter on the same manifest. */
export function createCorpusManifest<Entry>(parse: (answer: unknown) => Entry[] | undefined) {
  let entries: Entry[] | undefined;
  let nextAttemptAt = 0;
  let isRefreshing = false;
  let isFailing = false;

  const refresh = async (probe: Probe, report: ReportCaught, now: () => number) => {
    isRefreshing = true;
    try {
      const answer = await probe("statutes-coverage", "all");
      if ("error" in answer) throw new Error(`probe: ${answer.error}`);
      if (answer.status !== 200) throw new Error(`status ${answer.status}`);
      entries = parse(JSON.parse(answer.body));
      nextAttemptAt = now() + TTL_MS;
      isFailing = false;
    } catch (error) {
      nextAttemptAt = now() + RETRY_MS;
      // One report for an outage, however long it lasts.
      if (!isFailing) report("corpus-manifest", error instanceof Error ? error.name : "unknown");
      isFailing = true;
    } finally {
      isRefreshing = false;
    }
  };

  /** The getter never waits: it answers what is known, and asks again when that has grown old. */
  return (probe: Probe, report: ReportCaught, now: () => number = Date.now) =>
    (): Entry[] | undefined => {
      if (!isRefreshing && now() >= nextAttemptAt) void refresh(probe, report, now);
      return entries;
    };
}
